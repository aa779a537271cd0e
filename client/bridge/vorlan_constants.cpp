#include "client/bridge/vorlan_constants.h"

#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/logger_manager.h"
#include "client/net/analytics_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_manager.h"
#include "client/net/match_network.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/scene/random.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/model/runtime_player.h"
#include "sim/setup/battle_session.h"

namespace client::VorlanConstants {

using namespace lockstep;

static auto& s_enterRoomCall = common::PerBattle<std::function<void()>>(); // the pending start

// A battle's sessions end with it.
struct Sessions {
    ~Sessions() { SessionRunner::ShutdownAll(true); }
};
[[maybe_unused]] static auto& s_sessions = common::PerBattle<Sessions>();

void EnterRoom(std::function<void()> joinBack) {
    s_enterRoomCall = [joinBack = std::move(joinBack)] {
        StartVorlanGame(0, {});
        if (joinBack) joinBack();
    };
    MatchFlow::EnterRoom();
    Host().LoadMap();
    Host().ShowLoading();
    BattleData::BackLobbyData = std::make_shared<LobbyOptions>(LobbyOptions{"Result", 0, 0});
}

void SetEnterLocalRoomCall(int playerCount) {
    s_enterRoomCall = [playerCount] { StartLocalVorlanGame(playerCount); };
}

void CombatAwake() {
    const auto start = std::exchange(s_enterRoomCall, {});
    if (start && !MatchUtils::NetWorkIsError) start();
}

// Parameters of online and offline starts.
static SessionStartParameters ParametersOf(int seed) {
    sim::RuntimeConfig config;
    config.Seed = seed;
    config.Map = AssetRef<SimMap>(BattleMatchData::MapGuid);
    SessionStartParameters parameters;
    parameters.RuntimeConfig = sim::RuntimeConfig::ToByteArray(config);
    parameters.RunnerId = std::to_string(GameData::UserId());
    parameters.PlayerCount = sim::Frame::MaxPlayers;
    parameters.MapName = BattleMatchData::MapName;
    sim::UseBattleRules(parameters);
    return parameters;
}

void StartVorlanGame(int initialFrame, std::vector<std::byte> frameData) {
    if (MatchUtils::NetWorkIsError) return;
    SessionStartParameters parameters = ParametersOf(BattleMatchData::Room.Seed);
    parameters.GameMode = SessionGameMode::Multiplayer;
    parameters.InitialFrame = initialFrame;
    parameters.FrameData = std::move(frameData);
    parameters.NetworkClient = &MatchManager::Network();
    parameters.ReplaySettings = {};
    LoggerManager::UInfo("Starting VorlanRunner with Map Name->", BattleMatchData::MapName, ", Map guid->",
                         BattleMatchData::MapGuid.Value);
    auto communicator = std::make_unique<MatchCommunicator>(MatchManager::Network());
    SessionRunner::Start(parameters.RunnerId, std::move(parameters), std::move(communicator));
}

void StartLocalVorlanGame(int playerCount) {
    LoggerManager::InitVorlanLog();
    common::SimLog::Info("### Starting Vorlan in local debug mode ###");
    SessionStartParameters parameters = ParametersOf(engine::Random::Range(0, 99999));
    std::unique_ptr<SessionCommunicator> wire = LocalConnection ? LocalConnection() : nullptr;
    parameters.GameMode = wire ? SessionGameMode::Multiplayer : SessionGameMode::Local;
    parameters.LocalPlayerCount = playerCount;
    parameters.ReplaySettings = ReplaySnapshotSettings::Default();
    LoggerManager::UInfo("Starting Local VorlanRunner with Map Name->", BattleMatchData::MapName, ", Map guid->",
                         BattleMatchData::MapGuid.Value);
    SessionRunner::Start(parameters.RunnerId, std::move(parameters), std::move(wire));
}

void SyncInput(SimGame& game, std::string_view key) {
    if (game.Session()->IsPaused() || BattleMatchData::IsLocal() || BattleData::IsLocal) return;
    sim::RuntimePlayer data;
    data.UserId = GameData::UserId();
    data.MainUserId = BattleMatchData::MainUserId;
    data.TeamNum = BattleMatchData::TeamSize;
    data.MaxCount = BattleMatchData::PlayerCount;
    LoggerManager::UInfo(key, data.UserId, data.TeamNum, data.MaxCount, data.MainUserId);
    if (!game.LocalPlayers().empty())
        game.SendPlayerData(game.LocalPlayers()[0], sim::RuntimePlayer::ToByteArray(data));
}

void CheckPlayersInRoom() {
    SimGame* game = VorlanTools::GetVorlanGame();
    if (!game || game->Session()->IsPaused()) return;
    auto* frame = static_cast<sim::Frame*>(game->VerifiedFrame());
    if (!frame) return;
    if (frame->GameStatus() == sim::GameStatus::UnInit) return SyncInput(*game, "CheckPlayersInRoom_UnInit");
    if (BattleMatchData::IsMain(0)) {
        if (!frame->HasMainLink()) return SyncInput(*game, "CheckPlayersInRoom_Main");
    } else if (!RoomData::SelfIsInit()) {
        SyncInput(*game, "CheckPlayersInRoom_Other");
    }
    if (frame->GameStatus() != sim::GameStatus::Matching) return;
    LocalCommand::SendSyncPlayersCommand();
    if (BattleMatchData::RoomState == wire::MatchRoomState::Playing || BattleData::LocalType == 2)
        LocalCommand::SendMatchEndCommand();
}

int Ping() {
    SimGame* game = VorlanTools::GetVorlanGame();
    return game && game->Session() ? game->Session()->Statistics().Ping : 0;
}

void LeaveRoom() {
    if (const GameModeData& mode = BattleMatchData::ModeData; !mode.IsNull())
        AnalyticsManager::LogEvent(
            common::Format("Battle_{0}_{1}_Leave", mode.id, DuvSceneManager::Instance().CurrentSceneName()));
    ResetClient();
}

void ResetClient() {
    LocalInput::Hide();
    SessionRunner::ShutdownAll(true);
}

} // namespace client::VorlanConstants
