#include "client/net/lobby_team_utils.h"

#include <algorithm>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/match_flow.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "client/tables/base_config.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

namespace client {

using namespace wire;

COMPONENT(LobbyTeamUtils, engine::Component)

void LobbyTeamUtils::Invoke(const Callback& callback, bool success, const std::string& message) {
    if (callback) callback(success, message);
}
void LobbyTeamUtils::InvokeOnce(Callback& callback, bool success, const std::string& message) {
    Invoke(std::exchange(callback, nullptr), success, message);
}

void LobbyTeamUtils::OnStart() {
    auto on = [this](const char* name, auto call) {
        GameEvent::RegEvent(name, this, [this, call](const GameEvent::Args& args) { call(*this, args); });
    };
    using Self = LobbyTeamUtils;
    using Args = GameEvent::Args;
    on("Lobby_Connected", [](Self& self, const Args&) { self.OnConnected(); });
    on("Lobby_Disconnected", [](Self& self, const Args&) { self.OnDisconnected(); });
    on("Lobby_ConnectedError", [](Self& self, const Args&) { self.OnConnectedError(); });
    on("Lobby_KickOut", [](Self& self, const Args& a) { self.OnKickOut(a.at(0).As<Lobby::KickOutReason>()); });
    on("OnKick", [](Self& self, const Args&) { self.OnKickOut(Lobby::KickOutReason::Duplicated); });
    on("Lobby_RoomUpdated",
       [](Self& self, const Args& a) { self.OnRoomUpdated(*a.at(0).As<std::shared_ptr<LobbyRoomPacket>>()); });
    on("OnMatchStep", [](Self& self, const Args&) { self.SyncPlayerState(); });
    on("Lobby_PlayerUpdated", [](Self& self, const Args&) { self.OnPlayerUpdated(); });
    on("Lobby_ChatMsg", [](Self&, const Args& a) {
        auto message = a.at(0).As<std::shared_ptr<ChatMessage>>();
        if (LoggerManager::IsOpenUInfo)
            LoggerManager::UInfo(
                common::Format("OnChatMsg: {0} {1} {2}", message->SenderId, message->Channel, message->Content));
        Host().NotifyScripts("On_Lobby_Team_Chat_Msg", a);
    });
    on("Lobby_CreateRoomOp",
       [](Self& self, const Args& a) { self.OnCreateRoomOp(a.at(0).As<RoomCreateRetCode>(), a.at(1).As<int32_t>()); });
    on("Lobby_JoinRoomOp", [](Self& self, const Args& a) { self.OnJoinRoomOp(a.at(0).As<Lobby::JoinRoomRetCode>()); });
    on("Lobby_LeaveRoomOp",
       [](Self& self, const Args& a) { self.OnLeaveRoomOp(a.at(0).As<Lobby::LeaveRoomRetCode>()); });
    on("Lobby_UpdateRoomOp", [](Self& self, const Args& a) { self.OnUpdateRoomOp(a.at(0).As<UpdateRoomRetCode>()); });
    on("Lobby_UpdateInfoOp", [](Self& self, const Args& a) {
        self.OnOp("OnUpdatePlayerOp: {0}", "Update player info failed: {0}", a.at(0).As<UpdatePlayerRetCode>(),
                  self.OnUpdatePlayerCallback);
    });
    on("Lobby_KickOutOp", [](Self& self, const Args& a) {
        self.OnOp("OnKickOutOp: {0}", "Kick out failed: {0}", a.at(0).As<KickOutRetCode>(), self.OnKickOutCallback);
    });
    on("Lobby_ChatOp", [](Self& self, const Args& a) {
        self.OnOp("OnChatOp: {0}", "Send Chat failed: {0}", a.at(0).As<ChatRetCode>(), self.OnChatCallback);
    });
}
void LobbyTeamUtils::OnFrame() {
    LobbyNetwork.Service();
    ServerUtils::Update();
    constexpr int64_t PlaceTimeout = 60'000; // ms for which the server keeps the place of a lost player
    if (!m_isAway || TimeUtils::PassedTime() - m_lostSince < PlaceTimeout) return;
    m_isAway = false; // the player's place in the room has expired
    Host().NotifyScripts("On_Lobby_Team_Update_Data", {});
}
void LobbyTeamUtils::OnDisable() {
    LobbyNetwork.Disconnect();
    LobbyNetwork.Dispose();
}
void LobbyTeamUtils::OnDestroy() { GameEvent::UnRegAllEvent(this); }

// Connecting.
common::Task<> LobbyTeamUtils::Connect() {
    if (GameData::IsSignedInElsewhere) co_return;
    if (isConnect) {
        LoggerManager::UInfo("Already connected");
        Invoke(OnConnectCallback, true, "Already connected");
        co_return;
    }
    engine::Ref<LobbyTeamUtils> self = this;
    const int number = ++m_try;
    m_isAsking = true;
    auto answer = co_await LobbyService.CheckRoomAsync();
    if (!self || number != m_try) co_return;
    m_isAsking = false;
    if (isConnect) { // a second connection would count as a login on another device
        Invoke(OnConnectCallback, true, "Already connected");
        co_return;
    }
    if (!answer || !answer->Success) {
        std::string message = answer && !answer->Message.empty() ? answer->Message : "Check Room failed";
        LoggerManager::UError("Check Room failed: " + message);
        Invoke(OnConnectCallback, false, message);
        co_return;
    }
    if (answer->Data) {
        LoggerManager::UError("Room already exists, connecting...");
        m_roomToConnect = answer->Data;
        LobbyNetwork.Connect(answer->Data->ServerIp, answer->Data->ServerPort, Host().Token());
        co_return;
    }
    EndSearch(); // the player has no room any more
    ReportLostPlace();
    std::string address = ServerUtils::Info->LobbyConnectInfo;
    size_t colon = address.find(':');
    int port = colon == std::string::npos ? 0 : std::atoi(address.c_str() + colon + 1);
    if (port <= 0) {
        Invoke(OnConnectCallback, false, "The lobby server has no address");
        co_return;
    }
    LobbyNetwork.Connect(address.substr(0, colon), port, Host().Token());
}
void LobbyTeamUtils::OnConnected() {
    isConnect = true;
    LoggerManager::UInfo("Lobby Team OnConnected");
    if (auto room = std::exchange(m_roomToConnect, std::nullopt)) {
        if (m_isLeaving)
            LeaveRoom(OnTempLeaveRoomCallback);
        else
            SendJoinRoom(room->RoomId);
    }
    ServerUtils::UpdateServerInfoAsync({}, {}); // a restarted server may have voice chat now
    Invoke(OnConnectCallback, true, "Connected successfully");
}
void LobbyTeamUtils::OnConnectedError() {
    isConnect = false;
    SetMoving(false);
    LoggerManager::UInfo("Lobby Team OnConnectedError");
    Invoke(OnConnectCallback, false, "Connected Error");
}
void LobbyTeamUtils::OnDisconnected() {
    isConnect = false;
    m_sentCustomData.reset();
    LoggerManager::UInfo("Lobby Team OnDisconnected");
    for (Callback& asked : std::exchange(OnTempUpdateRoomCallback, {})) InvokeOnce(asked, false, "Connected Error");
    const bool isManual = std::exchange(m_isManualDisconnect, false);
    if (!isManual && IsInRoom()) {
        m_lostRoom = RoomData().Id;
        m_lostSince = TimeUtils::PassedTime();
        m_isAway = true;
    }
    SetMoving(isManual && m_roomToConnect);
    if (isManual) return InvokeOnce(OnTempConnectCallback, false, "Disconnected");
    Invoke(OnConnectCallback, false, "Disconnected");
}
void LobbyTeamUtils::Disconnect(bool isManual, Callback tempConnectCallback) {
    if (isManual) {
        ++m_try;
        m_isAsking = m_isAway = m_isLeaving = false;
        m_lostRoom = 0;
    }
    if (!isConnect) {
        LobbyNetwork.Disconnect(); // cancels a pending attempt
        return LoggerManager::UInfo("Already disconnected");
    }
    OnTempConnectCallback = std::move(tempConnectCallback);
    m_isManualDisconnect = isManual;
    LobbyNetwork.Disconnect();
}

// Joining, creating and leaving rooms.
void LobbyTeamUtils::SetMoving(bool isMoving) {
    if (std::exchange(m_isMoving, isMoving) != isMoving) Host().NotifyScripts("On_Lobby_Team_Update_Data", {});
}
// After a reconnect without a room to return to: tells scripts whether the room was closed, or only the player's place
// is gone.
common::Task<> LobbyTeamUtils::ReportLostPlace() {
    m_isAway = false;
    const int32_t room = std::exchange(m_lostRoom, 0);
    if (room == 0) co_return;
    Host().NotifyScripts("On_Lobby_Team_Update_Data", {});
    if (std::exchange(m_isLeaving, false)) co_return; // the player has left
    auto ask = LobbyService.GetRoomAsync({room});
    auto answer = co_await ask;
    constexpr int32_t Unknown = 404;
    const bool isGone = answer && answer->Status == Unknown;
    Host().NotifyScripts("On_Lobby_Team_Lost", {isGone ? "Team_Gone" : "Team_PlaceGone"});
}
common::Task<> LobbyTeamUtils::JoinRoom(int32_t roomId) {
    engine::Ref<LobbyTeamUtils> self = this;
    ++m_try; // a pending attempt would lead back to the old room
    m_isAsking = m_isAway = false;
    m_lostRoom = 0;
    SetMoving(true);
    GetRoomRequest request{roomId};
    auto answer = co_await LobbyService.GetRoomAsync(request);
    if (!self) co_return;
    if (!answer || !answer->Success || !answer->Data) {
        std::string message = answer ? answer->Message : "";
        LoggerManager::UError("Get room info failed: " + message);
        // Shown to the player; the network error is only logged.
        if (!answer || answer->Status == -1) message = "Connected Error";
        SetMoving(false);
        Invoke(OnJoinRoomCallback, false, message);
        co_return;
    }
    const GetRoomResponse& room = *answer->Data;
    if (IsInRoom() && RoomData().Id != roomId) LeaveRoom(nullptr); // a player can only be in one room
    m_roomToConnect = CheckRoomResponse{roomId, room.ServerIp, room.ServerPort};
    Disconnect(true, nullptr);
    for (int tries = 0; isConnect && tries < 100; ++tries) { // two connections would count as two devices
        co_await common::Delay(20);
        if (!self) co_return;
    }
    LobbyNetwork.Connect(room.ServerIp, room.ServerPort, Host().Token());
}
void LobbyTeamUtils::SendJoinRoom(int32_t roomId) {
    LoggerManager::UInfo(common::Format("SendJoinRoom: {0}", roomId));
    LobbyNetwork.OpJoinRoom({roomId, PlayerCustomData(), BaseConfig::Version()});
    SetMoving(true);
}
void LobbyTeamUtils::OnJoinRoomOp(Lobby::JoinRoomRetCode code) {
    using Code = Lobby::JoinRoomRetCode;
    LoggerManager::UInfo(common::Format("OnJoinRoomOp: {0}", code));
    m_lostRoom = 0;
    m_isAway = m_isLeaving = false; // before the callbacks: while m_isAway the lobby keeps Play disabled
    SetMoving(false);
    if (code == Code::Success) {
        // A host whose game was closed during matchmaking has no ticket any more, so the room's search ends.
        if (IsMatching2() && IsHostByUserId(0) && !MatchManager::Instance().IsMatching())
            UpdateRoomData(int32_t(LobbyRoomState::Waiting), SetRoomCustomData(common::ToJson(SharedSearch{}), false));
        return Invoke(OnJoinRoomCallback, true, "Successfully");
    }
    LoggerManager::UError(common::Format("Join room failed: {0}", code));
    // The server still keeps the player's place in a room from before a lost connection. The next attempt succeeds.
    if (code == Code::AlreadyInRoom && !IsInRoom()) LobbyNetwork.OpLeaveRoom();
    static const std::map<Code, const char*> texts = {
        {Code::PlayerNotFound, "Player data not found"}, {Code::RoomNotFound, "The room has been disbanded"},
        {Code::RoomIsFull, "The room is full"},          {Code::AlreadyInRoom, "Already in the room"},
        {Code::CacheError, "Cache data error"},          {Code::RoomIsNotWaiting, "The game has started"},
        {Code::VersionNotMatch, "Version not match"}};
    auto text = texts.find(code);
    Invoke(OnJoinRoomCallback, false, text == texts.end() ? "Join room failed" : text->second);
}

void LobbyTeamUtils::QuickCreateRoom(bool isRecruit, int32_t reqStars, Callback tempQuickCreateRoomCb) {
    GameModeData mode = MatchUtils::ModeData();
    if (mode.roomSize < 2) {
        common::SimLog::Error("Room size is invalid:" + std::to_string(mode.roomSize));
        return Invoke(tempQuickCreateRoomCb, false, "Room size is invalid");
    }
    OnTempQuickCreateRoomCallback = std::move(tempQuickCreateRoomCb);
    MatchQueueData queue = MatchUtils::MatchQueueData();
    CreateRoom(queue.isReward ? "Reward_QuickRoom" : "Royal_QuickRoom", queue.queueName, mode.roomSize, queue.isReward,
               isRecruit, reqStars);
}
void LobbyTeamUtils::CreateRoom(const std::string& roomName, const std::string& queue, int32_t size, bool isReward,
                                bool recruit, int32_t reqStars) {
    TeamRoomCustomData data;
    data.matchQueueKey = queue;
    data.isReward = isReward;
    LobbyNetwork.OpCreateRoom(roomName, queue, size, recruit, reqStars, common::ToJson(data));
}
void LobbyTeamUtils::OnCreateRoomOp(RoomCreateRetCode code, int32_t roomId) {
    LoggerManager::UInfo(common::Format("OnCreateRoomOp: {0} {1}", code, roomId));
    std::string id = std::to_string(roomId);
    bool ok = code == RoomCreateRetCode::Success;
    if (ok)
        SendJoinRoom(roomId);
    else
        LoggerManager::UError(common::Format("Create room failed: {0}", code));
    Invoke(OnCreateRoomCallback, ok, ok ? id : ToText(code));
    InvokeOnce(OnTempQuickCreateRoomCallback, ok, id);
}

void LobbyTeamUtils::LeaveRoom(Callback tempLeaveRoomCallback) {
    OnTempLeaveRoomCallback = std::move(tempLeaveRoomCallback);
    LobbyNetwork.OpLeaveRoom();
    m_isLeaving = true;
    SetMoving(true);
}
void LobbyTeamUtils::OnLeaveRoomOp(Lobby::LeaveRoomRetCode code) {
    LoggerManager::UInfo(common::Format("OnLeaveRoomOp: {0}", code));
    m_isLeaving = m_isAway = false;
    m_lostRoom = 0;
    SetMoving(m_roomToConnect.has_value());
    bool ok = code == Lobby::LeaveRoomRetCode::Success;
    if (!ok) LoggerManager::UError(common::Format("Leave room failed: {0}", code));
    EndSearch();
    Invoke(OnLeaveRoomCallback, ok, ToText(code));
    InvokeOnce(OnTempLeaveRoomCallback, ok, ToText(code));
}

template <class Code>
void LobbyTeamUtils::OnOp(const char* log, const char* failure, Code code, const Callback& callback) {
    LoggerManager::UInfo(common::Format(log, code));
    if (code != Code::Success) LoggerManager::UError(common::Format(failure, code));
    Invoke(callback, code == Code::Success, ToText(code));
}

// Events from the server.
void LobbyTeamUtils::OnKickOut(Lobby::KickOutReason reason) {
    LoggerManager::UInfo("OnKickOut: " + ToText(reason));
    if (reason == Lobby::KickOutReason::Duplicated) {
        if (std::exchange(GameData::IsSignedInElsewhere, true)) return; // the message was shown already
        // A solo ticket is cancelled, as the other device doesn't know it. A team's ticket stays: the other device
        // follows the team room.
        MatchManager::Instance().ForgetMatch(IsInRoom());
        return Host().NotifyScripts("Account_Login_Elsewhere", {});
    }
    if (LoggerManager::IsOpenUInfo)
        LoggerManager::UInfo("LobbyTeamUtils", "OnKickOutEvent", common::ToJson(RoomData()));
    EndSearch();
    Host().NotifyScripts("On_Player_Kick_Out", {});
}

void LobbyTeamUtils::OnRoomUpdated(const LobbyRoomPacket& room) {
    if (LoggerManager::IsOpenUInfo) {
        LoggerManager::UInfo(common::ToJson(room));
        LoggerManager::UInfo("LobbyTeamUtils", "OnRoomUpdatedEvent", common::ToJson(room));
    }
    if (m_sentCustomData == room.CustomData) m_sentCustomData.reset();
    const auto data = TeamSharedData::Read<TeamRoomCustomData>(room.CustomData);
    const std::string queue = data.matchQueueKey.value_or("");
    if (MatchUtils::ModeData().queueName != queue)
        Host().NotifyScripts("OnModeChange", {GameModeAssetConfig::GetModeDataByQueueName(queue).id, true});
    Host().NotifyScripts("On_Lobby_Team_Update_Data", {});
    HandleCall(room);
    m_match.Follow(room, data);
    SyncPlayerState();
}

// Corrects the player's state on the server, as an update can be lost with the connection. A team can't start a match
// while one of its members counts as playing.
void LobbyTeamUtils::SyncPlayerState() {
    if (!IsInRoom() || RoomData().State == LobbyRoomState::Matching) return;
    const bool isToldToPlay = IsPlayerGameing(GetPlayerById(0).State);
    const bool plays = MatchFlow::Step() >= MatchStep::Entering && MatchFlow::Step() <= MatchStep::Reconnecting;
    if (isToldToPlay ? MatchFlow::IsFree() : plays)
        UpdatePlayer(int32_t(plays ? LobbyPlayerState::Playing : LobbyPlayerState::Waiting), 0, 0);
}

// Ends the wait for a team match when the player is in no room any more.
void LobbyTeamUtils::EndSearch() {
    // The emptied entries stay: the server's answers still arrive, one for each, in order.
    for (size_t i = 0; i < OnTempUpdateRoomCallback.size(); ++i) InvokeOnce(OnTempUpdateRoomCallback[i], false, NoRoom);
    if (!MatchManager::Instance().IsMatching()) MatchUtils::ResetMatchTime();
}

void LobbyTeamUtils::OnPlayerUpdated() {
    if (LoggerManager::IsOpenUInfo) {
        LoggerManager::UInfo("OnPlayerUpdated: Player[" + common::ToJson(RoomData()) + "]");
        LoggerManager::UInfo("LobbyTeamUtils", "OnPlayerUpdatedEvent", common::ToJson(RoomData()));
    }
    Host().NotifyScripts("On_Lobby_Team_Update_Data", {});
    bool plays = std::ranges::any_of(RoomData().Players, IsPlayerGameing, &LobbyPlayerPacket::State);
    if (!plays && IsGameing(RoomData().State))
        UpdateRoom(RoomData().Recruiting, int32_t(LobbyRoomState::Waiting), -1, nullptr, {});
}

} // namespace client
