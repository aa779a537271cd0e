#include "sim/tables/recover_filter_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<RecoverFilter> s_filterDb;
TableStatics s_statics(s_filterDb);

} // namespace

TABLE_ASSET(RecoverFilterConfig)

void RecoverFilterConfig::InitConfig(FrameCore& f) {
    if (s_filterDb) return;
    auto table = FindInvariantTable<RecoverFilterConfig>(f, "Filter/RecoverFilterConfig");
    s_filterDb = BuildIndex(table, table->RecoverFilters, &RecoverFilter::Id);
}

const RecoverFilter& RecoverFilterConfig::GetFilter(int32_t id) {
    return s_filterDb.Get(id, "RecoverFilterConfig__GetFilter__NotFound__");
}

} // namespace sim
