#include <algorithm>

#include "client/framework/game_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/net_host.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/skin_asset_config.h"

// Sets up offline battles and starts them.
namespace client {
namespace BattleData {

void SetLocal(int32_t type, int32_t avatarId, int32_t skinId, int32_t level, const std::string& propSkins,
              const std::string& equipments, int32_t, int32_t robotCount, const std::vector<LocalRobotData>& robotPools,
              const std::vector<LocalPlayData>& playerData) {
    BattleMatchData::MainUserId = GameData::UserId();
    IsLocal = true;
    LocalType = type;
    LocalAvatarId = avatarId;
    LocalSkinId = skinId;
    LocalLevel = std::max(1, level);
    LocalPropSkins = propSkins;
    Equipments = equipments;
    RobotCount = robotCount;
    RobotPools = robotPools;
    PlayerData = playerData;
}

void ResetLocal() {
    IsLocal = false;
    LocalType = LocalAvatarId = LocalSkinId = RobotCount = 0;
    Equipments.clear();
    RobotPools.clear();
    PlayerData.clear();
}

} // namespace BattleData

static void Load(const common::Value& backLobbyData) {
    Host().EnterLocalRoom(1);
    Host().LoadMap();
    Host().ShowLoading();
    BattleData::BackLobbyData = backLobbyData;
}
static common::Value OrHeroPage(const common::Value& options) {
    if (!options.IsEmpty()) return options;
    return std::make_shared<LobbyOptions>(LobbyOptions{"Hero", BattleData::LocalAvatarId, BattleData::LocalSkinId});
}

bool BattleChallengeData::JoinChallengeRoom(const std::string& mapName, const common::Value& backLobbyData) {
    Host().InitLobby();
    BattleMatchData::InitMapData(mapName, 1, 21);
    BattleData::SetLocal(2, 0, 0, 1, "", "", 1, 0, {}, Host().ChallengePlayers(mapName));
    Load(OrHeroPage(backLobbyData));
    return true;
}

bool BattleTrainData::JoinTrainRoom(int32_t avatarId, int32_t skinId, int32_t level, const std::string& propSkins,
                                    const std::string& equipments, const common::Value& backLobbyData) {
    Host().InitLobby();
    IsTrain = true;
    BattleMatchData::InitMapData("TrainGame", 1, 21);
    BattleData::SetLocal(2, avatarId, skinId, level, propSkins, equipments, 1, 0, {}, {});
    Load(OrHeroPage(backLobbyData));
    return true;
}

void BattleNewbieData::JoinNewbieRoom(const std::string& mapName, int32_t avatarId, int32_t skinId, int32_t level,
                                      int32_t teamNum, int32_t robotNum, const std::vector<LocalRobotData>& robotPools,
                                      const common::Value& backData) {
    std::vector<LocalRobotData> pools = robotPools;
    const AvatarAssetConfig* table = AvatarAssetConfig::TryInstance();
    const SkinAssetConfig* skins = SkinAssetConfig::TryInstance();
    const std::vector<int32_t> heroes = table ? table->GetIds() : std::vector<int32_t>();
    if (pools.empty())
        for (auto [role, skin] : {std::pair(1001, 100101),
                                  {1001, 200101},
                                  {1002, 100201},
                                  {1003, 100301},
                                  {1004, 100401},
                                  {1005, 100501},
                                  {1005, 300501},
                                  {1006, 100601},
                                  {1008, 100801},
                                  {1009, 100901}})
            if ((!table || std::ranges::count(heroes, role) > 0) && (!skins || !skins->GetAssetSkinData(skin).IsNull()))
                pools.push_back({role, skin, 1, {}});
    Host().InitLobby();
    BattleMatchData::InitMapData(mapName, teamNum, 21);
    BattleData::SetLocal(2, avatarId, skinId, level, "", "", teamNum, robotNum, pools, {});
    Load(backData);
}

} // namespace client
