// Script access to the tables.
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/avatar_level_asset_config.h"
#include "client/tables/base_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/challenge_level_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/equipment_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/guide_asset_config.h"
#include "client/tables/head_asset_config.h"
#include "client/tables/icon_asset_config.h"
#include "client/tables/item_config.h"
#include "client/tables/item_display_asset_config.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/tables/prize_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/tables/season_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/tables/squad_asset_config.h"
#include "client/tables/store_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "client/tables/team_asset_config.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/object.h"
#include "engine/script/bind.h"
#include "lockstep/math/conversions.h"
#include "sim/tables/avatar_level_config.h"

namespace client {
namespace {

struct WeaponBonus {
    int32_t Ilk = 0;
    float Ratio = 0; // per mille
    RECORD(WeaponBonus, 0, Ilk, Ratio)
};
struct LevelValues { // values of a hero's level in battles
    int32_t Level = 0, Health = 0, ReplyHealth = 0;
    std::vector<WeaponBonus> WeaponLevels;
    RECORD(LevelValues, 0, Level, Health, ReplyHealth, WeaponLevels)
};

LevelValues ToPlain(const sim::AvatarLevelData& data) {
    LevelValues values{data.Level, data.Health, data.ReplyHealth, {}};
    for (const sim::WeaponLevelData& weapon : data.WeaponLevels)
        values.WeaponLevels.push_back({int32_t(weapon.Ilk), lockstep::ToFloat(weapon.Ratio)});
    return values;
}
LevelValues BattleData(int32_t hero, int32_t level) {
    return ToPlain(AvatarLevelAssetConfig::GetBattleData(hero, level));
}
LevelValues BattleValueData(int32_t hero, int32_t level) {
    return ToPlain(AvatarLevelAssetConfig::GetBattleValueData(hero, level));
}
LevelValues BattleMaxValueData(int32_t hero) { return ToPlain(AvatarLevelAssetConfig::GetBattleMaxValueData(hero)); }

template <class Table>
float AppendixValue(int32_t appendix, int32_t level) {
    return float(Table::GetAppendixData(appendix).Value(level)) / 1000;
}

} // namespace

// Heroes, skins, abilities and levels.
SCRIPT_TYPE(AvatarAssetConfig)
    .Properties(SCRIPT_MEMBERS(AvatarAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(AvatarAssetConfig, GetData, GetAvatarNameKey, GetIds, GetIdsByIsInvalid, GetDisplayModel,
                              SetDamageCircle, GetAvatarSprite, GetPlayerTypeSprite));
SCRIPT_TYPE(SkinAssetConfig)
    .Properties(SCRIPT_MEMBERS(SkinAssetConfig, Instance, AllSkinKey, AllSkinTypeList))
    .Functions(SCRIPT_MEMBERS(SkinAssetConfig, GetSkinData, GetSkinDataByItemId, GetAssetSkinData, GetAssetSkinDataList,
                              GetHeroSkinIds, GetSkinTypeData, GetSkinModel, GetHeroSkinList, GetSkinSprite));
SCRIPT_TYPE(AbilityAssetConfig)
    .Properties(SCRIPT_MEMBERS(AbilityAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(AbilityAssetConfig, GetAbilityData));
SCRIPT_TYPE(AvatarLevelAssetConfig)
    .Functions(SCRIPT_MEMBERS(AvatarLevelAssetConfig, GetMaxLevel, GetData, GetSkillData, GetAppendixData,
                              GetNextLevelChangeSkillIds, GetNextLevelUnlockSkillIds, GetList, GetSkillList,
                              GetOtherSkillList))
    .Function("GetAppendixValue", &AppendixValue<AvatarLevelAssetConfig>)
    .Function("GetBattleData", &BattleData)
    .Function("GetBattleValueData", &BattleValueData)
    .Function("GetBattleMaxValueData", &BattleMaxValueData);
SCRIPT_TYPE(EquipmentAssetConfig)
    .Functions(SCRIPT_MEMBERS(EquipmentAssetConfig, GetData, GetIds, GetAppendixData))
    .Function("GetAppendixValue", &AppendixValue<EquipmentAssetConfig>);

// Items and store.
static std::string ItemSprite(int32_t id, ItemSpriteType type) {
    const SpriteAsset* asset = ItemConfig::GetData(id).GetAssetRef(type);
    return asset ? asset->Path : std::string();
}
static int32_t ItemIdOf(int32_t tId) { return ItemConfig::GetDataByTId(tId).id; }
SCRIPT_ENUM(ItemType);
SCRIPT_TYPE(ItemConfig)
    .Functions(SCRIPT_MEMBERS(ItemConfig, GetData, GetDataByTId, GetHeadIconItemId, GetHeadFrameItemId, GetItems))
    .Function("GetItemId", &ItemIdOf)
    .Function("GetSprite", &ItemSprite);
SCRIPT_TYPE(PropAssetConfig)
    .Properties(SCRIPT_MEMBERS(PropAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(PropAssetConfig, GetAssetPropData, GetAssetBloodBottleVolumeData, GetBottleVolumeLevel,
                              GetPropSprite));
SCRIPT_TYPE(PropSkinAssetConfig)
    .Properties(SCRIPT_MEMBERS(PropSkinAssetConfig, Instance, propBoxSkins, DefaultSkinIds, TypeList, SkinList))
    .Functions(SCRIPT_MEMBERS(PropSkinAssetConfig, GetPropSkinAssetData, GetSkinId, GetPropSkinData, GetTypeData,
                              AssemblyPropSkins, GetPropBySkinId, GetSkinList));
SCRIPT_TYPE(BuffAssetConfig)
    .Properties(SCRIPT_MEMBERS(BuffAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(BuffAssetConfig, GetBuffData));
SCRIPT_TYPE(EffectAssetConfig)
    .Properties(SCRIPT_MEMBERS(EffectAssetConfig, Instance, killSigns))
    .Functions(SCRIPT_MEMBERS(EffectAssetConfig, GetEffectData, GetEffect));
SCRIPT_TYPE(BattleAssetConfig)
    .Properties(SCRIPT_MEMBERS(BattleAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(BattleAssetConfig, GetSprite, GetIntegralSprite, GetIntegralSpriteByRank));
SCRIPT_TYPE(ItemDisplayAssetConfig).Functions(SCRIPT_MEMBERS(ItemDisplayAssetConfig, GetItemDisplay));
SCRIPT_TYPE(ChestAssetConfig)
    .Properties(SCRIPT_MEMBERS(ChestAssetConfig, Instance, BattleChestId1))
    .Functions(SCRIPT_MEMBERS(ChestAssetConfig, GetData, GetChestData, GetChestModel));
SCRIPT_TYPE(PrizeConfig)
    .Properties(SCRIPT_MEMBERS(PrizeConfig, Instance, ownedColor, unlockColor))
    .Functions(SCRIPT_MEMBERS(PrizeConfig, GetData, GetMoneyType, GetMoneyId));
SCRIPT_TYPE(StoreAssetConfig)
    .Properties(SCRIPT_MEMBERS(StoreAssetConfig, ProductList, ProductStr, SaleBigList, SaleSmallList, HeroList,
                               HeroSkinList, WeaponSkinList, ChestList, Chest2List, ResourceList, PackList, Pack2List))
    .Functions(SCRIPT_MEMBERS(StoreAssetConfig, GetCostAsset, GetProduct, GetCost, GetTipKey, GetSale, GetHero,
                              GetHeroListByType, GetHeroSkin, GetHeroSkinListByLevel, GetWeaponSkin,
                              GetWeaponSkinListByLevel, GetChest, GetResource, GetPack));

// The player: avatar pictures, emotes, squads.
SCRIPT_TYPE(HeadAssetConfig)
    .Properties(SCRIPT_MEMBERS(HeadAssetConfig, Instance, heads, headFrames))
    .Functions(SCRIPT_MEMBERS(HeadAssetConfig, GetAssetHeadData, GetAssetHeadFrameData, GetHeadDataSprite));
SCRIPT_TYPE(IconAssetConfig)
    .Properties(SCRIPT_MEMBERS(IconAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(IconAssetConfig, GetAchievementIcon, GetCommonImage));
SCRIPT_TYPE(EmoteAssetConfig)
    .Properties(SCRIPT_MEMBERS(EmoteAssetConfig, Emotes, AllEmoteIds, DefaultEmoteIds))
    .Functions(SCRIPT_MEMBERS(EmoteAssetConfig, GetId, GetEmote, GetEmotes, SetEmotes));
SCRIPT_TYPE(SquadAssetConfig)
    .Properties(SCRIPT_MEMBERS(SquadAssetConfig, Instance, openSquad, costType, costValue, squadIcons))
    .Functions(SCRIPT_MEMBERS(SquadAssetConfig, GetIconBackgroundSprite, GetSquadIconSprite,
                              GetSquadItemBackgroundSprite, GetMemberActivityBackgroundSprite,
                              GetMemberBackgroundSprite, GetMemberMainBackgroundSprite));
SCRIPT_TYPE(TeamAssetConfig).Properties(SCRIPT_MEMBERS(TeamAssetConfig, Instance, starNums));

// Progress.
SCRIPT_TYPE(LobbyAssetConfig)
    .Properties(SCRIPT_MEMBERS(LobbyAssetConfig, Instance, TotalLevel, MilestonesTotalNum, TotalAchievementCount,
                               SevenList, EvaluateUrl, evaluateIosUrl, refreshRankHour, evaluateStartTime,
                               evaluateEndTime, evaluateGameCount, evaluateRank, evaluateShieldTime))
    .Functions(SCRIPT_MEMBERS(LobbyAssetConfig, AllAchievementList, AllAchievementRates, GetMasteryData,
                              GetMasteryPrizeData, GetMasteryList, GetLevel, GetLevelScore, GetMasteryGiftIds,
                              GetMilestonesList, GetMilestonesData, GetMilestonesIds, GetLastMilestonesTotalNum,
                              GetNextMilestonesTotalNum, GetStarList, GetModuleData, GetMilestonesSeasonMCoin,
                              CheckModuleIsOpen, GetFirstModuleData, GetAchievementData, GetSameAchievementList,
                              GetAchievementRateData, GetLastAchievementRateData, GetNextAchievementRateData,
                              IsEndAchievementRateData, GetSameTypeAchievementDict, GetSevenPrizeId));
SCRIPT_TYPE(TaskAssetConfig)
    .Properties(SCRIPT_MEMBERS(TaskAssetConfig, StaminaTopValue, StaminaRecoverValue, DailyRefreshTime,
                               DailyRefreshTime2, NewbieTotalStage, DailyCanRefresh))
    .Functions(SCRIPT_MEMBERS(TaskAssetConfig, GetData, GetStage, GetStageCount, GetStages));
SCRIPT_TYPE(SeasonAssetConfig)
    .Properties(SCRIPT_MEMBERS(SeasonAssetConfig, MaxLevel, Index, InSeason, EndTime))
    .Functions(SCRIPT_MEMBERS(SeasonAssetConfig, GetLevels, GetLevelData, GetNextStage, GetToLevelCost,
                              GetFreeBuyLevelList, GetPaidBuyLevelList));
SCRIPT_TYPE(ChallengeLevelConfig)
    .Properties(SCRIPT_MEMBERS(ChallengeLevelConfig, Instance, levels))
    .Functions(SCRIPT_MEMBERS(ChallengeLevelConfig, GetChallengeLevelData));
static int32_t StepId(const std::string& key) { return GuideAssetConfig::GetData(key).KeyId; }
static std::string LastStep() {
    const std::vector<GuideData>& steps = GuideAssetConfig::Instance().guideList;
    return steps.empty() ? "" : steps.back().key;
}
SCRIPT_NAMESPACE(GuideAssetConfig)
    .Properties(SCRIPT_MEMBERS(GuideAssetConfig, Type, CurrType, NextType, IsEnd, IsLast))
    .Functions(SCRIPT_MEMBERS(GuideAssetConfig, SetCompleteIds, GetData, SetIndex, IsCompleted, IsBefore))
    .Property("LastStep", &LastStep)
    .Function("IndexOf", &StepId);

// Texts, and the tutorial of the first battles.
SCRIPT_TYPE(MultilingualAssetConfig)
    .Properties(SCRIPT_MEMBERS(MultilingualAssetConfig, Instance))
    .Functions(SCRIPT_MEMBERS(MultilingualAssetConfig, GetContentByKey, GetSpriteByKey));
SCRIPT_TYPE(NewbieAssetConfig)
    .Properties(SCRIPT_MEMBERS(NewbieAssetConfig, Instance, targets))
    .Functions(SCRIPT_MEMBERS(NewbieAssetConfig, GetTargetData));

// Matchmaking and global settings.
static const MatchQueueData& QueueOf(const std::string& name) { return MatchQueueConfig::GetMatchQueueData(name); }
SCRIPT_TYPE(MatchQueueConfig)
    .Properties(SCRIPT_MEMBERS(MatchQueueConfig, AllNodes, DefaultUnLockNames, UnLockNodes))
    .Functions(SCRIPT_MEMBERS(MatchQueueConfig, GetMsLevel, GetMatchServerNode, GetMatchQueues))
    .Function("GetMatchQueueData", &QueueOf);
static std::vector<int32_t> ScoreOf(int32_t id, int32_t mScore, int32_t kill, int32_t time, int32_t rank) {
    auto [score, mastery] = GameModeAssetConfig::GetScore(id, mScore, kill, time, rank);
    return {score, mastery};
}
SCRIPT_TYPE(GameModeAssetConfig)
    .Properties(SCRIPT_MEMBERS(GameModeAssetConfig, Models, RecruitModels))
    .Functions(SCRIPT_MEMBERS(GameModeAssetConfig, GetModeData, GetModeDataByQueueName, GetRuleData))
    .Function("GetScore", &ScoreOf);
SCRIPT_TYPE(GameAssetConfig)
    .Properties(SCRIPT_MEMBERS(GameAssetConfig, Instance, ApiUrl, LuaLogLevel, isReview, isOpenAccountLogin,
                               IsHttpAsync, DeviceId))
    .Functions(SCRIPT_MEMBERS(GameAssetConfig, SetApiName));

SCRIPT_NAMESPACE(BaseConfig)
    .Properties(SCRIPT_MEMBERS(BaseConfig, OpenLanguages))
    .Property("languageKey", &BaseConfig::languageKey, &BaseConfig::SetLanguageKey);

} // namespace client
