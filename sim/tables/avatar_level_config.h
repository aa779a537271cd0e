#pragma once
#include "sim/tables/level_grants.h"
#include "sim/tables/table.h"
#include "sim/tables/weapon_type.h"

// What each level adds to an avatar. An avatar has all its records up to its level, and their values add up.
namespace sim {

struct WeaponLevelData {
    WeaponIlk Ilk{};
    FixedNum Ratio; // damage bonus in per mille
    RECORD(WeaponLevelData, 0, Ilk, Ratio)
};

struct AvatarLevelData : LevelGrants {
    std::string Name;
    int32_t Id = 0;
    int32_t AvatarId = 0;
    int32_t Level = 0;
    int32_t Health = 0;
    int32_t ReplyHealth = 0;
    std::vector<WeaponLevelData> WeaponLevels;
    RECORD(AvatarLevelData, 0, Name, Id, AvatarId, Level, Health, ReplyHealth, WeaponLevels, HarmFilterIds,
           RecoverFilterIds, AvatarFilterIds, WeaponFilterIds, SdVarFilterIds, TacFilterIds, PickCostFilterIds,
           GraphIds)

    FixedNum Ratio(WeaponIlk ilk) const; // of the first entry for it; 0 without one
};

class AvatarLevelConfig : public SimAsset {
  public:
    std::vector<AvatarLevelData> Levels;
    TABLE(AvatarLevelConfig, Levels)

    static void InitConfig(FrameCore& f);
    // Appends the records that count, in table order; false when the avatar has none at all.
    static bool GetAvatarLevelData(std::vector<const AvatarLevelData*>& back, int32_t avatarId, int32_t level);
    static int32_t GetAvatarHealth(int32_t avatarId, int32_t level);
    static int32_t GetAvatarReplyHealth(int32_t avatarId, int32_t level);
    static FixedNum GetAvatarWeaponHarmVal(int32_t avatarId, int32_t level, WeaponIlk ilk); // per mille
};

} // namespace sim
