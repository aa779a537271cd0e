#include "client/net/battle_match_data.h"

#include <algorithm>
#include <random>

#include "client/framework/game_data.h"
#include "client/framework/logger_manager.h"
#include "client/framework/small_helpers.h"
#include "client/net/net_host.h"
#include "client/tables/map_asset_config.h"
#include "common/log.h"
#include "lockstep/assets/asset.h"
#include "sim/setup/map_path.h"
#include "wire/room_players.h"

namespace client::BattleMatchData {

using namespace wire;

bool UpdateRoom(const MatchRoomPacket& packet) {
    bool isNew = RoomId != packet.RoomId;
    BattleData::InGaming = true;
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("UpdateRoom", packet);
    Room = packet;
    TestUtils::SetData(ToText(packet));
    Time = packet.Time;
    RoomId = packet.RoomId;
    RoomState = packet.State;
    NameDict.clear();
    SAIDataDict.clear();
    RobotWeights = packet.BotWeights;
    bool hasMode = SetMatchData(packet.QueueName);
    for (const MatchPlayerPacket& player : packet.Players) {
        std::string& name = NameDict[player.Id] = player.NickName;
        std::erase(name, '*');
    }
    Players = RoomPlayers(packet, TeamSize);
    auto firstRobot =
        std::ranges::find_if(Players, [](const auto& player) { return player.Bot != sim::BotType::None; });
    Robots.assign(firstRobot, Players.end());
    return isNew && hasMode;
}

void InitRoomData() { common::EndLifetime(common::Lifetime::Battle); }

bool SetMatchData(const std::string&) {
    if (!ModeData.IsNull() && ModeData.queueName == Room.QueueName) return true;
    GameModeData mode = GameModeAssetConfig::GetModeDataByQueueName(Room.QueueName);
    if (mode.IsNull()) { // there is no map to load, so the room can't be entered
        common::SimLog::Error("No game mode has the queue {0}", Room.QueueName);
        return false;
    }
    ModeData = LastModeData = mode;
    InitMapData(mode.mapName, mode.teamSize, mode.playerCount);
    return true;
}

const MapAssetData& MapData() { return MapAssetConfig::GetMap(MapName); }

void InitMapData(const std::string& mapName, int32_t teamSize, int32_t playerCount) {
    MapName = mapName;
    MapGuid = lockstep::AssetIdOf(sim::MapAssetPath(mapName));
    Host().SetMap(mapName);
    PlayerCount = playerCount;
    TeamSize = teamSize;
}

namespace {

template <class T>
std::vector<lockstep::AssetId> Ids(const std::optional<std::vector<T>>& numbers) {
    std::vector<lockstep::AssetId> ids;
    if (numbers)
        for (T number : *numbers) ids.push_back({number});
    return ids;
}

// Builds the player list of an offline battle, with ascending user ids and team numbers.
struct LocalList {
    int32_t NextUser = GameData::UserId();
    int32_t Flag = 1000;
    int32_t Slot = 0;

