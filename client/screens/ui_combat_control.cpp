#include "client/screens/ui_combat_control.h"

#include "client/bridge/aim_assist.h"
#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_source_info.h"
#include "client/effects/main_camera_control.h"
#include "client/framework/debug_gui.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/input/battle_indicator.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/match_utils.h"
#include "client/net/voice_chat.h"
#include "client/screens/constants.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_watch_control.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "client/views/casting_control.h"
#include "client/views/grassland.h"
#include "client/views/mode_marks.h"
#include "client/views/prop_views.h"
#include "client/widgets/ui_click_spawner.h"
#include "common/format.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using common::Format, lockstep::SessionRunner, lockstep::SimEventDispatcher::Subscribe;
namespace SimLog = common::SimLog;

COMPONENT(UICombatControl, SimViewCallbacks, delayHideLoadTick, otherGmList, otherGmScale, gmRect)

void UICombatControl::OnAwake() {
    if (Instance) return Owner().Destroy();
    engine::KeepOverLoads(Owner());
    Instance = this;
    BattleState::IsLoaded = true;
    if (MainCameraControl::Instance) MainCameraControl::Instance->ToGame();
    m_isLoadEnd = false;
    BattleResultData::SyncSettlement({});
    BattleResultData::HasSettlement = false;
    LocalInput::Show();
    if (engine::Object* aim = BattleIndicator::Root()) aim->SetActive(true);
    LoadController::LoadGame(true);
    m_initTime = TimeUtils::PassedTime();
}

void UICombatControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_isInit = m_challengeChecked = m_isSendLogData = false;
    StartTick = 0;
    m_lastTeamName.clear();
    UIClickSpawner::SetOpenClick(false);
    UIGameModel::CheckAllNodes();
    UIMapNode::CheckAllNodes();
}

void UICombatControl::OnStart() {
    if (Instance != this) return;
    VorlanConstants::CombatAwake();
    Subscribe<sim::EventGameStart>(this, [this](auto&) { OnBegin(); });
    Subscribe<sim::EventAvatarKill>(this, [this](auto& event) { OnAvatarKill(event.Victim); });
    Subscribe<sim::EventGameEnd>(this, [this](auto&) { OnGameEnd(); });
    Subscribe<sim::EventOnUpdateResult>(this, [this](auto& event) { OnUpdateResult(event.IsEnd); });
    Subscribe<sim::EventMatchEnd>(this, [this](auto&) { OnMatchEnd(); });
    ShowStartSet();
}

void UICombatControl::Remove() {
    if (!Instance) return;
    Instance->Owner().SetActive(false); // the battle is gone, so there must be no further frame
    Instance->Owner().Destroy();
}

void UICombatControl::OnDestroy() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    GameEvent::UnRegAllEvent(this);
    if (Instance != this) return;
    for (auto hide : {&PropBoxControl::Hide, &PropNodeControl::Hide, &SmokeGrassControl::Hide, &CastingControl::Hide})
        hide();
    HidePanels(); // panels outlive the scene, and not every battle ends with its end panel
    BattleIndicator::Hide();
    Instance = nullptr;
}

// --- The session

void UICombatControl::OnGameStart(SimGame& game) {
    SimLog::Info("OnGameStart: {0}__{1}", game.VerifiedFrame()->Number(), game.Session()->IsPaused());
    if (!game.Session()->IsPaused()) VorlanConstants::SyncInput(game, "OnGameStart");
}
void UICombatControl::OnGameResync(SimGame& game) {
    StartTick = game.VerifiedFrame()->Number();
    SimLog::Info("OnGameResync: {0}", StartTick);
    VorlanConstants::SyncInput(game, "OnGameResync");
    auto* frame = static_cast<sim::Frame*>(game.VerifiedFrame());
    UIWatchControl::UpdateHead(frame); // the event of the match's end may have been missed
    CheckEnd(*frame);
    if (CameraFollow::IsFollowSelf() || sim::BirthConfig::GameModel1 == sim::GameModel::Reward) return;
    const auto* watched = frame->TryGet<sim::CombatFsm>(CameraFollow::Followed());
    if (watched && watched->State == sim::CombatState::Death && !sim::FrameExtensions::InEnd(*frame))
        CameraFollow::FindNextFollow({}); // the event of the watched player's death was missed
}

void UICombatControl::OnUpdateResult(bool isEnd) {
    BattleResultData::UpdateResult(isEnd ? 1 : 2);
    if (!VorlanConstants::InGame) return;
    const wire::BattleResult& result = BattleResultData::GameResult;
    if (LoggerManager::IsOpenUInfo)
        LoggerManager::UInfo(Format("同步结算消息 {0}  {1}  {2}  {3}", result.Tick, result.IsEnd ? "True" : "False",
                                    BattleResultData::Rank, BattleResultData::TeamRank));
    SimLog::Info("同步结算消息 222{0}", ToText(result));
    try {
        MatchUtils::SendResult(result);
    } catch (const std::exception& error) { // the next result is sent again; the log data below go over HTTP
        SimLog::Warn("{0}", error.what());
    }
    // Bounty and fruit fights rank all players from the start, so only the rank at the end is logged.
    const sim::GameModel model = sim::BirthConfig::GameModel1;
    if (!isEnd && (model == sim::GameModel::Reward || model == sim::GameModel::Versus)) return;
    if (BattleResultData::TeamRank == 0 || std::exchange(m_isSendLogData, true)) return;
    Constants::PostLogData(BattleResultData::LogData);
}

