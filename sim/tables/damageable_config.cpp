#include "sim/tables/damageable_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<DamageableData> s_dict;
TableStatics s_statics(s_dict, DamageableConfig::ReplyHealthInterval1, DamageableConfig::ReplyHealthDelay1,
                       DamageableConfig::BloodHealthTime1);

} // namespace

TABLE_ASSET(DamageableConfig)

void DamageableConfig::InitConfig(FrameCore& f) {
    if (s_dict) return;
    auto table = FindInvariantTable<DamageableConfig>(f, "DamageableConfig");
    s_dict = BuildIndex(table, table->Damageables, &DamageableData::Id);
    ReplyHealthInterval1 = std::max(1, table->ReplyHealthInterval);
    ReplyHealthDelay1 = std::max(1, table->ReplyHealthDelay);
    BloodHealthTime1 = std::max(1, table->BloodHealthTime);
}

const DamageableData& DamageableConfig::GetData(int32_t id) { return s_dict.GetOrEmpty(id); }

} // namespace sim
