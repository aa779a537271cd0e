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
    int32_t coin = 0, energy = 0; // what it costs
    float pistolMaxValue = 0, shotGunMaxValue = 0, submachineGunMaxValue = 0, rifleMaxValue = 0, sniperGunMaxValue = 0;
    int32_t skillId = 0, otherSkillId = 0; // that it brings; 0: none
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

// How heroes grow. Look-ups fail for heroes, levels and ids that the table lacks.
class AvatarLevelAssetConfig : public ClientTable<AvatarLevelAssetConfig> {
  public:
    std::vector<AvatarLevelAssetData> levels;
    std::string battleAsset; // the simulation's table
    std::vector<AvatarLevelSkillAssetData> skillList;
    std::vector<AvatarLevelAppendixAssetData> appendixList;
    RECORD(AvatarLevelAssetConfig, 0, levels, battleAsset, skillList, appendixList)
    static constexpr const char* Path = "Assets/Packages/Configs/AvatarLevelAssetConfig.asset";

    using Rows = std::vector<const AvatarLevelAssetData*>;
    static const Rows& GetList(int32_t avatarId);
    static const Rows& GetSkillList(int32_t avatarId); // the levels that bring a skill
    static const Rows& GetOtherSkillList(int32_t avatarId);
    static int32_t GetMaxLevel(int32_t avatarId);
    static const AvatarLevelAssetData& GetData(int32_t avatarId, int32_t level);
    static const sim::AvatarLevelData& GetBattleData(int32_t avatarId, int32_t level);
    static sim::AvatarLevelData GetBattleValueData(int32_t avatarId, int32_t level); // all levels up to it, summed
    static sim::AvatarLevelData GetBattleMaxValueData(int32_t avatarId);
    static const AvatarLevelSkillAssetData& GetSkillData(int32_t skillId);
    static const AvatarLevelAppendixAssetData& GetAppendixData(int32_t appendixId);
    static std::vector<int32_t> GetNextLevelChangeSkillIds(int32_t avatarId, int32_t level);
    static std::vector<int32_t> GetNextLevelUnlockSkillIds(int32_t avatarId, int32_t level);
};

} // namespace client
