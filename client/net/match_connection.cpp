#include "client/net/match_connection.h"

#include <algorithm>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_manager.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "common/log.h"
#include "lockstep/session/runner.h"

namespace client::MatchUtils {

using namespace wire;

namespace {

// State of the match connection, from Connect until it has ended.
struct Connection {
    bool HasLeft = false, HasSettle = false; // the server confirmed the leave request; the settlement arrived
    bool IsUnwanted = false;                 // closed by this client
    bool IsSilent = false;                   // connected, but the server sends nothing: no reconnect
    Callback LeaveCall;
};
auto& g_connection = common::PerGame<Connection>();
int g_connections = 0, g_leaves = 0; // numbers of the newest connection and leave request
auto& g_waitForEnd = common::PerGame<std::vector<common::TaskSource<>>>();

void CallLeave(bool ok) {
    if (Callback call = std::exchange(g_connection.LeaveCall, nullptr)) call(ok);
}
void NotifyEnd() {
    for (common::TaskSource<>& each : std::exchange(g_waitForEnd, {})) each.SetResult();
}

void End() {
    const Connection ended = std::exchange(g_connection, {});
    MatchFlow::SetStep(MatchStep::Idle);
    if (ended.LeaveCall) ended.LeaveCall(ended.IsUnwanted);
    if (!ended.IsUnwanted) Host().OnNetWorkError();
    NotifyEnd();
}

// Timeout for a server that accepts the connection, but sends no room or starts no battle.
common::Task<> DisconnectIfSilent(int number) {
    auto isOver = [number] { return number != g_connections || !InGaming; };
    auto hasBegun = [] {
        lockstep::SessionRunner* runner = lockstep::SessionRunner::Default();
        const lockstep::SimGame* game = runner && !runner->IsLocal() ? runner->Game() : nullptr;
        return game && game->VerifiedFrame() && game->VerifiedFrame()->Number() > 1;
    };
    co_await common::Delay(JoinTimeout);
    if (!isOver() && BattleData::InGaming) co_await common::Delay(BeginTimeout);
    if (isOver() || hasBegun() || !MatchManager::Network().IsConnected()) co_return;
    common::SimLog::Error("The match server is silent.");
    LeavesSilentRoom = g_connection.IsSilent = true;
    MatchManager::Network().Disconnect(0);
}

// One attempt to reconnect. True: the player is back in the room.
common::Task<bool> TryReconnect(RoomCheckResponse room, std::function<bool()> isOver) {
    constexpr int Pause = 50, Timeout = 8000; // ms
    MatchNetwork& network = MatchManager::Network();
    network.Connect(room.ServerIp, room.ServerPort, Host().Token());
    for (int waited = 0; waited < Timeout; waited += Pause) {
        co_await common::Delay(Pause);
        if (network.InRoom()) co_return true;
        if (isOver()) co_return false;
        if (network.IsIdle()) break;
    }
    if (!network.IsIdle()) network.Cut();
    co_return false;
}

common::Task<> Reconnect() {
    constexpr int MaxRefusals = 4; // failed reconnects while the server reports the battle as running
    const MatchStep before = MatchFlow::Step();
    const int number = ++g_connections;
    g_connection = {.LeaveCall = std::move(g_connection.LeaveCall)};
    auto isOver = [number] { return number != g_connections || MatchFlow::Step() != MatchStep::Reconnecting; };
    MatchFlow::SetStep(MatchStep::Reconnecting);
    int32_t timeout = 3000; // ms; doubled with each attempt, for slow networks
    for (int refusals = 0; refusals < MaxRefusals;) {
        const RoomCheck check = co_await MatchService::AskForRoom(timeout);
        if (isOver()) co_return;
        timeout = std::min(timeout * 2, HttpUtils::Timeout);
        if (check.IsAnswered && !check.Room) {
            // No error message for players who wanted to leave, or who are asked to sign in again.
            g_connection.IsUnwanted = check.IsSignedOut || g_connection.LeaveCall;
            if (!MatchFlow::IsInRoom()) break;
            co_await ServerUtils::UpdateServerInfoAsync({}, {});
            if (isOver()) co_return;
            const bool isGone = ServerUtils::Info && ServerUtils::Info->Since > BattleMatchData::Time;
            WhyLost = isGone ? "Match_Gone" : "Match_Over";
            break;
        }
        // Lets screens check whether the device is offline.
        if (!check.IsAnswered) GameEvent::DispatchEvent("OnMatchStep");
        if (check.Room) {
            const bool isBack = co_await TryReconnect(*check.Room, isOver);
            if (number != g_connections) co_return;
            if (isBack) {
                if (!isOver()) MatchFlow::SetStep(before); // otherwise the room packet has set it already
                DisconnectIfSilent(number);
                // The request may have been lost with the connection.
                if (g_connection.LeaveCall) LeaveMatch(std::exchange(g_connection.LeaveCall, nullptr));
                co_return;
            }
            LeavesSilentRoom = ++refusals == MaxRefusals;
        }
        co_await common::Delay(ReconnectInterval);
        if (isOver()) co_return;
    }
    End();
}

void OnMatchDisconnected() {
    if (!InGaming || MatchFlow::Step() == MatchStep::Reconnecting) return; // Reconnect detects a failed attempt itself
    WhyLost = "Match Network IS ERROR";
    g_connection.IsUnwanted || g_connection.IsSilent ? End() : void(Reconnect());
}
void OnMatchLeft(wire::Match::LeaveRoomRetCode code) {
    if (!InGaming) return;
    if (code != wire::Match::LeaveRoomRetCode::Success) return CallLeave(false);
    g_connection.HasLeft = true;
    if (g_connection.HasSettle || BattleMatchData::RoomState == MatchRoomState::Matching) Disconnect();
}
void OnSyncSettle() {
    g_connection.HasSettle = true;
    if (g_connection.HasLeft) Disconnect();
}

} // namespace

void ListenToConnection() {
    static const char owner = 0; // static: outlives the match managers
    using Args = GameEvent::Args;
    GameEvent::RegEvent("OnMatchDisconnected", &owner, [](const Args&) { OnMatchDisconnected(); });
    GameEvent::RegEvent("OnMatchLeft", &owner,
                        [](const Args& args) { OnMatchLeft(args.at(0).As<wire::Match::LeaveRoomRetCode>()); });
    GameEvent::RegEvent("OnSyncSettle", &owner, [](const Args&) { OnSyncSettle(); });
    GameEvent::RegEvent("OnKick", &owner, [](const Args&) { Disconnect(); });
    GameEvent::RegEvent("ClientDisconnected", &owner, [](const Args&) { Disconnect(); });
}

common::Task<> ConnectionEnd() {
    while (InGaming) {
        co_await g_waitForEnd.emplace_back().GetTask();
        co_await common::Delay(1); // other handlers of the disconnect run first
    }
}
void ForgetConnection() {
    ++g_connections;
    g_connection = {};
    if (InGaming) MatchFlow::SetStep(MatchStep::Idle);
    NotifyEnd();
}
void EndConnection() {
    if (!InGaming) return;
    HasLeftRoom = bool(g_connection.LeaveCall);
    if (MatchManager::Network().IsIdle()) return ForgetConnection(); // no disconnect event will follow
    ++g_connections;
    if (MatchManager::Network().State() != lockstep::NetClientState::Disconnected) Disconnect();
}

bool Connect(const std::string& ip, int32_t port) {
    LoggerManager::UInfo("Reconnect", ip, port);
    if (ip.empty() || port == 0) {
        LoggerManager::UError("Reconnect ip or port is null", ip, port);
        return false;
    }
    LoggerManager::UInfo("加入匹配房间");
    if (InGaming) return true;
    MatchFlow::SetStep(MatchStep::Connecting);
    g_connection = {};
    HasLeftRoom = false;
    MatchManager::Network().Connect(ip, port, Host().Token());
    DisconnectIfSilent(++g_connections);
    return true;
}

static common::Task<> EndLeaveInTime(int number) {
    co_await common::Delay(LeaveTimeout);
    if (number != g_leaves || !g_connection.LeaveCall || !MatchManager::Network().IsConnected()) co_return;
    g_connection.IsSilent = true;
    MatchManager::Network().Disconnect(0);
}
void LeaveMatch(Callback callback) {
    g_connection.LeaveCall = std::move(callback);
    EndLeaveInTime(++g_leaves);
    MatchNetwork& network = MatchManager::Network();
    network.OpLeaveRoom(false, false);
    if (!network.IsConnected()) CallLeave(false); // nothing was sent, so no answer will come
}
void GiveUp(const char* why) {
    WhyLost = why;
    ++g_connections;
    MatchManager::Network().Cut();
    End();
}
void RefuseRoom() {
    if (g_connection.LeaveCall) return; // already leaving
    LeaveMatch([](bool hasLeft) {
        if (hasLeft) return GameEvent::DispatchEvent("OnMatchTimeout");
        // The server keeps the player's place; the lobby asks the player before it rejoins.
        if (MatchManager::Network().IsConnected()) MatchManager::Network().Disconnect(0);
    });
}
void TestStart() { MatchManager::Network().SendGameStart(); }
void SendResult(const BattleResult& result) { MatchManager::Network().SendResult(result); }
void Disconnect() {
    MatchManager::Network().Disconnect(0); // throws without a connection
    g_connection.IsUnwanted = true;
    if (InGaming) MatchFlow::SetStep(MatchStep::Leaving);
}

} // namespace client::MatchUtils
