#include "client/net/match_utils.h"

#include <chrono>

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/net_host.h"
#include "common/lasting.h"
#include "common/log.h"

namespace client::MatchUtils {

bool NetWorkIsError = false;
int32_t LeaveTimeout = 15'000;

namespace {

auto& g_queue = common::PerPlayer<client::MatchQueueData>();
auto& g_mode = common::PerPlayer<GameModeData>();
bool g_isInit = false;
bool g_hasLeft = false, g_hasSettle = false; // the server let the player go; his settlement is here
Callback g_leaveCall;
int g_leaves = 0;              // calls so far
bool g_selfDisconnect = false; // the client itself wants the end

int64_t UnixNow() {
    auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}
void Choose(GameModeData mode) {
    g_mode = std::move(mode);
    ModeId = g_mode.id;
    QueueName = g_mode.queueName;
    g_queue = MatchQueueConfig::GetMatchQueueData(QueueName);
}
void CallLeave(bool ok) {
    if (Callback call = std::exchange(g_leaveCall, nullptr)) call(ok);
}

void OnMatchDisconnected() {
    if (!InGaming) return;
    InGaming = false;
    CallLeave(g_selfDisconnect);
    if (!g_selfDisconnect) Host().OnNetWorkError();
    g_selfDisconnect = false;
}
void OnMatchLeft(client::Match::LeaveRoomRetCode code) {
    if (!InGaming) return;
    if (code != client::Match::LeaveRoomRetCode::Success) return CallLeave(false);
    g_hasLeft = true;
    if (g_hasSettle || BattleMatchData::RoomState == MatchRoomState::Matching) Disconnect();
}
void OnSyncSettle() {
    g_hasSettle = true;
    if (g_hasLeft) Disconnect();
}
void OnKick() {
    Disconnect();
    Host().AskToLogInAgain();
}

} // namespace

client::MatchQueueData MatchQueueData() {
    if (g_queue.queueName.empty() || g_queue.queueName != QueueName)
        g_queue = MatchQueueConfig::GetMatchQueueData(QueueName);
    return g_queue;
}
GameModeData ModeData() {
    if (g_mode.IsNull() || g_mode.queueName != QueueName)
        g_mode = GameModeAssetConfig::GetModeDataByQueueName(QueueName);
    return g_mode;
}
bool IsReward() { return MatchQueueData().isReward; }
void SetModeByQueueName(const std::string& queueName) {
    GameModeData mode = GameModeAssetConfig::GetModeDataByQueueName(queueName);
    if (mode.id != ModeId) Choose(std::move(mode));
}
void SetModeById(int32_t id) {
    if (id == ModeId) return;
    Choose(GameModeAssetConfig::GetModeData(id));
    ModeId = id;
}
void SetQueueName(const std::string& queueName) { MatchData.QueueName = queueName; }
void SetPlayers(std::vector<MatchPlayer> players) { MatchData.Players = std::move(players); }

void UpdateStartMatchTime(int64_t time) { StartMatchTime = time == -1 ? 0 : time == 0 ? UnixNow() : time; }
void UpdateSuccessMatchTime(bool isReset) { SuccessMatchTime = isReset ? 0 : UnixNow(); }
void ResetMatchTime() { StartMatchTime = SuccessMatchTime = 0; }

void InitMatchUtils() {
    MatchManager::Instance(); // its frames also measure the nodes
    if (g_isInit) return;
    g_isInit = true;
    BattleMatchData::InitRoomData();
    const void* owner = &g_isInit; // stays while match managers come and go
    using Args = GameEvent::Args;
    GameEvent::RegEvent("OnMatchDisconnected", owner, [](const Args&) { OnMatchDisconnected(); });
    GameEvent::RegEvent("OnMatchLeft", owner,
                        [](const Args& args) { OnMatchLeft(args.at(0).As<client::Match::LeaveRoomRetCode>()); });
    GameEvent::RegEvent("OnSyncSettle", owner, [](const Args&) { OnSyncSettle(); });
    GameEvent::RegEvent("OnKick", owner, [](const Args&) { OnKick(); });
    GameEvent::RegEvent("ClientDisconnected", owner, [](const Args&) { Disconnect(); });
}

common::Task<std::optional<RoomCheckResponse>> CheckRoomAsync() {
    InitMatchUtils();
    return MatchManager::Instance().CheckRoomAsync(Host().UserId());
}

common::Task<> Match(MatchService::StartCallback callback) {
    LoggerManager::UInfo("开始请求匹配");
    InitMatchUtils();
    BattleMatchData::InitRoomData();
    MatchData.IsBot = Host().WantsBots();
    MatchData.Version = Host().Version();
    MatchManager& manager = MatchManager::Instance();
    if (manager.IsInMatch()) co_return;
    std::string problem;
    try {
        common::Task<> start = manager.StartMatchAsync(MatchData, callback);
        co_await start;
        co_return;
    } catch (const std::exception& error) {
        problem = std::string("Failed to start match: ") + error.what();
    }
    common::SimLog::Error(problem);
    if (callback) callback(false, problem);
}

static common::Task<> End(common::Task<bool> request, const char* success, Callback callback) {
    bool ok = false;
    try {
        ok = co_await request;
        if (ok) LoggerManager::UInfo(success);
    } catch (const std::exception& error) {
        common::SimLog::Error(error.what());
    }
    if (callback) callback(ok);
}
common::Task<> CancelMatch(Callback callback) {
    InitMatchUtils();
    return End(MatchManager::Instance().CancelMatchAsync(), "取消游戏匹配成功", std::move(callback));
}
common::Task<> CompleteMatch(Callback callback) {
    InitMatchUtils();
    return End(MatchManager::Instance().CompleteMatchAsync(), "完成游戏匹配成功", std::move(callback));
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
    g_hasLeft = g_hasSettle = false;
    MatchManager::Network().Connect(ip, port, Host().Token());
    return true;
}

static common::Task<> EndLeaveInTime(int number) {
    common::Task<> wait = common::Delay(LeaveTimeout);
    co_await wait;
    if (number == g_leaves && g_leaveCall && MatchManager::Network().IsConnected())
        MatchManager::Network().Disconnect(0);
}
void LeaveMatch(Callback callback) {
    g_leaveCall = std::move(callback);
    EndLeaveInTime(++g_leaves);
    MatchNetwork& network = MatchManager::Network();
    network.OpLeaveRoom(false, false);
    if (!network.IsConnected()) CallLeave(false); // nothing was sent, so nobody will answer
}
void RefuseRoom() {
    if (g_leaveCall) return; // it is under way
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
    g_selfDisconnect = true;
}

} // namespace client::MatchUtils
