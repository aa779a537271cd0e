#include "client/net/match_manager.h"

#include <cmath>

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "common/log.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "lockstep/session/runner.h"

namespace client {

using namespace wire;

COMPONENT(MatchManager, engine::Component)

static engine::Ref<MatchManager> s_matchManager;

MatchManager& MatchManager::Instance() {
    if (s_matchManager) return *s_matchManager;
    const engine::Object* original = engine::TryLoad<engine::Object>(Path);
    engine::Object& object = original ? engine::Instantiate(*original) : engine::NewObject("");
    object.Name = "[ClientMatchManager]";
    engine::KeepOverLoads(object);
    if (!s_matchManager) object.Add<MatchManager>();
    return *s_matchManager;
}
MatchNetwork& MatchManager::Network() { return *Instance().m_network; }

void MatchManager::OnAwake() {
    s_matchManager = this;
    m_matchService = std::make_shared<MatchService>();
    m_network = std::make_unique<MatchNetwork>();
    using Args = GameEvent::Args;
    auto on = [this](const char* name, GameEvent::Handler handler) {
        GameEvent::RegEvent(name, this, std::move(handler));
    };
    on("Match_Found", [](const Args& args) {
        BattleMatchData::Ip = args.at(0).Is<std::string>() ? args[0].As<std::string>() : "";
        BattleMatchData::Port = args.at(1).As<int32_t>();
        LoggerManager::UInfo("OnMatchFound ! IP:", BattleMatchData::Ip, " Port:", BattleMatchData::Port);
        GameEvent::DispatchEvent("OnMatchFound");
    });
    on("Match_Failed", [](const Args& args) {
        common::SimLog::Error("Matchmaking failed: {0}", args.at(0));
        GameEvent::DispatchEvent("OnMatchTimeout");
    });
    on("Match_Timeout", [](const Args& args) {
        common::SimLog::Error("Matchmaking timed out");
        GameEvent::DispatchEvent("OnMatchTimeout", args);
    });
    on("Match_Connected", [](const Args&) { LoggerManager::UInfo("Connected to match"); });
    on("Match_Disconnected", [](const Args& args) { GameEvent::DispatchEvent("OnMatchDisconnected", {args.at(0)}); });
    on("Match_KickOut", [](const Args& args) {
        common::SimLog::Info("Kicked from match: {0}", args.at(0).As<Match::KickOutReason>());
        GameEvent::DispatchEvent("OnKick", {args[0]});
    });
    on("Match_RoomJoined", [this](const Args& args) {
        auto code = args.at(0).As<Match::JoinRoomRetCode>();
        LoggerManager::UInfo("Joined room:", code);
        if (code == Match::JoinRoomRetCode::Success) return;
        if (MatchFlow::Step() == MatchStep::Reconnecting) return m_network->Cut(); // the next room check reports why
        GameEvent::DispatchEvent("ClientDisconnected");
        GameEvent::DispatchEvent("OnMatchTimeout");
    });
    on("Match_Settlement", [](const Args& args) {
        LoggerManager::UInfo("On Settlement event");
        BattleResultData::SyncSettlement(*args.at(0).As<std::shared_ptr<SettlePlayerPacket>>());
        GameEvent::DispatchEvent("OnSyncSettle", {args[0]});
    });
    on("Match_RoomLeft", [](const Args& args) {
        LoggerManager::UInfo("Match left:", args.at(0).As<Match::LeaveRoomRetCode>());
        GameEvent::DispatchEvent("OnMatchLeft", {args[0]});
    });
    on("Match_SyncRoom", [](const Args& args) {
        auto room = args.at(0).As<std::shared_ptr<MatchRoomPacket>>();
        LoggerManager::UInfo("Sync room:", room->RoomId, room->Time);
        if (MatchFlow::IsInRoom() &&
            BattleMatchData::RoomId != room->RoomId) // the old battle has ended in the meantime
            return MatchUtils::GiveUp("Match_Over");
        if (BattleMatchData::UpdateRoom(*room)) Host().EnterRoom();
        if (BattleMatchData::ModeData.queueName != room->QueueName) MatchUtils::RefuseRoom();
    });
    on("Match_StartGame", [](const Args& args) {
        auto room = args.at(0).As<std::shared_ptr<MatchRoomPacket>>();
        LoggerManager::UInfo("Start room:", room->Time, room->State);
        BattleMatchData::UpdateRoom(*room);
    });
    on("Match_UpdateTicket", [this](const Args& args) {
        std::string id = args.at(0).As<std::string>();
        if (!id.empty()) m_matchService->PollTicketStatus(id, 1);
    });
}

void MatchManager::OnFrame() {
    // Received messages are handled before the battle advances.
    m_network->Service();
    ServerUtils::Update();
    lockstep::SessionRunner* runner = lockstep::SessionRunner::Default();
    if (!runner || runner->IsLocal()) return;
    if (runner->Game()->Session()->IsRefused() && MatchUtils::InGaming) { // the server runs another version
        MatchUtils::LeavesSilentRoom = true;
        return MatchUtils::GiveUp("Match_Version");
    }
    runner->Update(double(engine::Time::Delta()));
}

void MatchManager::OnDestroy() {
    m_matchService->Dispose();
    m_network->Dispose();
    lockstep::SessionRunner::ShutdownAll(true); // sessions send through the match connection
    MatchUtils::ForgetConnection();             // a disposed network raises no disconnect event
    GameEvent::UnRegAllEvent(this);
    ServerUtils::Dispose();
}

bool MatchManager::IsInMatch() const { return BattleData::InGaming || m_network->IsConnected(); }
bool MatchManager::IsSnapshotValid() const { return m_frameSnapshotTimeout > std::nearbyint(engine::Time::Now()); }
std::vector<std::byte> MatchManager::FrameSnapshot() const {
    return IsSnapshotValid() ? m_frameSnapshot : std::vector<std::byte>();
}
int32_t MatchManager::FrameSnapshotNumber() const { return IsSnapshotValid() ? m_frameSnapshotNumber : 0; }

common::Task<> MatchManager::StartMatchAsync(MatchData data, MatchService::StartCallback callback) {
    if (!IsMatching()) return m_matchService->StartMatchAsync(std::move(data), std::move(callback));
    constexpr const char* refusal = "Already matchmaking, please wait or cancel.";
    LoggerManager::UWarn(refusal);
    if (callback) callback(false, refusal);
    common::TaskSource<> done;
    done.SetResult();
    return done.GetTask();
}
common::Task<std::optional<RoomCheckResponse>> MatchManager::CheckRoomAsync(int64_t) {
    return MatchService::CheckRoomAsync(); // the service knows the player from the token
}
common::Task<bool> MatchManager::CancelMatchAsync() { return m_matchService->CancelMatchAsync(); }
common::Task<bool> MatchManager::CompleteMatchAsync() { return m_matchService->CompleteMatchAsync(); }

} // namespace client