    int32_t TakeFlag() {
        int32_t flag = Flag;
        if (++Slot >= TeamSize) {
            Slot = 0;
            ++Flag;
        }
        return flag;
    }
    sim::PlayerData& Add(int32_t avatar, int32_t skin, int32_t level) {
        sim::PlayerData& player = LocalPlayers.emplace_back();
        player.UserId = NextUser++;
        player.AvatarId = avatar;
        player.SkinId = skin;
        player.Level = level;
        return player;
    }
    int32_t Add(const LocalPlayData& data, int32_t flag) {
        sim::PlayerData& player = Add(data.roleId, data.skinId, data.level);
        player.Bot = data.botType;
        player.V3 = data.v3;
        player.BotStrength = data.botStrength;
        player.EquipmentIds = data.equips;
        player.DeathBoxSkinId = data.deathBoxSkinId;
        player.KillEffectId = data.killEffectId;
        player.PropSkinIds = data.propSkinIds;
        player.GraphIDs = data.customData.graphId.value_or("");
        player.Flag = flag != 0 ? flag : TakeFlag();
        AddPlans(player.UserId, data.customData);
        return player.UserId;
    }
    static void AddPlans(int32_t user, const PlayerCustomData& data) {
        SAIDataDict[user] = {Ids(data.GOAPRootGUIDs), Ids(data.GOAPBbiGUIDs)};
    }
    static std::string FreeName() { // a random name that no other player has, unless 50 tries find none
        auto isTaken = [](const std::string& name) {
            return std::ranges::any_of(LocalNameDict, [&](const auto& each) { return each.second == name; });
        };
        std::string name = Host().RandomName();
        for (int tries = 0; tries < 50 && isTaken(name); ++tries) name = Host().RandomName();
        return name;
    }
    void AddRobots(int32_t count, const std::vector<LocalRobotData>& pools) {
        static std::mt19937 random{std::random_device{}()};
        if (pools.empty()) return;
        for (int32_t i = 0; i < count; ++i) {
            const LocalRobotData& data = pools[random() % pools.size()];
            sim::PlayerData& player = Add(data.roleId, data.skinId, data.level);
            player.Bot = sim::BotType::GOAP;
            player.BotStrength = 1;
            player.Flag = TakeFlag();
            LocalNameDict[player.UserId] = FreeName();
            AddPlans(player.UserId, data.customData);
        }
    }
};

} // namespace

void SetLocalPlayers(const std::vector<LocalPlayData>& players, int32_t robotNum,
                     const std::vector<LocalRobotData>& robotPools) {
    if (!IsLocal()) return;
    LocalPlayers.clear();
    LocalNameDict.clear();
    SAIDataDict.clear();
    LocalList list;
    if (!BattleData::IsLocal) { // a test scene
        for (const LocalPlayData& data : players) {
            int32_t user = list.Add(data, std::max(0, data.flag));
            LocalNameDict[user] = "Player" + std::to_string(user);
        }
        return list.AddRobots(std::min(PlayerCount - int32_t(players.size()), robotNum), robotPools);
    }
    LocalNameDict[GameData::UserId()] = GameData::UserName();
    int32_t placed = int32_t(players.size());
    if (BattleData::LocalAvatarId >= 1) {
        sim::PlayerData& own = list.Add(BattleData::LocalAvatarId, BattleData::LocalSkinId, BattleData::LocalLevel);
        own.PropSkinIds = BattleData::LocalPropSkins;
        own.EquipmentIds = BattleData::Equipments;
        own.Flag = list.TakeFlag();
        placed = 1;
    }
    for (const LocalPlayData& data : BattleData::PlayerData) {
        int32_t user = list.Add(data, data.flag);
        if (data.botType != sim::BotType::None) LocalNameDict[user] = "Robot";
    }
    RobotWeights = BattleData::RobotWeights;
    list.AddRobots(std::min(PlayerCount - placed, BattleData::RobotCount), BattleData::RobotPools);
}

void GetPlayers(std::vector<sim::PlayerData>& list) { list = IsLocal() ? LocalPlayers : Players; }
bool IsMain(int64_t id) { return (id != 0 ? id : GameData::UserId()) == MainUserId; }
std::string GetName(int32_t userId) {
    const auto& names = IsLocal() ? LocalNameDict : NameDict;
    auto found = names.find(userId != 0 ? userId : GameData::UserId());
    return found == names.end() ? "" : found->second;
}

lockstep::NetRoom CreateRoom(const std::string& roomName) {
    lockstep::NetRoomOptions options;
    options.IsVisible = false;
    options.MaxPlayers = 22;
    options.PlayerTtl = 1;
    options.EmptyRoomTtl = 60;
    options.SuppressRoomEvents = options.SuppressPlayerInfo = true;
    options.DeleteNullProperties = true;
    return {roomName, options};
}

} // namespace client::BattleMatchData