void UICombatControl::OnLateFrame() {
    CheckRoom();
    CheckLoadFinish();
    CheckVoice();
    CheckLoadingScreen();
    ShowTests();
}

void UICombatControl::CheckRoom() {
    m_checkRoomTime += engine::Time::Delta();
    if (m_checkRoomTime < 1) return;
    m_checkRoomTime = 0;
    if (VorlanTools::GetFrameVerified()) VorlanConstants::CheckPlayersInRoom();
}

void UICombatControl::CheckLoadFinish() {
    const SessionRunner* runner = SessionRunner::Default();
    if (MatchUtils::NetWorkIsError || !NeedLoadFinish || !runner) return;
    const int64_t waited = TimeUtils::PassedTime() - m_initTime;
    if (runner->IsStalling() && waited < BattleAssetConfig::FrameTracingTimeout()) return;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    m_isLoadEnd = BattleState::IsLoadEnd = true;
    NeedLoadFinish = false;
    if (CameraFollow::Instance) CameraFollow::Instance->UpdateMainEntity(*frame, CameraFollow::Self());
    if (!m_bgmAudioSourceInfo) m_bgmAudioSourceInfo = Owner().GetBelow<AudioSourceInfo>(engine::Which::All);
    if (m_bgmAudioSourceInfo) m_bgmAudioSourceInfo->Owner().SetActive(true);
    BattleLogData::SendJoinMatchLog();
    BattleResultData::UpdateResult(0);
}

void UICombatControl::CheckVoice() {
    constexpr float Interval = 5;
    const int32_t flag = CameraFollow::SelfFlag();
    if (!VoiceChatUtil::OpenGameVoice() || flag == -1) return;
    if (m_checkVoiceTime > 0) {
        m_checkVoiceTime -= engine::Time::Delta();
        return;
    }
    m_checkVoiceTime = Interval;
    if (m_lastTeamName.empty()) m_lastTeamName = Format("Game_{0}_{1}", BattleMatchData::RoomId, flag);
    VoiceChatUtil::SwitchTeam(m_lastTeamName, {});
}

void UICombatControl::CheckLoadingScreen() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    const int32_t began = frame->Global()->GameBanInteractTick;
    if (began < 1 || frame->Number() - began <= delayHideLoadTick) return;
    // A player who rejoins a battle mustn't see the session catch up.
    const SessionRunner* runner = SessionRunner::Default();
    const SimGame* game = VorlanTools::GetVorlanGame();
    const bool hurries = game && game->Session() && game->Session()->CatchingUp;
    if (!hurries && (m_isLoadEnd || !runner || !runner->IsStalling())) LoadController::LoadGame(false);
}

// --- For testers

void UICombatControl::ShowTests() {
    const AssetApiData& server = GameAssetConfig::apiData();
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !server.openTest) return;
    const float width = DebugGui::Width(), height = DebugGui::Height();
    const sim::GameStatus status = frame->GameStatus();
    using sim::BirthConfig;
    std::string text = ToText(status);
    const sim::_globals_& globals = *frame->Global();
    if (status == sim::GameStatus::Waiting)
        text += Format("({0})", globals.MatchEndTick + BirthConfig::WaitTime1 - frame->Number());
    if (status == sim::GameStatus::BanInteracting)
        text += Format("({0})", globals.GameBanInteractTick + BirthConfig::BanInteractTime1 - frame->Number());
    DebugGui::Label(width - 250, height / 2 - 150, 200, 100, text);
    if (m_isLoadEnd && status == sim::GameStatus::Matching) {
        const bool isDirect = BattleMatchData::IsLocal() && !BattleData::IsLocal && !BattleTrainData::IsTrain;
        if ((isDirect || (!BattleMatchData::IsLocal() && server.showMatchEndBtn)) &&
            DebugGui::Button(width - 210, 250, 200, 100, "匹配结束"))
            isDirect ? LocalCommand::SendMatchEndCommand() : MatchUtils::TestStart();
    }
    if (!LoggerManager::OpenTest) return;
    const glm::vec2 size = gmRect * glm::vec2(width / 1280, height / 720) * otherGmScale;
    const float last = height - size.y;
    if (DebugGui::Button(50, last, size.x, size.y, Sight::AutoScout() ? "关闭自动侦查" : "开启自动侦查"))
        Sight::SetAutoScout(!Sight::AutoScout());
    if (DebugGui::Button(50 + size.x, last, size.x, size.y, AimAssist::AutoAim() ? "关闭自动瞄准" : "开启自动瞄准"))
        AimAssist::SetAutoAim(!AimAssist::AutoAim());
    if (DebugGui::Button(50 + 2 * size.x, last, size.x, size.y, "复活")) LocalCommand::SendCommandRebirth();
    int column = 3, row = 0;
    for (const GMTestData& test : otherGmList) {
        if (50 + size.x * float(column) > width - size.x) {
            column = 0;
            ++row;
        }
        if (DebugGui::Button(50 + size.x * float(column++), last - size.y * float(row), size.x, size.y, test.gmText))
            LocalCommand::SendGameEventCommand(test.gmCommandText.empty() ? test.gmText : test.gmCommandText);
    }
}

} // namespace client
