#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "client/framework/duv_scene_manager.h"
#include "client/tables/game_mode_asset_config.h"
#include "common/lifetimes.h"
#include "common/value.h"
#include "lockstep/session/network.h"
#include "sim/actors/player_data.h"
#include "sim/model/ai_data.h"
#include "wire/match_packets.h"
#include "wire/team_shared_data.h"

namespace client {

struct MapAssetData;

struct LocalPlayData { // a player of an offline battle
    int32_t roleId = 1001;
    int32_t skinId = 100101;
    int32_t level = 1;
    std::string equips;
    int32_t flag = 0;     // the team's number; 0: the next free one
    sim::FixedVector3 v3; // start position
    sim::BotType botType{};
    int32_t botStrength = 0;
    std::string cultivateIds;
    int32_t deathBoxSkinId = 0;
    int32_t killEffectId = 0;
    std::string propSkinIds;
    wire::PlayerCustomData customData;
};
struct LocalRobotData { // an entry of the pool from which bots are chosen at random
    int32_t roleId = 1001;
    int32_t skinId = 100101;
    int32_t level = 1;
    wire::PlayerCustomData customData;
};
// The players, mode and map of the current battle: from the packets of the online room, or from an offline set-up.
namespace BattleMatchData {

inline auto& Room = common::PerBattle<wire::MatchRoomPacket>();
inline auto& Time = common::PerBattle<int64_t>();       // when the room last changed, in ms since 1970
inline auto& RoomId = common::PerBattle<std::string>(); // empty: the battle is offline
inline auto& RoomState = common::PerBattle<wire::MatchRoomState>();
inline auto& MainUserId = common::PerBattle<int32_t>();
// The players of the online room: humans, then bots.
inline auto& Players = common::PerBattle<std::vector<sim::PlayerData>>();
inline auto& Robots = common::PerBattle<std::vector<sim::PlayerData>>();          // only the bots of Players
inline auto& NameDict = common::PerBattle<std::map<int32_t, std::string>>();      // online players' names by user id
inline auto& LocalNameDict = common::PerBattle<std::map<int32_t, std::string>>(); // names in an offline battle
inline auto& SAIDataDict = common::PerBattle<std::map<int32_t, sim::AIData>>();
inline auto& TargetModelId = common::PerBattle<int32_t>();
inline auto& MapName = common::PerBattle<std::string>();
inline auto& MapGuid = common::PerBattle<lockstep::AssetId>();
inline auto& PlayerCount = common::PerBattle<int32_t>(21);
inline auto& TeamSize = common::PerBattle<int32_t>(1);
inline auto& ModeData = common::PerBattle<GameModeData>();
inline auto& LastModeData = common::PerPlayer<GameModeData>(); // kept after the battle, for the result screens
inline auto& Ip = common::PerBattle<std::string>();            // of the match server
inline auto& Port = common::PerBattle<int32_t>();
inline auto& RobotWeights = common::PerBattle<std::string>();
inline auto& LocalPlayers = common::PerBattle<std::vector<sim::PlayerData>>();

inline const std::map<int32_t, sim::AIData>& AIDataDict() { return SAIDataDict; }
inline bool IsLocal() { return RoomId.empty(); }

// True: the room is new and its mode is known, so the client has to enter it.
bool UpdateRoom(const wire::MatchRoomPacket& packet);
void InitRoomData();
// Sets the mode and map by the room's queue. False: no mode has this queue.
bool SetMatchData(const std::string& queueName);
void InitMapData(const std::string& mapName, int32_t teamSize, int32_t playerCount);
void SetLocalPlayers(const std::vector<LocalPlayData>& players, int32_t robotNum,
                     const std::vector<LocalRobotData>& robotPools);
void GetPlayers(std::vector<sim::PlayerData>& list);
bool IsMain(int64_t id);             // 0: the local user
std::string GetName(int32_t userId); // 0: the local user
lockstep::NetRoom CreateRoom(const std::string& roomName);
const MapAssetData& MapData(); // display settings of this battle's map

} // namespace BattleMatchData

// The set-up of an offline battle.
namespace BattleData {

inline auto& InGaming = common::PerBattle<bool>(); // set by the first room packet
inline auto& BackLobbyData = common::PerPlayer<common::Value>(
    // How the lobby opens after the battle: a LobbyOptions, or a value from scripts.
    std::make_shared<LobbyOptions>(LobbyOptions{"Result", 0, 0}));
inline auto& IsLocal = common::PerBattle<bool>();
inline auto& LocalType = common::PerBattle<int32_t>();
inline auto& LocalAvatarId = common::PerBattle<int32_t>();
inline auto& LocalSkinId = common::PerBattle<int32_t>();
inline auto& LocalLevel = common::PerBattle<int32_t>(1);
inline auto& LocalPropSkins = common::PerBattle<std::string>();
inline auto& RobotWeights = common::PerBattle<std::string>();
inline auto& Equipments = common::PerBattle<std::string>();
inline auto& RobotCount = common::PerBattle<int32_t>();
inline auto& RobotPools = common::PerBattle<std::vector<LocalRobotData>>();
inline auto& PlayerData = common::PerBattle<std::vector<LocalPlayData>>();

void SetLocal(int32_t type, int32_t avatarId, int32_t skinId, int32_t level, const std::string& propSkins,
              const std::string& equipments, int32_t teamNum, int32_t robotCount,
              const std::vector<LocalRobotData>& robotPools, const std::vector<LocalPlayData>& playerData);
void ResetLocal();

} // namespace BattleData

namespace BattleChallengeData {
constexpr const char* PATH = "DB/Combat/Variable/";
// Starts an offline battle on a challenge's map, and returns while the map loads. backLobbyData: how the lobby opens
// afterwards; empty: on the hero page.
bool JoinChallengeRoom(const std::string& mapName, const common::Value& backLobbyData);
} // namespace BattleChallengeData

namespace BattleTrainData {
inline auto& IsTrain = common::PerBattle<bool>();
// Starts an offline training battle, and returns while the map loads. backLobbyData: how the lobby opens afterwards;
// empty: on the hero page.
bool JoinTrainRoom(int32_t avatarId, int32_t skinId, int32_t level, const std::string& propSkins,
                   const std::string& equipments, const common::Value& backLobbyData);
} // namespace BattleTrainData

} // namespace client
