#pragma once
#include "sim/tables/level_grants.h"
#include "sim/tables/table.h"
#include "sim/tables/weapon_type.h"

// Bonuses per avatar level. All rows up to the avatar's level apply, and their values add up.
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

    FixedNum Ratio(WeaponIlk ilk) const; // from the first matching entry; 0 if there is none
};

class AvatarLevelConfig : public SimAsset {
  public:
    std::vector<AvatarLevelData> Levels;
    TABLE(AvatarLevelConfig, Levels)

    static void InitConfig(FrameCore& f);
    // Appends the rows that apply, in table order. Returns false if the avatar has no rows at all.
    static bool GetAvatarLevelData(std::vector<const AvatarLevelData*>& back, int32_t avatarId, int32_t level);
    static int32_t GetAvatarHealth(int32_t avatarId, int32_t level);
    static int32_t GetAvatarReplyHealth(int32_t avatarId, int32_t level);
    static FixedNum GetAvatarWeaponHarmVal(int32_t avatarId, int32_t level, WeaponIlk ilk); // in per mille
};

} // namespace sim
