#pragma once
#include "client/tables/equipment_asset_config.h"
#include "client/tables/table.h"

namespace sim {
struct AvatarLevelData;
}
namespace client {

struct AvatarLevelAssetData {
    std::string name;
    int32_t id = 0, avatarId = 0, level = 0;
    int32_t coin = 0, energy = 0; // cost of the level
    float pistolMaxValue = 0, shotGunMaxValue = 0, submachineGunMaxValue = 0, rifleMaxValue = 0, sniperGunMaxValue = 0;
    int32_t skillId = 0, otherSkillId = 0; // skills unlocked by the level; 0: none
    RECORD(AvatarLevelAssetData, 0, name, id, avatarId, level, coin, energy, pistolMaxValue, shotGunMaxValue,
           submachineGunMaxValue, rifleMaxValue, sniperGunMaxValue, skillId, otherSkillId)
};
struct AvatarLevelSkillAssetData {
    std::string notes;
    int32_t id = 0;
    std::string name, typeName, desc;
    SpriteAsset sprite;
    std::vector<int32_t> appendixIds;
    RECORD(AvatarLevelSkillAssetData, 0, notes, id, name, typeName, desc, sprite, appendixIds)
};
struct AvatarLevelAppendixAssetData : LevelSteps {
    std::string notes;
    int32_t id = 0;
    std::string name, numKey;
    RECORD(AvatarLevelAppendixAssetData, 0, notes, id, name, numKey, numDesc)
};

// Levels of the heroes and their effects. Look-ups throw for unknown heroes, levels and ids.
class AvatarLevelAssetConfig : public ClientTable<AvatarLevelAssetConfig> {
  public:
    std::vector<AvatarLevelAssetData> levels;
    std::string battleAsset; // path of the simulation's table
    std::vector<AvatarLevelSkillAssetData> skillList;
    std::vector<AvatarLevelAppendixAssetData> appendixList;
    RECORD(AvatarLevelAssetConfig, 0, levels, battleAsset, skillList, appendixList)
    static constexpr const char* Path = "Assets/Packages/Configs/AvatarLevelAssetConfig.asset";

    using Rows = std::vector<const AvatarLevelAssetData*>;
    static const Rows& GetList(int32_t avatarId);
    static const Rows& GetSkillList(int32_t avatarId); // only levels that unlock a skill
    static const Rows& GetOtherSkillList(int32_t avatarId);
    static int32_t GetMaxLevel(int32_t avatarId);
    static const AvatarLevelAssetData& GetData(int32_t avatarId, int32_t level);
    static const sim::AvatarLevelData& GetBattleData(int32_t avatarId, int32_t level);
    static sim::AvatarLevelData GetBattleValueData(int32_t avatarId, int32_t level); // sum of all levels up to this one
    static sim::AvatarLevelData GetBattleMaxValueData(int32_t avatarId);
    static const AvatarLevelSkillAssetData& GetSkillData(int32_t skillId);
    static const AvatarLevelAppendixAssetData& GetAppendixData(int32_t appendixId);
    static std::vector<int32_t> GetNextLevelChangeSkillIds(int32_t avatarId, int32_t level);
    static std::vector<int32_t> GetNextLevelUnlockSkillIds(int32_t avatarId, int32_t level);
};

} // namespace client
