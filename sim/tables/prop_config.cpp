#include "sim/tables/prop_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<PropData> s_propDb;
int32_t s_pickTime = 10;
FixedNum s_commonPropDistance = FixedNum(3) / 2;
int32_t s_bulletBagId = -1;
int32_t s_tacVolumeId = -1;
int32_t s_bloodBottleVolumeId = -1;
TableStatics s_propStatics(s_propDb, s_pickTime, s_commonPropDistance, s_bulletBagId, s_tacVolumeId,
                           s_bloodBottleVolumeId, PropConfig::MinBloodVolumeVal1, PropConfig::TacVolumeVal1,
                           PropConfig::StealPropDistance1, PropConfig::StealPropInterval1, PropConfig::UpgradePropCost1,
                           PropConfig::UpgradePropLevel1, PropConfig::PickMinCost1, PropConfig::CanPickState1);

} // namespace

TABLE_ASSET(PropConfig)

void PropConfig::InitConfig(FrameCore& f) {
    if (s_propDb) return;
    auto table = FindInvariantTable<PropConfig>(f, "Prop/PropConfig");
    int32_t bulletBagId = -1, tacVolumeId = -1, bloodBottleVolumeId = -1;
    s_propDb = BuildIndex(table, table->Props, &PropData::Id, [&](PropData& data) {
        if (data.PropType == PropType::BulletBag) bulletBagId = data.Id;
        if (data.PropType == PropType::TacVolume) tacVolumeId = data.Id;
        if (data.PropType == PropType::BloodBottleVolume) bloodBottleVolumeId = data.Id;
        data.KId = data.Id / 10;
        if (data.Level == 0) data.Level = data.Id % 10;
    });
    s_bulletBagId = bulletBagId;
    s_tacVolumeId = tacVolumeId;
    s_bloodBottleVolumeId = bloodBottleVolumeId;
    s_pickTime = table->PickTime;
    s_commonPropDistance = table->CommonPropDistance;
    MinBloodVolumeVal1 = table->MinBloodVolumeVal;
    TacVolumeVal1 = table->TacVolumeVal;
    StealPropDistance1 = table->StealPropDistance;
    StealPropInterval1 = std::max(1, table->StealPropInterval);
    UpgradePropCost1 = std::max(0, table->UpgradePropCost);
    UpgradePropLevel1 = std::max(1, table->UpgradePropLevel);
    PickMinCost1 = table->PickMinCost;
    CanPickState1 = table->CanPickState;
}

int32_t PropConfig::GetPickTime() { return s_pickTime; }
FixedNum PropConfig::GetCommonPropDistance() { return s_commonPropDistance; }
int32_t PropConfig::GetBulletBagId() { return s_bulletBagId; }
int32_t PropConfig::GetTacVolumeId() { return s_tacVolumeId; }
int32_t PropConfig::GetBloodBottleVolumeId() { return s_bloodBottleVolumeId; }

const PropData& PropConfig::GetPropDataById(int32_t propId) {
    return s_propDb.Get(propId, "PropConfig__GetPropDataById__error__");
}
const PropData* PropConfig::TryGet(int32_t propId) { return s_propDb.Find(propId); }

} // namespace sim
