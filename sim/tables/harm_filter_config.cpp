#include "sim/tables/harm_filter_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<HarmFilter> s_harmFilterDb;
TableStatics s_harmFilterStatics(s_harmFilterDb);

} // namespace

TABLE_ASSET(HarmFilterConfig)

void HarmFilterConfig::InitConfig(FrameCore& f) {
    if (s_harmFilterDb) return;
    auto table = FindInvariantTable<HarmFilterConfig>(f, "Filter/HarmFilterConfig");
    s_harmFilterDb = BuildIndex(table, table->HarmFilters, &HarmFilter::Id);
}

const HarmFilter& HarmFilterConfig::GetFilter(int32_t id) {
    return s_harmFilterDb.Get(id, "HarmFilterConfig__GetFilter__NotFound__");
}

} // namespace sim
