#pragma once
#include "sim/model/harm_source.h"
#include "sim/tables/table.h"

// Table of the state graphs, and of the names of variables, events and tutorial steps, whose indices serve as keys; -1:
// no such name. The first entry of each list is a placeholder: key 0 has no effect.
namespace sim {

class SdGraph;

// State-graph variables ("Keep") of an entity that modify the damage it deals.
struct ExtraHarmKeyData {
    std::string FixedValueKey, RatioKey, CorrectedValueKey; // names of variables
    UseState State{};
    sim::HarmSource HarmSource{};
    RECORD(ExtraHarmKeyData, 0, FixedValueKey, RatioKey, CorrectedValueKey, State, HarmSource)
};

class SdGraphConfig : public SimAsset {
  public:
    std::vector<AssetRef<SdGraph>> SdGraphs;
    std::vector<ExtraHarmKeyData> ExtraHarmKeys;
    std::vector<std::string> VarKeys;
    std::vector<std::string> EventKeys; // full class names of event nodes
    std::vector<std::string> NewbieKeys;
    TABLE(SdGraphConfig, SdGraphs, ExtraHarmKeys, VarKeys, EventKeys, NewbieKeys)

    // Sets the KeyId of each graph.
    void Loaded(AssetRegistry& assets) override;

    // Number of graphs + 1, since KeyIds begin with 1; 0 before loading.
    static inline int32_t Count = 0;

    static void InitConfig(FrameCore& f);
    static const SdGraph& GetSdGraph(int32_t id);
    static const std::vector<SdGraph*>& AllGraphs();
    static int32_t GetVarKey(std::string_view name);
    static const std::string& GetVarKey(int32_t key);       // empty: none
    static int32_t GetEventKey(std::string_view className); // "Vorlan.SdLoopEvent"
    static int32_t GetNewbieKey(std::string_view name);
    static const std::string& GetNewbieKey(int32_t key); // empty: none
    static const std::vector<ExtraHarmKeyData>& GetExtraHarmKeys();

  private:
    std::vector<SdGraph*> m_graphs;
};

} // namespace sim
