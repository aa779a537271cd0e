#include "sim/tables/harm_filter_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<HarmFilter> s_filterDb;
TableStatics s_statics(s_filterDb);

} // namespace

TABLE_ASSET(HarmFilterConfig)

void HarmFilterConfig::InitConfig(FrameCore& f) {
    if (s_filterDb) return;
    auto table = FindInvariantTable<HarmFilterConfig>(f, "Filter/HarmFilterConfig");
    s_filterDb = BuildIndex(table, table->HarmFilters, &HarmFilter::Id);
}

const HarmFilter& HarmFilterConfig::GetFilter(int32_t id) {
    return s_filterDb.Get(id, "HarmFilterConfig__GetFilter__NotFound__");
}

} // namespace sim
