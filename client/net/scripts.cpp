// Script bindings of matchmaking and team rooms.
#include "client/framework/lua_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "common/json_record.h"
#include "engine/script/bind.h"
#include "wire/team_shared_data.h"

namespace client {

using namespace wire;
using engine::ScriptValue;

// Converts a record into a script table, by way of its JSON.
template <class T>
static ScriptValue AsTable(const T& record) {
    return LuaManager::Instance().LuaEnv()->Run("return JSONNode.Parse").at(0)(common::ToJson(record)).at(0);
}
template <class T>
static T FromTable(const ScriptValue& table) {
    const auto toText = LuaManager::Instance().LuaEnv()->Run("return JSONNode.ToText").at(0);
    return common::FromJson<T>(toText(table).at(0).As<std::string>());
}

// The address of the battle to rejoin; nil: none.
static common::Task<ScriptValue> CheckRoom() {
    const auto room = co_await MatchUtils::CheckRoomAsync();
    co_return room ? AsTable(*room) : ScriptValue();
}

struct ScriptRequest { // a matchmaking request
    std::vector<MatchPlayer> Players;
    std::string QueueName;
    int32_t Version = 0;
    bool IsBot = false;
    RECORD(ScriptRequest, 0, Players, QueueName, Version, IsBot)
};
static ScriptValue Request() {
    const MatchData& data = MatchUtils::MatchData;
    return AsTable(ScriptRequest{data.Players, data.QueueName, data.Version, data.IsBot});
}
static void SetRequest(const ScriptValue& table) {
    auto [players, queueName, version, isBot] = FromTable<ScriptRequest>(table);
    MatchUtils::MatchData = {std::move(players), std::move(queueName), version, isBot};
}
static void SetPlayers(const ScriptValue& players) {
    MatchUtils::SetPlayers(FromTable<std::vector<MatchPlayer>>(players));
}
static void SendResult(const ScriptValue& result) { MatchUtils::SendResult(FromTable<BattleResult>(result)); }
SCRIPT_NAMESPACE(MatchUtils)
    .Properties(SCRIPT_MEMBERS(MatchUtils, QueueName, ModeId, MatchQueueData, ModeData, IsReward))
    .Property("MatchData", &Request, &SetRequest)
    .Property("Cmm", &MatchManager::Instance)
    .Property("StartMatchTime", &MatchFlow::SearchedSince)
    .Property("SuccessMatchTime", &MatchFlow::FoundAt)
    .Property("InGaming", &MatchFlow::HasConnection)
    .Property("IsFree", &MatchFlow::IsFree) // another match can be started; "OnMatchStep" reports changes
    .Functions(SCRIPT_MEMBERS(MatchUtils, SetModeById, SetModeByQueueName, SetQueueName, UpdateStartMatchTime,
                              UpdateSuccessMatchTime, ResetMatchTime, InitMatchUtils, Match, CancelMatch, CompleteMatch,
                              Connect, LeaveMatch, TestStart, Disconnect))
    .Function("SetPlayers", &SetPlayers)
    .Function("SendResult", &SendResult)
    .Function("CheckRoomAsync", &CheckRoom);

static ScriptValue GetPlayerCustomData(LobbyTeamUtils& team, int32_t userId) {
    return AsTable(team.GetPlayerCustomData(userId));
}
static ScriptValue CustomData(LobbyTeamUtils& team) { return AsTable(team.CustomData()); }
static std::string SetRoomCustomData(LobbyTeamUtils& team, const std::string& changes, bool isSync) {
    return team.SetRoomCustomData(changes, isSync);
}
// The queue in a room's custom data. Empty: there is none, or the data are invalid.
static std::string QueueOf(LobbyTeamUtils&, const std::string& roomData) {
    return TeamSharedData::Read<SharedMode>(roomData).matchQueueKey;
}
static void SendMessage(LobbyTeamUtils& team, const ChatContent& content, int32_t channel, int32_t receiver) {
    team.SendMessage(content, channel, receiver);
}
// The oldest message first; an empty list when the service doesn't answer.
static void GetChatHistory(LobbyService& service, std::function<void(std::vector<ChatMessage>)> callback) {
    service.GetChatHistoryAsync([callback = std::move(callback)](const auto& result) {
        callback(result && result->Data ? *result->Data : std::vector<ChatMessage>());
    });
}
// Passes only the answer's data to scripts; an empty list or record when there are none.
template <auto Call>
struct DataOf;
template <class T, class Asked,
          common::Task<LobbyService::Result<T>> (LobbyService::*Call)(Asked, LobbyService::Callback<T>)>
struct DataOf<Call> {
    static void Give(LobbyService& service, Asked asked, std::function<void(T)> callback) {
        (service.*Call)(std::move(asked), [callback = std::move(callback)](const auto& result) {
            callback(result && result->Data ? *result->Data : T());
        });
    }
};
#define ANSWER(name) Function(#name, &DataOf<&LobbyService::name>::Give)
SCRIPT_TYPE(LobbyService)
    .Function("GetChatHistoryAsync", &GetChatHistory)
    .ANSWER(GetRecruitDataAsync)
    .ANSWER(FilterRecruitListAsync)
    .ANSWER(RefreshRecruitListAsync)
    .ANSWER(GetChatUsersAsync)
    .ANSWER(GetChatUserAsync)
    .ANSWER(GetFriendStatesAsync)
    .ANSWER(GetFriendStateAsync)
    .ANSWER(GetUserStatesAsync)
    .ANSWER(GetUserStateAsync);
#undef ANSWER
static LobbyService* LobbyServiceOf(LobbyTeamUtils& team) { return &team.LobbyService; }
SCRIPT_ENUM(ChatContentType);
SCRIPT_ENUM(ChatMsgChannel);
SCRIPT_NAMESPACE(ChatContent).Functions(SCRIPT_MEMBERS(ChatContent, Create));
SCRIPT_TYPE(LobbyTeamUtils)
    .Properties(SCRIPT_MEMBERS(LobbyTeamUtils, isConnect, IsConnecting, IsInRoom, IsMoving, RoomData, OnConnectCallback,
                               OnCreateRoomCallback, OnJoinRoomCallback, OnLeaveRoomCallback, OnUpdateRoomCallback,
                               OnUpdatePlayerCallback, OnKickOutCallback, OnChatCallback, IsReward, PlayerCustomData,
                               IsMatching2))
    .Functions(SCRIPT_MEMBERS(LobbyTeamUtils, Connect, Disconnect, QuickCreateRoom, CreateRoom, JoinRoom, LeaveRoom,
                              KickPlayer, UpdatePlayer, UpdateRoom, QuickUpdateRoomMode, UpdateRoomRecruitInfo,
                              GetRoomCustomDataByKey, GetPlayerById, IsHostByUserId))
    .Property("CustomData", &CustomData)
    .Function("SetRoomCustomData", &SetRoomCustomData)
    .Property("LobbyService", &LobbyServiceOf)
    .Function("GetPlayerCustomData", &GetPlayerCustomData)
    .Function("QueueOf", &QueueOf)
    .Function("SendMessage", &SendMessage);

} // namespace client
