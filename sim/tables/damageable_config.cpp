#include "sim/tables/damageable_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<DamageableData> s_damageableDict;
TableStatics s_damageableStatics(s_damageableDict, DamageableConfig::ReplyHealthInterval1,
                                 DamageableConfig::ReplyHealthDelay1, DamageableConfig::BloodHealthTime1);

} // namespace

TABLE_ASSET(DamageableConfig)

void DamageableConfig::InitConfig(FrameCore& f) {
    if (s_damageableDict) return;
    auto table = FindInvariantTable<DamageableConfig>(f, "DamageableConfig");
    s_damageableDict = BuildIndex(table, table->Damageables, &DamageableData::Id);
    ReplyHealthInterval1 = std::max(1, table->ReplyHealthInterval);
    ReplyHealthDelay1 = std::max(1, table->ReplyHealthDelay);
    BloodHealthTime1 = std::max(1, table->BloodHealthTime);
}

const DamageableData& DamageableConfig::GetData(int32_t id) { return s_damageableDict.GetOrEmpty(id); }

} // namespace sim
