#pragma once
#include <deque>
#include <functional>
#include <optional>

#include "client/framework/singleton.h"
#include "client/net/lobby_network.h"
#include "client/net/lobby_service.h"
#include "client/net/team_match.h"
#include "wire/team_shared_data.h"

namespace client {

using wire::LobbyPlayerState, wire::LobbyRoomPacket, wire::LobbyRoomState;

// Team rooms for the lobby's screens and scripts: connection, rooms, members, chat. Results are passed to callbacks.
// One component for the whole run of the game.
class LobbyTeamUtils : public Framework::UGlobalSingleton<LobbyTeamUtils> {
  public:
    using Callback = std::function<void(bool success, const std::string& message)>;

    static constexpr const char* NoRoom = "Not in room"; // message for callbacks when the player is in no room
    static bool InRoom() { return Instance().IsInRoom(); }
    static wire::TeamRoomCustomData RoomCustomData() { return Instance().CustomData(); }
    static void UpdateRoomData(int32_t state, const std::optional<std::string>& customData);
    static void UpdateRoomDataWithCallBack(int32_t state, const std::optional<std::string>& customData,
                                           Callback callback);
    static void UpdateMatchPlayerCount(int32_t count);
    static std::string SetCustomData(const std::string& json, bool isSync);
    inline static bool IsReward = false; // only for scripts

    client::LobbyService LobbyService;
    client::LobbyNetwork LobbyNetwork;
    bool isConnect = false;
    // Permanent callbacks, called for each result.
    Callback OnConnectCallback, OnCreateRoomCallback, OnJoinRoomCallback, OnLeaveRoomCallback, OnUpdateRoomCallback,
        OnUpdatePlayerCallback, OnKickOutCallback, OnChatCallback;
    // Callbacks for the next result only.
    Callback OnTempConnectCallback, OnTempQuickCreateRoomCallback, OnTempLeaveRoomCallback;
    std::deque<Callback> OnTempUpdateRoomCallback; // one for each pending UpdateRoom, in order

    common::Task<> Connect(); // cancels an earlier attempt
    void Disconnect(bool isManual, Callback tempConnectCallback);
    common::Task<> JoinRoom(int32_t roomId);
    void SendJoinRoom(int32_t roomId);
    void QuickCreateRoom(bool isRecruit, int32_t reqStars, Callback tempQuickCreateRoomCb);
    void CreateRoom(const std::string& roomName, const std::string& queue, int32_t size, bool isReward, bool recruit,
                    int32_t reqStars);
    void LeaveRoom(Callback tempLeaveRoomCallback);
    void KickPlayer(int32_t userId) { LobbyNetwork.OpKickOut(userId); }
    void QuickUpdateRoomMode();
    // state -1: unchanged; hero and skin 0: the selected ones
    void UpdatePlayer(int32_t state, int32_t heroId, int32_t skinId);
    // Only for the host. -1, or no custom data: unchanged.
    void UpdateRoom(bool recruit, int32_t state, int32_t reqStars, Callback callback,
                    const std::optional<std::string>& customData);
    void UpdateRoomRecruitInfo(bool recruiting, int32_t reqStars, Callback callback);
    void SendMessage(const wire::ChatContent& content, int32_t channel, int32_t receiverId);

    // Merges members into the room's custom data and returns the result; isSync also sends it.
    std::string SetRoomCustomData(const std::string& keyValueJson, bool isSync);
    std::string SetRoomCustomData(const std::string& key, const common::Value& value, bool isSync);
    common::Value GetRoomCustomDataByKey(const std::string& key) const; // nested values as JSON text
    // userId 0: the local player.
    wire::LobbyPlayerPacket GetPlayerById(int32_t userId) const;
    wire::TeamPlayerCustomData GetPlayerCustomData(int32_t userId) const;
    bool IsHostByUserId(int32_t userId) const;

    const LobbyRoomPacket& RoomData() const { return LobbyNetwork.RoomData(); }
    bool IsInRoom() const { return LobbyNetwork.InRoom(); }
    bool IsMoving() const { return m_isMoving || m_isAway; } // entering or leaving a room, or reconnecting to one
    bool IsConnecting() const { return m_isAsking || LobbyNetwork.IsConnecting(); }
    void AskMembersToReady(); // by the host: those who aren't yet
    wire::TeamRoomCustomData CustomData() const;
    std::string PlayerCustomData() const; // the local player's current data, as JSON

    static bool IsReady(LobbyPlayerState state) { return state == LobbyPlayerState::Ready; }
    static bool IsPlayerGameing(LobbyPlayerState state) { return state == LobbyPlayerState::Playing; }
    static bool IsMatching(LobbyRoomState state) { return state == LobbyRoomState::Matching; }
    static bool IsGameing(LobbyRoomState state) { return state == LobbyRoomState::Playing; }
    bool IsMatching2() const { return IsMatching(RoomData().State); }

    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

  private:
    static void Invoke(const Callback& callback, bool success, const std::string& message);
    static void InvokeOnce(Callback& callback, bool success, const std::string& message);
    void SetMoving(bool isMoving);
    common::Task<> ReportLostPlace();
    void HandleCall(const LobbyRoomPacket& room);
    void OnConnected();
    void OnConnectedError();
    void OnDisconnected();
    void OnKickOut(wire::Lobby::KickOutReason reason);
    void OnRoomUpdated(const LobbyRoomPacket& room);
    void EndSearch();
    void OnPlayerUpdated();
    void SyncPlayerState();
    void OnCreateRoomOp(wire::RoomCreateRetCode code, int32_t roomId);
    void OnJoinRoomOp(wire::Lobby::JoinRoomRetCode code);
    void OnLeaveRoomOp(wire::Lobby::LeaveRoomRetCode code);
    void OnUpdateRoomOp(wire::UpdateRoomRetCode code);
    template <class Code>
    void OnOp(const char* log, const char* failure, Code code, const Callback& callback);
    const std::string& LatestCustomData() const;

    std::optional<wire::CheckRoomResponse> m_roomToConnect; // joined once connected
    bool m_isManualDisconnect = false, m_isMoving = false;
    int m_try = 0; // number of the newest attempt to connect; earlier ones are cancelled
    bool m_isAsking = false;
    int32_t m_lostRoom = 0;   // the room that the player was in when the connection was lost; 0: none
    int64_t m_lostSince = 0;  // when the connection was lost, as PassedTime
    bool m_isLeaving = false; // not yet confirmed by the server: sent again after a lost connection
    bool m_isAway = false;    // the server still keeps the player's place in m_lostRoom
    int32_t m_calledIn = 0;   // the room of the last update
    int64_t m_called = 0;     // the host's last AskMembersToReady in m_calledIn, in ms since 1970
    std::optional<std::string> m_sentCustomData; // not yet confirmed by the server
    TeamMatch m_match{*this};
};

} // namespace client
