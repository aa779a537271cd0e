#pragma once
#include "sim/model/harm_source.h"
#include "sim/tables/table.h"

// Modifiers of damage, applied when it is dealt or received.
namespace sim {

struct HarmFilter {
    int32_t Id = 0;
    std::string Name; // for references in state graphs
    HarmSource Source{};
    UseState State{};
    FixedNum MaxDistance; // 0 or less: no limit
    FixedNum MinDistance;
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(HarmFilter, 0, Id, Name, Source, State, MaxDistance, MinDistance, FixedValue, Ratio, CorrectedValue)
};

class HarmFilterConfig : public SimAsset {
  public:
    std::vector<HarmFilter> HarmFilters;
    TABLE(HarmFilterConfig, HarmFilters)

    static void InitConfig(FrameCore& f);
    static const HarmFilter& GetFilter(int32_t id);
};

} // namespace sim
