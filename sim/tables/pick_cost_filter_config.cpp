#include "sim/tables/pick_cost_filter_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<PickCostFilter> s_pickCostFilterDb;
TableStatics s_pickCostFilterStatics(s_pickCostFilterDb);

} // namespace

TABLE_ASSET(PickCostFilterConfig)

void PickCostFilterConfig::InitConfig(FrameCore& f) {
    if (s_pickCostFilterDb) return;
    auto table = FindInvariantTable<PickCostFilterConfig>(f, "Filter/PickCostFilterConfig");
    s_pickCostFilterDb = BuildIndex(table, table->PickCostFilters, &PickCostFilter::Id);
}

const PickCostFilter& PickCostFilterConfig::GetFilter(int32_t id) {
    return s_pickCostFilterDb.Get(id, "PickCostFilterConfig__GetFilter__NotFound__");
}

} // namespace sim
