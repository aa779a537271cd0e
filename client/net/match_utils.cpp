#include "client/net/match_utils.h"

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/battle_match_data.h"
#include "client/net/net_host.h"
#include "client/tables/base_config.h"
#include "common/lifetimes.h"
#include "common/log.h"

namespace client::MatchUtils {

namespace {

auto& g_queue = common::PerPlayer<client::MatchQueueData>();
auto& g_mode = common::PerPlayer<GameModeData>();
bool g_isInit = false;

void Choose(GameModeData mode) {
    g_mode = std::move(mode);
    ModeId = g_mode.id;
    QueueName = g_mode.queueName;
    g_queue = MatchQueueConfig::GetMatchQueueData(QueueName);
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
void SetPlayers(std::vector<wire::MatchPlayer> players) { MatchData.Players = std::move(players); }

void UpdateStartMatchTime(int64_t time) {
    MatchFlow::SetSearchedSince(time == -1 ? 0 : time == 0 ? TimeUtils::NowLongTimeStamp() : time);
}
void UpdateSuccessMatchTime(bool isReset) { MatchFlow::SetFoundAt(isReset ? 0 : TimeUtils::NowLongTimeStamp()); }
void ResetMatchTime() {
    MatchFlow::SetFoundAt(0);
    MatchFlow::SetSearchedSince(0);
}

void InitMatchUtils() {
    MatchManager::Instance(); // its frames also measure the latency of the server nodes
    if (g_isInit) return;
    g_isInit = true;
    BattleMatchData::InitRoomData();
    ListenToConnection();
}

common::Task<RoomCheck> AskForRoom(int32_t timeout) {
    InitMatchUtils();
    return MatchService::AskForRoom(timeout);
}
common::Task<std::optional<wire::RoomCheckResponse>> CheckRoomAsync() {
    InitMatchUtils();
    return MatchManager::Instance().CheckRoomAsync(GameData::UserId());
}

common::Task<> Match(MatchService::StartCallback callback) {
    LoggerManager::UInfo("开始请求匹配");
    InitMatchUtils();
    BattleMatchData::InitRoomData();
    MatchData.IsBot = Host().WantsBots();
    MatchData.Version = BaseConfig::Version();
    MatchManager& manager = MatchManager::Instance();
    if (manager.IsInMatch() || GameData::IsSignedInElsewhere) co_return;
    std::string problem;
    try {
        co_await manager.StartMatchAsync(MatchData, callback);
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

} // namespace client::MatchUtils
