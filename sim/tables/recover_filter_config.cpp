#include "sim/tables/recover_filter_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<RecoverFilter> s_recoverFilterDb;
TableStatics s_recoverFilterStatics(s_recoverFilterDb);

} // namespace

TABLE_ASSET(RecoverFilterConfig)

void RecoverFilterConfig::InitConfig(FrameCore& f) {
    if (s_recoverFilterDb) return;
    auto table = FindInvariantTable<RecoverFilterConfig>(f, "Filter/RecoverFilterConfig");
    s_recoverFilterDb = BuildIndex(table, table->RecoverFilters, &RecoverFilter::Id);
}

const RecoverFilter& RecoverFilterConfig::GetFilter(int32_t id) {
    return s_recoverFilterDb.Get(id, "RecoverFilterConfig__GetFilter__NotFound__");
}

} // namespace sim
