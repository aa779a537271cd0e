#include "client/hud/ui_newbie_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/game_setting.h"
#include "client/framework/object_tools.h"
#include "client/framework/ui_manager.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/input/ui_move_control.h"
#include "client/net/analytics_manager.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/http_manager.h"
#include "client/tables/guide_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_dialog_controller.h"
#include "common/format.h"
#include "common/log.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/challenge_config.h"

namespace client {

COMPONENT(UINewbieControl, engine::Component, moveKey, moveTipKey, reloadKey, reloadTipKey, attackKey, attackTipKey,
          switchKey, switchTipKey, abilityKey, abilityTipKey, tacKey, tacTipKey, healthKey, healthTipKey, weaponKey,
          bloodBottleKey, bloodBottleTipKey, pickKey, pickTipKey, endKey, progressFxKey, poisonCircleKey,
          jumpMapShowKey, jumpMapClickKey, ShowDemoKey, progressUpdateKey, tip2Node, tip2TextNode, demoNode, tipText,
          progress, progressRect, progressText1, progressText3, progressText2, check, progressTextFx, title, desc, win,
          lose, img, mask, countDown, birthNode, tipsNode, moveTipNode, reloadTipNode, attackTipNode, switchTipNode,
          abilityTipNode, tacTipNode, bloodBottleTipNode, finishNode, finishText, newbieLogText, delayTime, OnDemoClick,
          OnMaskClick, EndToMain, OnSkip)
[[maybe_unused]] static const bool s_isNewbieKnown =
    Panels::Add(Panels::Newbie, &UINewbieControl::Show, &UINewbieControl::Hide);

static constexpr const char* SkipQuestion = "Newbie_Skip";

void UINewbieControl::Show() {
    if (sim::BirthConfig::IsChallenge()) BattlePanel::Show();
}
void UINewbieControl::Hide() {
    if (const UINewbieControl* panel = Find(); panel && panel->Owner().IsActive()) Remove();
}
void UINewbieControl::Init() { BattleNewbieData::Switches.fill(false); }

static void LogTutorial(const char* event) {
    AnalyticsManager::LogAttributionEvent(event, {{"tutorial_id", std::to_string(sim::ChallengeConfig::LevelId)}});
}

// --- Life cycle

void UINewbieControl::OnAwake() {
    UINewbieTextControl::Instance = tipText;
    m_steps.Set(*progress, *progressRect);
    tipsNode->SetParent(ObjectTools::FindTransform(UIManager::Instance().MainUINode(), TipLayer), engine::Keep::Local);
}
void UINewbieControl::OnEnable() {
    Listen();
    tipText->targetOverrideSorting = false;
    GameEvent::RegEvent("HideUILoadGame", this, [this](const GameEvent::Args&) {
        tipText->targetOverrideSorting = true;
        if (sim::BirthConfig::IsChallenge()) SetLevelInfo(sim::ChallengeConfig::LevelId);
        ShowNextText();
    });
    for (const auto& node : {finishNode, progress, progressRect, mask}) SetShown(node, false);
    LogTutorial("tutorial_start");
    Init();
    if (auto* runner = lockstep::SessionRunner::Default(); runner && sim::BirthConfig::IsChallenge())
        runner->SetUpdateTimeMode(lockstep::UpdateTimeMode::EngineTime);
}
void UINewbieControl::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    GameEvent::UnRegAllEvent(this);
    m_countDown.Stop();
    UIDialogController::CloseIfShown(SkipQuestion);
    Owner().Destroy();
}
void UINewbieControl::OnDestroy() {
    if (tipText) tipText->Owner().Destroy();
    if (tipsNode) tipsNode->Destroy();
}

void UINewbieControl::Listen() {
    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventOnNewbie>(this, [this](sim::EventOnNewbie& e) { OnNewbieEvent(e.KeyIndex, e.IsOpen); });
    Subscribe<sim::EventOnNewbieTxt>(this, [this](sim::EventOnNewbieTxt& e) { OnNewbieTxtEvent(e.TxtId); });
    Subscribe<sim::EventOnNewbieTxt2>(this, [this](sim::EventOnNewbieTxt2& e) { OnNewbieTxt2Event(e.TxtId); });
    Subscribe<sim::EventOnNewbieLog>(this, [this](sim::EventOnNewbieLog& e) { OnNewbieLogEvent(e.Val); });
    Subscribe<sim::EventChallengeProgress>(this,
                                           [this](sim::EventChallengeProgress& e) { ShowProgress(e.cur, e.total); });
    Subscribe<sim::EventUpdateChallengeProgressText>(this, [this](sim::EventUpdateChallengeProgressText& e) {
        UpdateProgressText(e.TextID, e.MainID, e.param1, e.param2);
    });
    Subscribe<sim::EventOnChallengeFinish>(this,
                                           [this](sim::EventOnChallengeFinish& e) { OnFinishChallenge(e.Result); });
    Subscribe<sim::EventChallengeCountDown>(
        this, [this](sim::EventChallengeCountDown& e) { OnNewBieCountDownEvent(e.Time, e.Animation); });
    Subscribe<sim::EventHighLightWorldPos>(
        this, [this](sim::EventHighLightWorldPos& e) { OnHighLightWorldPos(e.Pos, e.textKey); });
}

