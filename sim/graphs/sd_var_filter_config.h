#pragma once
#include "common/enum_names.h"
#include "sim/tables/table.h"

// Modifiers of state-graph variables, applied when a graph writes or reads one.
namespace sim {

enum class SdVarType : int32_t { Set, Get };
ENUM_NAMES(SdVarType, Set, Get)

struct SdVarFilter {
    int32_t Id = 0;
    std::string Name;     // can be used in graphs instead of the id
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
    // The value of a variable after applying the entity's modifiers for it.
    static FixedNum GetSdVar(Frame& f, EntityHandle entity, int32_t key, SdVarType type, FixedNum val);
};

} // namespace sim
