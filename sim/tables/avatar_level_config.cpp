#include "sim/tables/avatar_level_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

std::shared_ptr<const AvatarLevelConfig> s_avatarLevelTable;
// Rows by avatar id, in table order.
std::unordered_map<int32_t, std::vector<const AvatarLevelData*>> s_avatarLevelDict;
TableStatics s_avatarLevelStatics(s_avatarLevelTable, s_avatarLevelDict);

// Calls f for each row that applies at a level.
template <class F>
bool ForEachLevel(int32_t avatarId, int32_t level, F&& f) {
    auto found = s_avatarLevelDict.find(avatarId);
    if (found == s_avatarLevelDict.end()) return false;
    for (const AvatarLevelData* data : found->second)
        if (data->Level <= level) f(*data);
    return true;
}

} // namespace

TABLE_ASSET(AvatarLevelConfig)

FixedNum AvatarLevelData::Ratio(WeaponIlk ilk) const {
    for (const WeaponLevelData& weapon : WeaponLevels)
        if (weapon.Ilk == ilk) return weapon.Ratio;
    return 0;
}

void AvatarLevelConfig::InitConfig(FrameCore& f) {
    if (s_avatarLevelTable) return;
    auto table = FindInvariantTable<AvatarLevelConfig>(f, "AvatarLevelConfig");
    std::unordered_map<int32_t, std::vector<const AvatarLevelData*>> levels;
    for (AvatarLevelData& data : table->Levels) try {
            data.Parse();
            levels[data.AvatarId].push_back(&data);
        } catch (const common::Error&) {
            FailAt(LocationOf(*table, LoadingField));
        }
    s_avatarLevelDict = std::move(levels);
    s_avatarLevelTable = table;
}

bool AvatarLevelConfig::GetAvatarLevelData(std::vector<const AvatarLevelData*>& back, int32_t avatarId, int32_t level) {
    return ForEachLevel(avatarId, level, [&](const AvatarLevelData& data) { back.push_back(&data); });
}

int32_t AvatarLevelConfig::GetAvatarHealth(int32_t avatarId, int32_t level) {
    int32_t sum = 0;
    ForEachLevel(avatarId, level, [&](const AvatarLevelData& data) { sum += data.Health; });
    return sum;
}

int32_t AvatarLevelConfig::GetAvatarReplyHealth(int32_t avatarId, int32_t level) {
    int32_t sum = 0;
    ForEachLevel(avatarId, level, [&](const AvatarLevelData& data) { sum += data.ReplyHealth; });
    return sum;
}

FixedNum AvatarLevelConfig::GetAvatarWeaponHarmVal(int32_t avatarId, int32_t level, WeaponIlk ilk) {
    FixedNum sum;
    ForEachLevel(avatarId, level, [&](const AvatarLevelData& data) {
        for (const WeaponLevelData& weapon : data.WeaponLevels)
            if (weapon.Ilk == ilk) sum += weapon.Ratio;
    });
    return sum;
}

} // namespace sim