void UINewbieControl::OnFrame() {
    ShowTips();
    // The stick is above the introduction, so a push on it closes that. A press doesn't: the thumb may have rested
    // there since the battle was loading.
    if (mask->IsActive() && UIMoveControl::IsPushed()) OnMaskClick();
    m_countDown.Update();
    m_steps.Update(RoomData::IsSelfDead());
    if (m_delayTime <= 0) return;
    m_delayTime -= engine::Time::Delta();
    if (m_delayTime > 0) return;
    m_delayTime = 0;
    EndToMain();
}

// --- Events of the challenge's graphs

void UINewbieControl::OnNewbieEvent(int32_t keyIndex, bool isOpen) {
    if (keyIndex < 1) return;
    const std::string& key = sim::SdGraphConfig::GetNewbieKey(keyIndex);
    if (Switch(key, isOpen) || key == poisonCircleKey) return;
    if (key == endKey) return ShowFinish();
    if (key == progressFxKey) return PlayTextFx();
    if (key == jumpMapShowKey) {
        SetShown(birthNode, isOpen);
        isOpen ? Panels::Signal.Hide() : Panels::Signal.Show();
    } else if (key == ShowDemoKey) {
        ShowFilm(isOpen);
    } else if (key == progressUpdateKey) {
        SetShown(check, isOpen);
    } else if (key == "Guides") {
        ShowGuides(isOpen);
    } else {
        common::SimLog::Error("UINewbieControl.OnNewbieEvent: key not found: " + key);
    }
}
void UINewbieControl::OnNewBieCountDownEvent(int32_t time, bool animation) {
    m_countDown.Start(*countDown, time, animation);
}
void UINewbieControl::OnNewbieLogEvent(int32_t val) {
    if (!newbieLogText.empty()) LogNewbieLog(common::Format("LogNewbieLog_{0}", val));
}
void UINewbieControl::LogNewbieLog(const std::string& name) { BattleLogData::SendNewbieLog(name, ""); }

// --- The end

void UINewbieControl::OnFinishChallenge(bool result) {
    // After the first lesson the lobby starts a battle against people, but not for players who have put the phone away.
    if (!result && BattleMatchData::MapName == "YardGame" && GuideAssetConfig::IsBefore("Play", false))
        BattleData::BackLobbyData = std::make_shared<LobbyOptions>();
    const sim::Frame* frame = VorlanTools::GetFrameVerified(); // RoomData is updated later
    const auto* fsm = frame ? frame->TryGet<sim::CombatFsm>(CameraFollow::Self()) : nullptr;
    const bool isDown = fsm && fsm->State == sim::CombatState::Death;
    finishText->SetTextKey(result ? "Newbie_Won" : isDown ? "Newbie_Down" : "Newbie_TimeUp");
    if (result && sim::BirthConfig::IsChallenge()) { // the lobby collects the prize once the server can be reached
        const bool isSignedIn = !HttpManager::Instance().Token().empty(); // else the next player gets the prize
        const std::string key = GameSetting::ServerKey(common::Format("Won_{0}", isSignedIn ? GameData::UserId() : 0));
        engine::Settings::SetText(
            key, common::Format("{0} {1}", engine::Settings::GetText(key), *sim::ChallengeConfig::LevelId));
    }
    ShowFinish();
}
void UINewbieControl::ShowFinish() {
    SetShown(mask, false);
    SetShown(tip2Node, false);
    m_delayTime = delayTime;
    SetShown(finishNode, true);
}
void UINewbieControl::EndToMain() {
    LogTutorial("tutorial_complete");
    ToLobby();
}
void UINewbieControl::OnSkip() {
    UIDialogController::Instance().ShowDialog(
        SkipQuestion,
        [self = Ref<UINewbieControl>(this)] {
            if (self) self->ToLobby();
        },
        UIDialogController::Confirm);
}
void UINewbieControl::ToLobby() {
    VorlanConstants::LeaveRoom();
    DuvSceneManager::Instance().LoadScene("Lobby", BattleData::BackLobbyData);
}

} // namespace client
