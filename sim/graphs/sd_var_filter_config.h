#pragma once
#include "common/enum_names.h"
#include "sim/tables/table.h"

// Modifiers of state-graph variables, applied when a graph writes or reads one.
namespace sim {

enum class SdVarType : int32_t { Set, Get };
ENUM_NAMES(SdVarType, Set, Get)

struct SdVarFilter {
    int32_t Id = 0;
    std::string Name;     // by which graphs mean it
    std::string KeyNames; // of the variables, comma-separated
    SdVarType Type{};
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(SdVarFilter, 0, Id, Name, KeyNames, Type, FixedValue, Ratio, CorrectedValue)
};

class SdVarFilterConfig : public SimAsset {
  public:
    std::vector<SdVarFilter> SdVarFilters;
    TABLE(SdVarFilterConfig, SdVarFilters)

    static void InitConfig(FrameCore& f);
    static const SdVarFilter& GetFilter(int32_t id);
    // The value of a variable after the entity's modifiers of that variable and use.
    static FixedNum GetSdVar(Frame& f, EntityHandle entity, int32_t key, SdVarType type, FixedNum val);
};

} // namespace sim
