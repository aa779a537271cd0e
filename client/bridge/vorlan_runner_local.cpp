#include "client/bridge/vorlan_runner_local.h"

#include "client/bridge/local_command.h"
#include "client/bridge/stored_players.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/net/battle_match_data.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/actors/player_data.h"
#include "sim/model/ai_data.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_player.h"

namespace client {

using namespace lockstep;

COMPONENT(VorlanRunnerLocal, SimViewCallbacks, robotNum, teamNum, players, robotPools)

static bool RestartsAtItsEnd(const std::string& scene) {
    return scene == "AITrainingGame" || scene == "AIGetPropGame" || scene == "AIRewardGame";
}

void VorlanRunnerLocal::OnAwake() {
    if (SessionRunner::Default() || !BattleMatchData::IsLocal()) return Destroy();
    const std::string scene = engine::Scene::ActiveName();
    if (RestartsAtItsEnd(scene)) {
        common::SimLog::Info("Subscribe RestartGame");
        SimEventDispatcher::Subscribe<sim::EventGameEnd>(this, [this](sim::EventGameEnd&) {
            common::SimLog::Info("RestartGame");
            OnRestartGame.Raise();
            RestartGame();
        });
    }
    if (DuvSceneManager::IsStartUpScene()) { // opened directly, without the lobby
        BattleMatchData::InitMapData(scene, teamNum, 21);
        if (scene == "TrainGame") {
            BattleTrainData::IsTrain = true;
            BattleData::LocalType = 2;
        }
        VorlanConstants::SetEnterLocalRoomCall(int(players.size()));
    }
    std::vector<LocalPlayData> own;
    std::vector<LocalRobotData> robots;
    for (const StoredPlayer& each : players) own.push_back(ToPlayer(each));
    for (const StoredRobot& each : robotPools) robots.push_back(ToRobot(each));
    BattleMatchData::SetLocalPlayers(own, robotNum, robots);
}

void VorlanRunnerLocal::OnGameStart(SimGame& game) {
    if (!SessionRunner::Default()) return;
    if (!BattleMatchData::IsLocal()) return Destroy();
    std::vector<sim::PlayerData> records;
    BattleMatchData::GetPlayers(records);
    for (size_t i = 0; i < records.size(); ++i) {
        sim::RuntimePlayer data;
        data.UserId = records[i].UserId;
        data.MainUserId = GameData::UserId();
        data.TeamNum = BattleMatchData::TeamSize;
        data.MaxCount = BattleMatchData::PlayerCount;
        game.SendPlayerData(PlayerSlot(int(i)), sim::RuntimePlayer::ToByteArray(data));
    }
    const auto& minds = BattleMatchData::AIDataDict();
    const bool hasAny = std::any_of(minds.begin(), minds.end(), [](const auto& each) {
        const std::vector<AssetId>& roots = each.second.RootGUIDs();
        return std::any_of(roots.begin(), roots.end(), [](AssetId id) { return id.IsValid(); });
    });
    if (hasAny) {
        auto table = std::make_shared<sim::AIDataTable>();
        table->insert(minds.begin(), minds.end());
        static_cast<sim::Frame*>(game.VerifiedFrame())->SetAIDataDict(std::move(table));
    }
    m_isStart = true;
}

void VorlanRunnerLocal::OnFrame() {
    if (m_isStart && BattleMatchData::IsLocal()) SyncPlayers();
    if (NeedRestart) RestartGame();
}

void VorlanRunnerLocal::SyncPlayers() {
    sim::Frame* frame = m_isStart ? VorlanTools::GetFrameVerified() : nullptr;
    if (!frame || frame->Global()->TimeStamp >= 1 || engine::Time::UnscaledNow() < m_asksAgain) return;
    // The list is long: it is sent at most once a second.
    if (LocalCommand::SendSyncPlayersCommand()) m_asksAgain = engine::Time::UnscaledNow() + 1;
}

void VorlanRunnerLocal::RestartGame() {
    SessionRunner::ShutdownAll(false);
    VorlanConstants::StartLocalVorlanGame(int(players.size()));
    NeedRestart = false;
}

void VorlanRunnerLocal::OnDestroy() {
    GameEvent::UnRegAllEvent(this);
    SimEventDispatcher::UnsubscribeAll(this);
}

} // namespace client
