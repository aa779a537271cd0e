#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "common/json.h"
#include "lockstep/assets/asset.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"
#include "sim/model/state_dev.h"
#include "sim/tables/config_utils.h"

// A frame with only the systems of state graphs, and the graphs given by a test.
namespace sim::tests {

// Records its text with its connected inputs, as "text=7@12" for a value and an entity's index or a list's length. Then
// runs the function that the test has set for this text in Does.
struct TestStep : SdAction {
    std::string Text;
    SdIn<SdPortInt> Value;
    SdIn<SdPortEntity> Entity;
    SdIn<SdPortList> List;
    SD_NODE(TestStep, SdAction, Text, Value, Entity, List)

    static inline std::vector<std::string> Seen;
    static inline std::map<std::string, std::function<void(const SdContext&)>> Does;

    SdLink Execute(const SdContext& context) override {
        std::string text = Text;
        if (Value) text += "=" + std::to_string(Value.Value());
        if (Entity) text += "@" + std::to_string(Entity.Value().Index);
        if (List) text += "@" + std::to_string(List.Get<EntityHandle>() ? List.Get<EntityHandle>()->size() : 0);
        Seen.push_back(text);
        if (auto found = Does.find(Text); found != Does.end()) found->second(context);
        return SdAction::Execute(context);
    }
};

struct GraphFrame {
    FrameContextUser Context;
    sim::Frame Frame;

    // Each text holds the nodes of a graph; their ids run from 1.
    explicit GraphFrame(const std::vector<std::string>& graphs) : Context(Settings(graphs)), Frame(Context) {
        TestStep::Seen.clear();
        TestStep::Does.clear();
        Frame.Global()->GameInitTick = 1; // the match is under way
        ConfigUtils::Reset();
        SdGraphConfig::InitConfig(Frame);
        Frame.Start();
    }
    ~GraphFrame() { ConfigUtils::Reset(); }

    EntityHandle Entity() {
        EntityHandle entity = Frame.Create();
        Frame.Add<StateDevContainer>(entity);
        return entity;
    }
    int32_t Add(EntityHandle entity, int32_t graph, int32_t duration = 0) {
        return StateDevSystem::AddStateDev(Frame, entity, graph, duration);
    }
    // Simulates up to and including this tick.
    void To(int tick) {
        while (Frame.Number() < tick) {
            TickInputs inputs;
            inputs.Tick = Frame.Number() + 1;
            Frame.Simulate(inputs, false);
        }
    }
    std::vector<std::string> Seen() { return std::exchange(TestStep::Seen, {}); }

  private:
    static FrameSharedContext::Settings Settings(const std::vector<std::string>& graphs) {
        FrameSharedContext::Settings settings;
        settings.Systems.push_back(StateDevRemoveSystem::Create());
        settings.Systems.push_back(StateDevSystem::Create());
        settings.Systems.push_back(StateDevMainSystem::Create());
        settings.Assets = std::make_shared<AssetRegistry>();

        auto table = std::make_unique<SdGraphConfig>();
        table->VarKeys = {"", "Power", "Steps", "Timer"};
        table->EventKeys = {""};
        for (const SdNodeClass* each : SdNodeClass::All())
            table->EventKeys.push_back("Vorlan." + std::string(each->Name));
        for (const std::string& nodes : graphs) {
            std::string id = std::to_string(table->SdGraphs.size() + 1);
            auto graph = std::make_unique<SdGraph>();
            graph->Read(
                common::JsonDocument::Parse("{\"ID\":" + id + ",\"Nodes\":{" + nodes + "}}", "graph " + id).Root());
            SdGraph* added = graph.get();
            settings.Assets->Add(std::move(graph), "Graphs/" + id);
            table->SdGraphs.push_back(AssetRef<SdGraph>(added));
        }
        settings.Assets->Add(std::move(table), "DB/Combat/Invariant/SdGraphConfig");
        return settings;
    }
};

} // namespace sim::tests
