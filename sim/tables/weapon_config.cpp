#include "sim/tables/weapon_config.h"

#include "sim/model/frame.h"
#include "sim/model/weapon.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<WeaponData> s_weaponDb;
std::vector<int32_t> s_allWeaponIds;
std::unordered_map<int32_t, std::vector<int32_t>> s_extraLevelDict; // existing levels of each kind, ascending
int32_t s_lockDirectionTic = -1;
int32_t s_singleLockDirectionTic = 0;
int32_t s_lockAimDirectionTick = -1;
int32_t s_showAttackIntervalThreshold = 0;
bool s_bulletIsSingleRay = false;
TableStatics s_weaponStatics(s_weaponDb, s_allWeaponIds, s_extraLevelDict, s_lockDirectionTic, s_singleLockDirectionTic,
                             s_lockAimDirectionTick, s_showAttackIntervalThreshold, s_bulletIsSingleRay,
                             WeaponConfig::UpgradeWeaponCost1, WeaponConfig::UpgradeWeaponLevel1,
                             WeaponConfig::BulletPreRatio1, WeaponConfig::AssistWidth1, WeaponConfig::GunSoundShowTime1,
                             WeaponConfig::GunSoundRefreshTime1, WeaponConfig::GunSoundRadius1);

} // namespace

TABLE_ASSET(WeaponConfig)

void WeaponConfig::InitConfig(FrameCore& f) {
    if (s_weaponDb) return;
    auto table = FindInvariantTable<WeaponConfig>(f, "Prop/WeaponConfig");
    std::vector<int32_t> ids;
    std::unordered_map<int32_t, std::vector<int32_t>> levels;
    s_weaponDb = BuildIndex(table, table->Weapons, &WeaponData::Id, [&](WeaponData& data) {
        if (data.HarmTicks.empty()) data.HarmTicks = {0};
        if (data.ShakeTicks.empty()) data.ShakeTicks = {0};
        data._Reinforcing = ParseInts(data.Reinforcing);
        data.KId = data.Id / 10;
        data.KLevel = data.Id % 10;
        ids.push_back(data.Id);
        std::vector<int32_t>& ofKind = levels[data.KId];
        auto place = std::lower_bound(ofKind.begin(), ofKind.end(), data.KLevel);
        if (place == ofKind.end() || *place != data.KLevel) ofKind.insert(place, data.KLevel);
    });
    s_allWeaponIds = std::move(ids);
    s_extraLevelDict = std::move(levels);
    s_lockDirectionTic = table->LockDirectionTic;
    s_singleLockDirectionTic = table->SingleLockDirectionTic;
    s_lockAimDirectionTick = table->LockAimDirectionTick;
    s_showAttackIntervalThreshold = table->ShowAttackIntervalThreshold;
    s_bulletIsSingleRay = table->BulletIsSingleRay;
    UpgradeWeaponCost1 = table->UpgradeWeaponCost;
    UpgradeWeaponLevel1 = table->UpgradeWeaponLevel;
    BulletPreRatio1 = table->BulletPreRatio;
    AssistWidth1 = table->AssistWidth;
    GunSoundShowTime1 = table->GunSoundShowTime;
    GunSoundRefreshTime1 = table->GunSoundRefreshTime;
    GunSoundRadius1 = table->GunSoundRadius;
}

int32_t WeaponConfig::GetShowAttackIntervalThreshold() { return s_showAttackIntervalThreshold; }
int32_t WeaponConfig::GetLockDirectionTic(bool isSingle) {
    return isSingle ? s_singleLockDirectionTic : s_lockDirectionTic;
}
int32_t WeaponConfig::GetLockAimDirectionTick() { return s_lockAimDirectionTick; }
bool WeaponConfig::IsSingleRay() { return s_bulletIsSingleRay; }
const std::vector<int32_t>& WeaponConfig::AllWeaponIds() { return s_allWeaponIds; }

const WeaponData& WeaponConfig::GetData(int32_t weaponId) {
    return s_weaponDb.Get(weaponId, "WeaponConfig__GetWeaponDataByWeaponId__NotFound__");
}
const WeaponData* WeaponConfig::HasWeaponData(int32_t weaponId) { return s_weaponDb.Find(weaponId); }

int32_t WeaponConfig::GetExtraLevel(int32_t weaponId, int32_t level) {
    const WeaponData& data = GetData(weaponId);
    const std::vector<int32_t>& levels = s_extraLevelDict.at(data.KId);
    int32_t wanted = level + data.KLevel;
    auto above = std::lower_bound(levels.begin(), levels.end(), wanted); // first level that isn't lower
    if (above != levels.end() && *above == wanted) return data.KId * 10 + wanted;
    if (level >= 1) return data.KId * 10 + (above == levels.end() ? levels.back() : *above);
    return data.KId * 10 + (above == levels.begin() ? levels.front() : *(above - 1));
}

int32_t WeaponConfig::GetNeedBulletCount(const WeaponInst& weapon) {
    return std::max(0, std::min(weapon.ConsumeBulletNum, weapon.ClipSize));
}

FixedNum WeaponConfig::GetAngle(ThreadFrameView f, EntityHandle entity) {
    const WeaponContainer& container = f->Get<WeaponContainer>(entity);
    const WeaponData& data = GetData(WeaponUtils::Weapon(f, entity).WeaponId);
    return data.StartAngle + Min(container.AimTime * data.GrowAngle, data.ExtraAngle);
}

FixedNum WeaponConfig::GetRange(ThreadFrameView f, EntityHandle entity) {
    const WeaponContainer& container = f->Get<WeaponContainer>(entity);
    const WeaponInst& weapon = WeaponUtils::Weapon(f, entity);
    return weapon.BulletRange + Min(container.AimTime * GetData(weapon.WeaponId).GrowRange, weapon.BulletExtraRange);
}

} // namespace sim
