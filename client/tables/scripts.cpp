// What scripts may ask the tables for. Records come as copies: tables by field name, pictures by their names.
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/challenge_level_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/guide_asset_config.h"
#include "client/tables/head_asset_config.h"
#include "client/tables/item_config.h"
#include "client/tables/match_queue_config.h"
#include "client/tables/season_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"

namespace client {

SCRIPT_TYPE(AvatarAssetConfig)
    .Function("GetIds", &AvatarAssetConfig::GetIds)
    .Function("GetAvatarNameKey", &AvatarAssetConfig::GetAvatarNameKey)
    .Function("GetData", &AvatarAssetConfig::GetData);
SCRIPT_TYPE(SkinAssetConfig)
    .Function("GetAssetSkinData", &SkinAssetConfig::GetAssetSkinData)
    .Function("GetAssetSkinDataList", &SkinAssetConfig::GetAssetSkinDataList);
SCRIPT_TYPE(AbilityAssetConfig).Function("GetAbilityData", &AbilityAssetConfig::GetAbilityData);
SCRIPT_TYPE(ChestAssetConfig)
    .Function("GetData", &ChestAssetConfig::GetData)
    .Function("GetChestData", &ChestAssetConfig::GetChestData);
SCRIPT_TYPE(ChallengeLevelConfig)
    .Property("Instance", &ChallengeLevelConfig::Instance)
    .Field("levels", &ChallengeLevelConfig::levels)
    .Function("GetChallengeLevelData", &ChallengeLevelConfig::GetChallengeLevelData);
SCRIPT_NAMESPACE(MatchQueueConfig)
    .Function("GetMsLevel", &MatchQueueConfig::GetMsLevel)
    .Function("GetMatchServerNode", &MatchQueueConfig::GetMatchServerNode);
SCRIPT_NAMESPACE(GameModeAssetConfig)
    .Property("Models", &GameModeAssetConfig::Models)
    .Property("RecruitModels", &GameModeAssetConfig::RecruitModels)
    .Function("GetModeData", &GameModeAssetConfig::GetModeData);

static std::string SpriteName(const SpriteAsset* asset) { return asset ? asset->Path : std::string(); }
static std::string ItemSprite(int32_t id, ItemSpriteType type) {
    return SpriteName(ItemConfig::GetData(id).GetAssetRef(type));
}
static int32_t ItemIdOf(int32_t tId) { return ItemConfig::GetDataByTId(tId).id; }
SCRIPT_NAMESPACE(ItemConfig)
    .Function("GetData", &ItemConfig::GetData)
    .Function("GetItemId", &ItemIdOf)
    .Function("GetSprite", &ItemSprite);

SCRIPT_NAMESPACE(TaskAssetConfig).Function("GetData", &TaskAssetConfig::GetData);
SCRIPT_NAMESPACE(SeasonAssetConfig)
    .Property("MaxLevel", &SeasonAssetConfig::MaxLevel)
    .Function("GetLevelData", &SeasonAssetConfig::GetLevelData);
static int32_t StepId(const std::string& key) { return GuideAssetConfig::GetData(key).KeyId; }
SCRIPT_NAMESPACE(GuideAssetConfig)
    .Function("SetCompleteIds", &GuideAssetConfig::SetCompleteIds)
    .Property("CurrType", &GuideAssetConfig::CurrType)
    .Function("GetData", &GuideAssetConfig::GetData)
    .Function("IndexOf", &StepId)
    .Function("SetIndex", &GuideAssetConfig::SetIndex);
SCRIPT_NAMESPACE(EmoteAssetConfig).Function("SetEmotes", &EmoteAssetConfig::SetEmotes);

} // namespace client
