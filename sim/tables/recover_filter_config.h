#pragma once
#include "sim/model/harm_source.h"
#include "sim/tables/table.h"

// Modifiers of recovery, applied when it is given or received.
namespace sim {

struct RecoverFilter {
    int32_t Id = 0;
    std::string Name; // for references in state graphs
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
