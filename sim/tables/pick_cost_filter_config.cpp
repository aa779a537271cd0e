#include "sim/tables/pick_cost_filter_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<PickCostFilter> s_filterDb;
TableStatics s_statics(s_filterDb);

} // namespace

TABLE_ASSET(PickCostFilterConfig)

void PickCostFilterConfig::InitConfig(FrameCore& f) {
    if (s_filterDb) return;
    auto table = FindInvariantTable<PickCostFilterConfig>(f, "Filter/PickCostFilterConfig");
    s_filterDb = BuildIndex(table, table->PickCostFilters, &PickCostFilter::Id);
}

const PickCostFilter& PickCostFilterConfig::GetFilter(int32_t id) {
    return s_filterDb.Get(id, "PickCostFilterConfig__GetFilter__NotFound__");
}

} // namespace sim
