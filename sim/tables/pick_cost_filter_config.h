#pragma once
#include "sim/tables/table.h"

// Modifiers of the cost of picking up props.
namespace sim {

struct PickCostFilter {
    int32_t Id = 0;
    std::string Name; // for references in state graphs
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(PickCostFilter, 0, Id, Name, FixedValue, Ratio, CorrectedValue)
};

class PickCostFilterConfig : public SimAsset {
  public:
    std::vector<PickCostFilter> PickCostFilters;
    TABLE(PickCostFilterConfig, PickCostFilters)

    static void InitConfig(FrameCore& f);
    static const PickCostFilter& GetFilter(int32_t id);
};

} // namespace sim
