#include "client/net/match_connection.h"

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_manager.h"
#include "client/net/net_host.h"
#include "common/log.h"
#include "lockstep/session/runner.h"

namespace client::MatchUtils {

namespace {

// What is known of the connection to a match server, from Connect until it has ended.
struct Connection {
    bool HasLeft = false, HasSettle = false; // the server let the player go; his settlement is here
    bool IsUnwanted = false;                 // the client itself wants the end
    Callback LeaveCall;
};
auto& g_connection = common::PerGame<Connection>();
int g_connections = 0, g_leaves = 0; // so far
auto& g_waitForEnd = common::PerGame<std::vector<common::TaskSource<>>>();

void CallLeave(bool ok) {
    if (Callback call = std::exchange(g_connection.LeaveCall, nullptr)) call(ok);
}
void TellEnd() {
    for (common::TaskSource<>& each : std::exchange(g_waitForEnd, {})) each.SetResult();
}

void OnMatchDisconnected() {
    if (!InGaming) return;
    const Connection ended = std::exchange(g_connection, {});
    InGaming = false;
    if (ended.LeaveCall) ended.LeaveCall(ended.IsUnwanted);
    if (!ended.IsUnwanted) Host().OnNetWorkError();
    TellEnd();
}
void OnMatchLeft(client::Match::LeaveRoomRetCode code) {
    if (!InGaming) return;
    if (code != client::Match::LeaveRoomRetCode::Success) return CallLeave(false);
    g_connection.HasLeft = true;
    if (g_connection.HasSettle || BattleMatchData::RoomState == MatchRoomState::Matching) Disconnect();
}
void OnSyncSettle() {
    g_connection.HasSettle = true;
    if (g_connection.HasLeft) Disconnect();
}
void OnKick() {
    Disconnect();
    Host().AskToLogInAgain();
}

} // namespace

void ListenToConnection() {
    static const char owner = 0; // stays while match managers come and go
    using Args = GameEvent::Args;
    GameEvent::RegEvent("OnMatchDisconnected", &owner, [](const Args&) { OnMatchDisconnected(); });
    GameEvent::RegEvent("OnMatchLeft", &owner,
                        [](const Args& args) { OnMatchLeft(args.at(0).As<client::Match::LeaveRoomRetCode>()); });
    GameEvent::RegEvent("OnSyncSettle", &owner, [](const Args&) { OnSyncSettle(); });
    GameEvent::RegEvent("OnKick", &owner, [](const Args&) { OnKick(); });
    GameEvent::RegEvent("ClientDisconnected", &owner, [](const Args&) { Disconnect(); });
}

common::Task<> ConnectionEnd() {
    while (InGaming) {
        common::Task<> end = g_waitForEnd.emplace_back().GetTask();
        co_await end;
        co_await common::Delay(1); // others still hear of it
    }
}
void ForgetConnection() {
    InGaming = false;
    g_connection = {};
    TellEnd();
}

// A server may take the connection and say no more.
static common::Task<> EndSilence(int number) {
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
    LeavesSilentRoom = true;
    MatchManager::Network().Disconnect(0);
}

bool Connect(const std::string& ip, int32_t port) {
    LoggerManager::UInfo("Reconnect", ip, port);
    if (ip.empty() || port == 0) {
        LoggerManager::UError("Reconnect ip or port is null", ip, port);
        return false;
    }
    LoggerManager::UInfo("加入匹配房间");
    if (InGaming) return true;
    InGaming = true;
    g_connection = {};
    MatchManager::Network().Connect(ip, port, Host().Token());
    EndSilence(++g_connections);
    return true;
}

static common::Task<> EndLeaveInTime(int number) {
    common::Task<> wait = common::Delay(LeaveTimeout);
    co_await wait;
    if (number == g_leaves && g_connection.LeaveCall && MatchManager::Network().IsConnected())
        MatchManager::Network().Disconnect(0);
}
void LeaveMatch(Callback callback) {
    g_connection.LeaveCall = std::move(callback);
    EndLeaveInTime(++g_leaves);
    MatchNetwork& network = MatchManager::Network();
    network.OpLeaveRoom(false, false);
    if (!network.IsConnected()) CallLeave(false); // nothing was sent, so nobody will answer
}
void RefuseRoom() {
    if (g_connection.LeaveCall) return; // it is under way
    LeaveMatch([](bool hasLeft) {
        if (hasLeft) return GameEvent::DispatchEvent("OnMatchTimeout");
        // The server keeps the place: the player is asked before the lobby tries again.
        if (MatchManager::Network().IsConnected()) MatchManager::Network().Disconnect(0);
    });
}
void TestStart() { MatchManager::Network().SendGameStart(); }
void SendResult(const BattleResult& result) { MatchManager::Network().SendResult(result); }
void Disconnect() {
    MatchManager::Network().Disconnect(0); // throws without a connection
    g_connection.IsUnwanted = true;
}

} // namespace client::MatchUtils
