#pragma once
#include "sim/model/harm_source.h"
#include "sim/tables/table.h"

// Modifiers of recoveries, applied when they are made and when they are received.
namespace sim {

struct RecoverFilter {
    int32_t Id = 0;
    std::string Name; // by which graphs mean it
    RecoverType Type{};
    RecoverSource Source{};
    UseState State{};
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(RecoverFilter, 0, Id, Name, Type, Source, State, FixedValue, Ratio, CorrectedValue)
};

class RecoverFilterConfig : public SimAsset {
  public:
    std::vector<RecoverFilter> RecoverFilters;
    TABLE(RecoverFilterConfig, RecoverFilters)

    static void InitConfig(FrameCore& f);
    static const RecoverFilter& GetFilter(int32_t id);
};

} // namespace sim
