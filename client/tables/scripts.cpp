// What scripts may ask the tables for. Records come as copies: tables by field name, pictures by their names.
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/avatar_level_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/challenge_level_config.h"
#include "client/tables/chest_asset_config.h"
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
#include "engine/ui/sprite.h"
#include "lockstep/math/text.h"
#include "sim/tables/avatar_level_config.h"

namespace client {
namespace {

struct WeaponBonus {
    int32_t Ilk = 0;
    float Ratio = 0; // per mille
    RECORD(WeaponBonus, 0, Ilk, Ratio)
};
struct LevelValues { // what a hero's level gives in battles
    int32_t Level = 0, Health = 0, ReplyHealth = 0;
    std::vector<WeaponBonus> WeaponLevels;
    RECORD(LevelValues, 0, Level, Health, ReplyHealth, WeaponLevels)
};

template <class T>
T Copy(const T& value) {
    return value;
}
LevelValues Copy(const sim::AvatarLevelData& data) {
    LevelValues values{data.Level, data.Health, data.ReplyHealth, {}};
    for (const sim::WeaponLevelData& weapon : data.WeaponLevels)
        values.WeaponLevels.push_back({int32_t(weapon.Ilk), lockstep::ToFloat(weapon.Ratio)});
    return values;
}
std::string Copy(const engine::Sprite* sprite) { return sprite ? sprite->Name : std::string(); }
template <class Row>
std::optional<Row> Copy(const Row* row) { // nil: none
    return row ? std::optional<Row>(*row) : std::nullopt;
}
template <class Row>
std::vector<Row> Copy(const std::vector<const Row*>& rows) {
    std::vector<Row> copies;
    for (const Row* row : rows) copies.push_back(*row);
    return copies;
}
template <class Row>
std::vector<Row> Copy(const std::vector<const Row*>* rows) {
    return rows ? Copy(*rows) : std::vector<Row>();
}

// The same look-up, for results that are kept by the table as pointers.
template <auto Function>
struct Copied;
template <class R, class... A, R (*Function)(A...)>
struct Copied<Function> {
    static auto Call(A... args) { return Copy(Function(args...)); }
};
template <class R, class T, class... A, R (T::*Method)(A...) const>
struct Copied<Method> {
    static auto Call(T& table, A... args) { return Copy((table.*Method)(args...)); }
};

} // namespace

// Heroes, their skins, abilities and levels
SCRIPT_TYPE(AvatarAssetConfig)
    .Property("Instance", &AvatarAssetConfig::Instance)
    .Function("GetData", &AvatarAssetConfig::GetData)
    .Function("GetAvatarNameKey", &AvatarAssetConfig::GetAvatarNameKey)
    .Function("GetIds", &AvatarAssetConfig::GetIds)
    .Function("GetIdsByIsInvalid", &AvatarAssetConfig::GetIdsByIsInvalid)
    .Function("GetDisplayModel", &AvatarAssetConfig::GetDisplayModel)
    .Function("SetDamageCircle", &AvatarAssetConfig::SetDamageCircle)
    .Function("GetAvatarSprite", &Copied<&AvatarAssetConfig::GetAvatarSprite>::Call)
    .Function("GetPlayerTypeSprite", &Copied<&AvatarAssetConfig::GetPlayerTypeSprite>::Call);
SCRIPT_TYPE(SkinAssetConfig)
    .Property("Instance", &SkinAssetConfig::Instance)
    .Property("AllSkinKey", &SkinAssetConfig::AllSkinKey)
    .Property("AllSkinTypeList", &SkinAssetConfig::AllSkinTypeList)
    .Function("GetSkinData", &SkinAssetConfig::GetSkinData)
    .Function("GetSkinDataByItemId", &SkinAssetConfig::GetSkinDataByItemId)
    .Function("GetAssetSkinData", &SkinAssetConfig::GetAssetSkinData)
    .Function("GetAssetSkinDataList", &SkinAssetConfig::GetAssetSkinDataList)
    .Function("GetHeroSkinIds", &SkinAssetConfig::GetHeroSkinIds)
    .Function("GetSkinTypeData", &SkinAssetConfig::GetSkinTypeData)
    .Function("GetSkinModel", &SkinAssetConfig::GetSkinModel)
    .Function("GetHeroSkinList", &Copied<&SkinAssetConfig::GetHeroSkinList>::Call)
    .Function("GetSkinSprite", &Copied<&SkinAssetConfig::GetSkinSprite>::Call);
SCRIPT_TYPE(AbilityAssetConfig)
    .Property("Instance", &AbilityAssetConfig::Instance)
    .Function("GetAbilityData", &AbilityAssetConfig::GetAbilityData);
SCRIPT_TYPE(AvatarLevelAssetConfig)
    .Function("GetMaxLevel", &AvatarLevelAssetConfig::GetMaxLevel)
    .Function("GetData", &AvatarLevelAssetConfig::GetData)
    .Function("GetSkillData", &AvatarLevelAssetConfig::GetSkillData)
    .Function("GetAppendixData", &AvatarLevelAssetConfig::GetAppendixData)
    .Function("GetNextLevelChangeSkillIds", &AvatarLevelAssetConfig::GetNextLevelChangeSkillIds)
    .Function("GetNextLevelUnlockSkillIds", &AvatarLevelAssetConfig::GetNextLevelUnlockSkillIds)
    .Function("GetList", &Copied<&AvatarLevelAssetConfig::GetList>::Call)
    .Function("GetSkillList", &Copied<&AvatarLevelAssetConfig::GetSkillList>::Call)
    .Function("GetOtherSkillList", &Copied<&AvatarLevelAssetConfig::GetOtherSkillList>::Call)
    .Function("GetBattleData", &Copied<&AvatarLevelAssetConfig::GetBattleData>::Call)
    .Function("GetBattleValueData", &Copied<&AvatarLevelAssetConfig::GetBattleValueData>::Call)
    .Function("GetBattleMaxValueData", &Copied<&AvatarLevelAssetConfig::GetBattleMaxValueData>::Call);
SCRIPT_TYPE(EquipmentAssetConfig)
    .Function("GetData", &EquipmentAssetConfig::GetData)
    .Function("GetIds", &EquipmentAssetConfig::GetIds)
    .Function("GetAppendixData", &EquipmentAssetConfig::GetAppendixData);

// Things
static std::string ItemSprite(int32_t id, ItemSpriteType type) {
    const SpriteAsset* asset = ItemConfig::GetData(id).GetAssetRef(type);
    return asset ? asset->Path : std::string();
}
static int32_t ItemIdOf(int32_t tId) { return ItemConfig::GetDataByTId(tId).id; }
SCRIPT_TYPE(ItemConfig)
    .Function("GetData", &ItemConfig::GetData)
    .Function("GetDataByTId", &ItemConfig::GetDataByTId)
    .Function("GetHeadIconItemId", &ItemConfig::GetHeadIconItemId)
    .Function("GetHeadFrameItemId", &ItemConfig::GetHeadFrameItemId)
    .Function("GetItems", &Copied<&ItemConfig::GetItems>::Call)
    .Function("GetItemId", &ItemIdOf)
    .Function("GetSprite", &ItemSprite);
SCRIPT_TYPE(PropAssetConfig)
    .Property("Instance", &PropAssetConfig::Instance)
    .Function("GetAssetPropData", &PropAssetConfig::GetAssetPropData)
    .Function("GetAssetBloodBottleVolumeData", &PropAssetConfig::GetAssetBloodBottleVolumeData)
    .Function("GetBottleVolumeLevel", &PropAssetConfig::GetBottleVolumeLevel)
    .Function("GetPropSprite", &Copied<&PropAssetConfig::GetPropSprite>::Call);
SCRIPT_TYPE(PropSkinAssetConfig)
    .Property("Instance", &PropSkinAssetConfig::Instance)
    .Property("DefaultSkinIds", &PropSkinAssetConfig::DefaultSkinIds)
    .Property("TypeList", &PropSkinAssetConfig::TypeList)
    .Property("SkinList", &Copied<&PropSkinAssetConfig::SkinList>::Call)
    .Function("GetPropSkinAssetData", &PropSkinAssetConfig::GetPropSkinAssetData)
    .Function("GetSkinId", &PropSkinAssetConfig::GetSkinId)
    .Function("GetPropSkinData", &PropSkinAssetConfig::GetPropSkinData)
    .Function("GetTypeData", &PropSkinAssetConfig::GetTypeData)
    .Function("AssemblyPropSkins", &PropSkinAssetConfig::AssemblyPropSkins)
    .Function("GetPropBySkinId", &PropSkinAssetConfig::GetPropBySkinId)
    .Function("GetSkinList", &Copied<&PropSkinAssetConfig::GetSkinList>::Call);
SCRIPT_TYPE(BuffAssetConfig)
    .Property("Instance", &BuffAssetConfig::Instance)
    .Function("GetBuffData", &BuffAssetConfig::GetBuffData);
SCRIPT_TYPE(BattleAssetConfig)
    .Property("Instance", &BattleAssetConfig::Instance)
    .Function("GetSprite", &Copied<&BattleAssetConfig::GetSprite>::Call)
    .Function("GetIntegralSprite", &Copied<&BattleAssetConfig::GetIntegralSprite>::Call)
    .Function("GetIntegralSpriteByRank", &Copied<&BattleAssetConfig::GetIntegralSpriteByRank>::Call);
SCRIPT_TYPE(ItemDisplayAssetConfig).Function("GetItemDisplay", &ItemDisplayAssetConfig::GetItemDisplay);
SCRIPT_TYPE(ChestAssetConfig)
    .Property("Instance", &ChestAssetConfig::Instance)
    .Property("BattleChestId1", &ChestAssetConfig::BattleChestId1)
    .Function("GetData", &ChestAssetConfig::GetData)
    .Function("GetChestData", &ChestAssetConfig::GetChestData)
    .Function("GetChestModel", &ChestAssetConfig::GetChestModel);
SCRIPT_TYPE(PrizeConfig)
    .Property("Instance", &PrizeConfig::Instance)
    .Field("ownedColor", &PrizeConfig::ownedColor)
    .Field("unlockColor", &PrizeConfig::unlockColor)
    .Function("GetData", &PrizeConfig::GetData)
    .Function("GetMoneyType", &PrizeConfig::GetMoneyType)
    .Function("GetMoneyId", &PrizeConfig::GetMoneyId);
SCRIPT_TYPE(StoreAssetConfig)
    .Property("ProductList", &StoreAssetConfig::ProductList)
    .Property("ProductStr", &StoreAssetConfig::ProductStr)
    .Property("SaleBigList", &Copied<&StoreAssetConfig::SaleBigList>::Call)
    .Property("SaleSmallList", &Copied<&StoreAssetConfig::SaleSmallList>::Call)
    .Property("HeroList", &Copied<&StoreAssetConfig::HeroList>::Call)
    .Property("HeroSkinList", &Copied<&StoreAssetConfig::HeroSkinList>::Call)
    .Property("WeaponSkinList", &Copied<&StoreAssetConfig::WeaponSkinList>::Call)
    .Property("ChestList", &Copied<&StoreAssetConfig::ChestList>::Call)
    .Property("Chest2List", &Copied<&StoreAssetConfig::Chest2List>::Call)
    .Property("ResourceList", &Copied<&StoreAssetConfig::ResourceList>::Call)
    .Property("PackList", &Copied<&StoreAssetConfig::PackList>::Call)
    .Property("Pack2List", &Copied<&StoreAssetConfig::Pack2List>::Call)
    .Function("GetCostAsset", &StoreAssetConfig::GetCostAsset)
    .Function("GetProduct", &StoreAssetConfig::GetProduct)
    .Function("GetCost", &StoreAssetConfig::GetCost)
    .Function("GetTipKey", &StoreAssetConfig::GetTipKey)
    .Function("GetSale", &Copied<&StoreAssetConfig::GetSale>::Call)
    .Function("GetHero", &Copied<&StoreAssetConfig::GetHero>::Call)
    .Function("GetHeroListByType", &Copied<&StoreAssetConfig::GetHeroListByType>::Call)
    .Function("GetHeroSkin", &Copied<&StoreAssetConfig::GetHeroSkin>::Call)
    .Function("GetHeroSkinListByLevel", &Copied<&StoreAssetConfig::GetHeroSkinListByLevel>::Call)
    .Function("GetWeaponSkin", &Copied<&StoreAssetConfig::GetWeaponSkin>::Call)
    .Function("GetWeaponSkinListByLevel", &Copied<&StoreAssetConfig::GetWeaponSkinListByLevel>::Call)
    .Function("GetChest", &Copied<&StoreAssetConfig::GetChest>::Call)
    .Function("GetResource", &Copied<&StoreAssetConfig::GetResource>::Call)
    .Function("GetPack", &Copied<&StoreAssetConfig::GetPack>::Call);

// The player: pictures, emotes, squad
SCRIPT_TYPE(HeadAssetConfig)
    .Property("Instance", &HeadAssetConfig::Instance)
    .Function("GetAssetHeadData", &HeadAssetConfig::GetAssetHeadData)
    .Function("GetAssetHeadFrameData", &HeadAssetConfig::GetAssetHeadFrameData)
    .Function("GetHeadDataSprite", &Copied<&HeadAssetConfig::GetHeadDataSprite>::Call);
SCRIPT_TYPE(IconAssetConfig)
    .Property("Instance", &IconAssetConfig::Instance)
    .Function("GetAchievementIcon", &Copied<&IconAssetConfig::GetAchievementIcon>::Call)
    .Function("GetCommonImage", &Copied<&IconAssetConfig::GetCommonImage>::Call);
SCRIPT_TYPE(EmoteAssetConfig)
    .Property("Emotes", &EmoteAssetConfig::Emotes)
    .Property("AllEmoteIds", &EmoteAssetConfig::AllEmoteIds)
    .Property("DefaultEmoteIds", &EmoteAssetConfig::DefaultEmoteIds)
    .Function("GetId", &EmoteAssetConfig::GetId)
    .Function("GetEmote", &EmoteAssetConfig::GetEmote)
    .Function("GetEmotes", &EmoteAssetConfig::GetEmotes)
    .Function("SetEmotes", &EmoteAssetConfig::SetEmotes);
SCRIPT_TYPE(SquadAssetConfig)
    .Property("Instance", &SquadAssetConfig::Instance)
    .Field("openSquad", &SquadAssetConfig::openSquad)
    .Field("costType", &SquadAssetConfig::costType)
    .Field("costValue", &SquadAssetConfig::costValue)
    .Function("GetIconBackgroundSprite", &Copied<&SquadAssetConfig::GetIconBackgroundSprite>::Call)
    .Function("GetSquadIconSprite", &Copied<&SquadAssetConfig::GetSquadIconSprite>::Call)
    .Function("GetSquadItemBackgroundSprite", &Copied<&SquadAssetConfig::GetSquadItemBackgroundSprite>::Call)
    .Function("GetMemberActivityBackgroundSprite", &Copied<&SquadAssetConfig::GetMemberActivityBackgroundSprite>::Call)
    .Function("GetMemberBackgroundSprite", &Copied<&SquadAssetConfig::GetMemberBackgroundSprite>::Call)
    .Function("GetMemberMainBackgroundSprite", &Copied<&SquadAssetConfig::GetMemberMainBackgroundSprite>::Call);
SCRIPT_TYPE(TeamAssetConfig)
    .Property("Instance", &TeamAssetConfig::Instance)
    .Field("starNums", &TeamAssetConfig::starNums);

// Progress
SCRIPT_TYPE(LobbyAssetConfig)
    .Property("Instance", &LobbyAssetConfig::Instance)
    .Property("TotalLevel", &LobbyAssetConfig::TotalLevel)
    .Property("MilestonesTotalNum", &LobbyAssetConfig::MilestonesTotalNum)
    .Property("TotalAchievementCount", &LobbyAssetConfig::TotalAchievementCount)
    .Function("AllAchievementList", &LobbyAssetConfig::AllAchievementList)
    .Function("AllAchievementRates", &LobbyAssetConfig::AllAchievementRates)
    .Property("SevenList", &LobbyAssetConfig::SevenList)
    .Property("EvaluateUrl", &LobbyAssetConfig::EvaluateUrl)
    .Field("refreshRankHour", &LobbyAssetConfig::refreshRankHour)
    .Field("evaluateStartTime", &LobbyAssetConfig::evaluateStartTime)
    .Field("evaluateEndTime", &LobbyAssetConfig::evaluateEndTime)
    .Field("evaluateGameCount", &LobbyAssetConfig::evaluateGameCount)
    .Field("evaluateRank", &LobbyAssetConfig::evaluateRank)
    .Field("evaluateShieldTime", &LobbyAssetConfig::evaluateShieldTime)
    .Function("GetMasteryData", &LobbyAssetConfig::GetMasteryData)
    .Function("GetMasteryPrizeData", &LobbyAssetConfig::GetMasteryPrizeData)
    .Function("GetMasteryList", &LobbyAssetConfig::GetMasteryList)
    .Function("GetLevel", &LobbyAssetConfig::GetLevel)
    .Function("GetLevelScore", &LobbyAssetConfig::GetLevelScore)
    .Function("GetMasteryGiftIds", &LobbyAssetConfig::GetMasteryGiftIds)
    .Function("GetMilestonesList", &LobbyAssetConfig::GetMilestonesList)
    .Function("GetMilestonesData", &LobbyAssetConfig::GetMilestonesData)
    .Function("GetMilestonesIds", &LobbyAssetConfig::GetMilestonesIds)
    .Function("GetLastMilestonesTotalNum", &LobbyAssetConfig::GetLastMilestonesTotalNum)
    .Function("GetNextMilestonesTotalNum", &LobbyAssetConfig::GetNextMilestonesTotalNum)
    .Function("GetStarList", &LobbyAssetConfig::GetStarList)
    .Function("GetModuleData", &LobbyAssetConfig::GetModuleData)
    .Function("GetMilestonesSeasonMCoin", &LobbyAssetConfig::GetMilestonesSeasonMCoin)
    .Function("CheckModuleIsOpen", &LobbyAssetConfig::CheckModuleIsOpen)
    .Function("GetFirstModuleData", &LobbyAssetConfig::GetFirstModuleData)
    .Function("GetAchievementData", &LobbyAssetConfig::GetAchievementData)
    .Function("GetSameAchievementList", &LobbyAssetConfig::GetSameAchievementList)
    .Function("GetAchievementRateData", &LobbyAssetConfig::GetAchievementRateData)
    .Function("GetLastAchievementRateData", &LobbyAssetConfig::GetLastAchievementRateData)
    .Function("GetNextAchievementRateData", &LobbyAssetConfig::GetNextAchievementRateData)
    .Function("IsEndAchievementRateData", &LobbyAssetConfig::IsEndAchievementRateData)
    .Function("GetSevenPrizeId", &LobbyAssetConfig::GetSevenPrizeId);
SCRIPT_TYPE(TaskAssetConfig)
    .Property("StaminaTopValue", &TaskAssetConfig::StaminaTopValue)
    .Property("StaminaRecoverValue", &TaskAssetConfig::StaminaRecoverValue)
    .Property("DailyRefreshTime", &TaskAssetConfig::DailyRefreshTime)
    .Property("DailyRefreshTime2", &TaskAssetConfig::DailyRefreshTime2)
    .Property("NewbieTotalStage", &TaskAssetConfig::NewbieTotalStage)
    .Field("DailyCanRefresh", &TaskAssetConfig::DailyCanRefresh)
    .Function("GetData", &TaskAssetConfig::GetData)
    .Function("GetStage", &TaskAssetConfig::GetStage)
    .Function("GetStageCount", &TaskAssetConfig::GetStageCount)
    .Function("GetStages", &Copied<&TaskAssetConfig::GetStages>::Call);
SCRIPT_TYPE(SeasonAssetConfig)
    .Property("MaxLevel", &SeasonAssetConfig::MaxLevel)
    .Property("Index", &SeasonAssetConfig::Index)
    .Function("GetLevels", &SeasonAssetConfig::GetLevels)
    .Property("InSeason", &SeasonAssetConfig::InSeason)
    .Property("EndTime", &SeasonAssetConfig::EndTime)
    .Function("GetLevelData", &SeasonAssetConfig::GetLevelData)
    .Function("GetNextStage", &SeasonAssetConfig::GetNextStage)
    .Function("GetToLevelCost", &SeasonAssetConfig::GetToLevelCost)
    .Function("GetFreeBuyLevelList", &SeasonAssetConfig::GetFreeBuyLevelList)
    .Function("GetPaidBuyLevelList", &SeasonAssetConfig::GetPaidBuyLevelList);
SCRIPT_TYPE(ChallengeLevelConfig)
    .Property("Instance", &ChallengeLevelConfig::Instance)
    .Field("levels", &ChallengeLevelConfig::levels)
    .Function("GetChallengeLevelData", &ChallengeLevelConfig::GetChallengeLevelData);
static int32_t StepId(const std::string& key) { return GuideAssetConfig::GetData(key).KeyId; }
static std::string LastStep() {
    const std::vector<GuideData>& steps = GuideAssetConfig::Instance().guideList;
    return steps.empty() ? "" : steps.back().key;
}
SCRIPT_NAMESPACE(GuideAssetConfig)
    .Property("LastStep", &LastStep)
    .Function("SetCompleteIds", &GuideAssetConfig::SetCompleteIds)
    .Property("CurrType", &GuideAssetConfig::CurrType)
    .Function("GetData", &GuideAssetConfig::GetData)
    .Function("IndexOf", &StepId)
    .Function("SetIndex", &GuideAssetConfig::SetIndex);

// Matches and the game itself
static const MatchQueueData& QueueOf(const std::string& name) { return MatchQueueConfig::GetMatchQueueData(name); }
SCRIPT_TYPE(MatchQueueConfig)
    .Property("AllNodes", &MatchQueueConfig::AllNodes)
    .Property("DefaultUnLockNames", &MatchQueueConfig::DefaultUnLockNames)
    .Field("UnLockNodes", &MatchQueueConfig::UnLockNodes)
    .Function("GetMsLevel", &MatchQueueConfig::GetMsLevel)
    .Function("GetMatchServerNode", &MatchQueueConfig::GetMatchServerNode)
    .Function("GetMatchQueues", &MatchQueueConfig::GetMatchQueues)
    .Function("GetMatchQueueData", &QueueOf);
static std::vector<int32_t> ScoreOf(int32_t id, int32_t mScore, int32_t kill, int32_t time, int32_t rank) {
    auto [score, mastery] = GameModeAssetConfig::GetScore(id, mScore, kill, time, rank);
    return {score, mastery};
}
SCRIPT_TYPE(GameModeAssetConfig)
    .Property("Models", &GameModeAssetConfig::Models)
    .Property("RecruitModels", &GameModeAssetConfig::RecruitModels)
    .Function("GetModeData", &GameModeAssetConfig::GetModeData)
    .Function("GetModeDataByQueueName", &GameModeAssetConfig::GetModeDataByQueueName)
    .Function("GetRuleData", &GameModeAssetConfig::GetRuleData)
    .Function("GetScore", &ScoreOf);
SCRIPT_TYPE(GameAssetConfig)
    .Property("Instance", &GameAssetConfig::Instance)
    .Property("ApiUrl", &GameAssetConfig::ApiUrl)
    .Property("LuaLogLevel", &GameAssetConfig::LuaLogLevel)
    .Field("isReview", &GameAssetConfig::isReview)
    .Field("isOpenAccountLogin", &GameAssetConfig::isOpenAccountLogin)
    .Field("IsHttpAsync", &GameAssetConfig::IsHttpAsync)
    .Field("DeviceId", &GameAssetConfig::DeviceId)
    .Function("SetApiName", &GameAssetConfig::SetApiName);

} // namespace client
