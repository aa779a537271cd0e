#include "sim/tables/buff_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<BuffData> s_buffDb;
TableStatics s_buffStatics(s_buffDb);

} // namespace

TABLE_ASSET(BuffConfig)

void BuffConfig::InitConfig(FrameCore& f) {
    if (s_buffDb) return;
    auto table = FindInvariantTable<BuffConfig>(f, "BuffConfig");
    s_buffDb = BuildIndex(table, table->Buffs, &BuffData::Id);
}

const BuffData& BuffConfig::GetBuffDataById(int32_t buffId) {
    return s_buffDb.Get(buffId, "BuffConfig__GetBuffDataById__NotFound__");
}

} // namespace sim
