#include "client/hud/ui_newbie_control.h"

#include <cmath>

#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/res_manager.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_blood_bottle_control.h"
#include "client/net/analytics_manager.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/http_manager.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/challenge_level_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "client/widgets/widget_tools.h"
#include "common/format.h"
#include "common/log.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/render/particles.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/events.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/challenge_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

COMPONENT(UINewbieControl, engine::Component, moveKey, moveTipKey, reloadKey, reloadTipKey, attackKey, attackTipKey,
          switchKey, switchTipKey, abilityKey, abilityTipKey, tacKey, tacTipKey, healthKey, healthTipKey, weaponKey,
          bloodBottleKey, bloodBottleTipKey, pickKey, pickTipKey, endKey, progressFxKey, poisonCircleKey,
          jumpMapShowKey, jumpMapClickKey, ShowDemoKey, progressUpdateKey, tip2Node, tip2TextNode, demoNode, tipText,
          progress, progressRect, progressText1, progressText3, progressText2, check, progressTextFx, title, desc, win,
          lose, img, mask, countDown, birthNode, moveTipNode, reloadTipNode, attackTipNode, switchTipNode,
          abilityTipNode, tacTipNode, bloodBottleTipNode, finishNode, newbieLogText, delayTime, healTextId, OnDemoClick,
          OnMaskClick, EndToMain)
[[maybe_unused]] static const bool s_isKnown =
    Panels::Add(Panels::Newbie, &UINewbieControl::Show, &UINewbieControl::Hide);

static bool IsChallenge() { return sim::BirthConfig::GameModel1 == sim::GameModel::Challenge; }

void UINewbieControl::Show() {
    if (IsChallenge()) BattlePanel::Show();
}
void UINewbieControl::Hide() {
    if (const UINewbieControl* panel = Find(); panel && panel->Owner().IsActive()) Remove();
}
void UINewbieControl::Init() { BattleNewbieData::Switches.fill(false); }

static void LogTutorial(const char* event) {
    AnalyticsManager::LogAttributionEvent(event, {{"tutorial_id", std::to_string(sim::ChallengeConfig::LevelId)}});
}

// --- Its life

void UINewbieControl::OnAwake() { UINewbieTextControl::Instance = tipText; }
void UINewbieControl::OnEnable() {
    Listen();
    tipText->targetOverrideSorting = false;
    GameEvent::RegEvent("HideUILoadGame", this, [this](const GameEvent::Args&) {
        tipText->targetOverrideSorting = true;
        if (IsChallenge()) SetLevelInfo(sim::ChallengeConfig::LevelId);
        ShowNextText();
    });
    for (const auto& node : {finishNode, progress, progressRect, mask}) SetShown(node, false);
    LogTutorial("tutorial_start");
    Init();
    if (auto* runner = lockstep::SessionRunner::Default(); runner && IsChallenge())
        runner->SetUpdateTimeMode(lockstep::UpdateTimeMode::EngineTime);
}
void UINewbieControl::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    GameEvent::UnRegAllEvent(this);
    StopCountDown();
    Owner().Destroy();
}
void UINewbieControl::OnDestroy() {
    if (tipText) tipText->Owner().Destroy();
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
    TeachHealing();
    if (m_nextSteps) {
        const Steps steps = *m_nextSteps;
        m_nextSteps.reset();
        ShowProgress(steps.Cur, steps.Total);
    }
    HideStepsOfTheDead();
    if (m_delayTime <= 0) return;
    m_delayTime -= engine::Time::Delta();
    if (m_delayTime > 0) return;
    m_delayTime = 0;
    EndToMain();
}
void UINewbieControl::HideStepsOfTheDead() { // his defeat is told there
    const bool isDead = RoomData::IsSelfDead();
    if (isDead && progressRect && progressRect->IsActive()) {
        m_hidesSteps = true;
        SetShown(progressRect, false);
    } else if (!isDead && m_hidesSteps) {
        m_hidesSteps = false;
        SetShown(progressRect, true);
    }
}
void UINewbieControl::ShowTips() {
    using namespace BattleNewbieData;
    const bool lives = !RoomData::IsSelfDead();
    SetShown(moveTipNode, lives && IsShowMoveTip());
    SetShown(reloadTipNode, lives && IsShowReloadTip());
    SetShown(attackTipNode, lives && IsShowAttackTip());
    const UIAttackControl* attack = UIAttackControl::Instance.Get();
    const bool hasOther = attack && attack->switchBtn && attack->switchBtn->IsActive(); // weapon
    SetShown(switchTipNode, lives && IsShowSwitchTip() && hasOther);
    SetShown(abilityTipNode, lives && IsShowAbilityTip());
    SetShown(tacTipNode, lives && IsShowTacTip());
    SetShown(bloodBottleTipNode, lives && IsShowBloodBottleTip());
}

void UINewbieControl::TeachHealing() {
    UIBloodBottleControl* bottle = UIBloodBottleControl::Instance.Get();
    const bool isBusy = tipText->Owner().IsActive() || (demoNode && demoNode->IsActive()) || m_delayTime > 0;
    if (m_hasHealed || healTextId == 0 || isBusy || RoomData::IsSelfDead() || !bottle ||
        !bottle->Owner().IsActiveInScene() || !bottle->CanHeal())
        return;
    m_hasHealed = true;
    const auto drink = [] {
        if (UIBloodBottleControl::Instance) UIBloodBottleControl::Instance->OnClickBloodBottleBtn();
    };
    UINewbieTextControl::ShowAt(bottle->Owner(), healTextId, [this, drink] {
        engine::CallLater(*this, 0, drink); // when the battle goes on
    });
}

// --- What the graphs switch

bool UINewbieControl::Switch(const std::string& key, bool isOpen) {
    using namespace BattleNewbieData;
    using Self = UINewbieControl;
    static constexpr struct {
        std::string Self::*Key;
        BattleNewbieData::Switch Which;
    } switches[] = {{&Self::moveKey, ShowMove},
                    {&Self::moveTipKey, ShowMoveTip},
                    {&Self::reloadKey, ShowReload},
                    {&Self::reloadTipKey, ShowReloadTip},
                    {&Self::attackKey, ShowAttack},
                    {&Self::attackTipKey, ShowAttackTip},
                    {&Self::switchKey, ShowSwitch},
                    {&Self::switchTipKey, ShowSwitchTip},
                    {&Self::abilityKey, ShowAbility},
                    {&Self::abilityTipKey, ShowAbilityTip},
                    {&Self::tacKey, ShowTac},
                    {&Self::tacTipKey, ShowTacTip},
                    {&Self::healthKey, ShowHealth},
                    {&Self::healthTipKey, ShowHealthTip},
                    {&Self::weaponKey, ShowWeapon},
                    {&Self::bloodBottleKey, ShowBloodBottle},
                    {&Self::bloodBottleTipKey, ShowBloodBottleTip},
                    {&Self::pickKey, ShowPick},
                    {&Self::pickTipKey, ShowPickTip}};
    for (const auto& each : switches) {
        if (this->*each.Key != key) continue;
        Switches[each.Which] = isOpen;
        return true;
    }
    return false;
}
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
        SetShown(demoNode, isOpen);
    } else if (key == progressUpdateKey) {
        SetShown(check, isOpen);
    } else {
        common::SimLog::Error("UINewbieControl.OnNewbieEvent: key not found: " + key);
    }
}
void UINewbieControl::OnNewbieTxtEvent(int32_t textId) {
    m_nextText = textId;
    ShowNextText();
}
void UINewbieControl::ShowNextText() { // one thing after the other
    const bool isLoading = !tipText->targetOverrideSorting;
    if (!m_nextText || isLoading || (mask && mask->IsActive())) return;
    const int32_t text = *std::exchange(m_nextText, {});
    UINewbieTextControl::ShowAt(Owner(), text, {}, false);
}
void UINewbieControl::OnNewbieTxt2Event(int32_t textId) {
    SetShown(tip2Node, textId > 0);
    if (textId > 0) tip2TextNode->SetTextKey(NewbieAssetConfig::Instance().GetTargetData(textId).txt2Key);
}
void UINewbieControl::OnHighLightWorldPos(lockstep::FixedVector3 pos, int32_t textKey) {
    UINewbieTextControl::ShowAt(ToScene(pos), textKey);
}
void UINewbieControl::OnNewbieLogEvent(int32_t val) {
    if (!newbieLogText.empty()) LogNewbieLog(common::Format("LogNewbieLog_{0}", val));
}
void UINewbieControl::LogNewbieLog(const std::string& name) { BattleLogData::SendNewbieLog(name, ""); }

// --- How far it has come: edges in reverse order, then the steps

void UINewbieControl::ShowProgress(int32_t cur, int32_t total) {
    constexpr float StepWidth = 63;
    m_nextSteps.reset();
    if (cur < 0 || cur > total || total < 1) return;
    const int32_t count = int32_t(progress->Children().size()), surplus = count - (2 * total - 1);
    if (surplus > 0) {
        for (int32_t pair = 0; pair < surplus / 2; ++pair) {
            progress->Children()[size_t(pair)]->Destroy();
            progress->Children()[size_t(count - 1 - pair)]->Destroy();
        }
        m_nextSteps = {cur, total};
        return;
    }
    for (int32_t pair = 0; pair < -surplus / 2; ++pair)
        for (const bool isEdge : {true, false}) {
            const Object& original = *(isEdge ? progress->Children().front() : progress->Children().back());
            Object& copy = Instantiate(original, progress.Get());
            if (isEdge) copy.SetSiblingIndex(0);
            copy.Rect->Position = original.Rect->Position + glm::vec2(StepWidth, 0);
        }
    DrawProgress(cur, total);
}
void UINewbieControl::DrawProgress(int32_t cur, int32_t total) {
    const BattleAssetConfig& table = BattleAssetConfig::Instance();
    for (int32_t i = 0; i < total; ++i) {
        Object& node = *progress->Children()[size_t(total - 1 + i)];
        Object* mark = node.Children().front();
        SetSprite(*node.Get<engine::Image>(), table.GetSprite(i < cur ? NodeGreen : i == cur ? NodeYellow : NodeDark));
        SetShown(mark, i < cur);
        if (i == cur - 1)
            if (auto* animation = mark->Get<engine::Animation>()) animation->Rewind(), animation->Play();
        if (i == total - 1) continue;
        Object& edge = *progress->Children()[size_t(total - 2 - i)];
        SetSprite(*edge.Get<engine::Image>(), table.GetSprite(i < cur ? EdgeGreen : EdgeDark));
    }
    SetShown(progress, true);
    SetShown(progressRect, true);
    UpdateProgressWidth();
}
void UINewbieControl::UpdateProgressWidth() {
    constexpr float End = 37;
    engine::SetWidth(*progressRect, progress->IsActive() ? progress->Children().back()->Rect->Position.x + End : 0);
}
void UINewbieControl::UpdateProgressText(int32_t textId, int32_t mainId, int32_t param1, int32_t param2) {
    if (textId == 0) return SetShown(progressRect, false);
    const NewbieAssetConfig& table = NewbieAssetConfig::Instance();
    progressText1->SetTextKey(table.GetTargetData(textId).txt2Key);
    progressText3->SetTextKey(table.GetTargetData(mainId).txt2Key);
    progressText2->text = common::Format("({0}/{1})", param1, param2);
    SetShown(progressRect, true);
    UpdateProgressWidth();
}
void UINewbieControl::PlayTextFx() {
    const Object& text = progressText2->Owner();
    engine::LayOut(*progressRect);
    progressTextFx->Scale.x = progressTextFx->Scale.z =
        text.Parent()->IsActive() ? (text.Rect->Position.x + 20) * 1.5f : 0;
    for (auto* animation : progressTextFx->AllBelow<engine::Animation>()) animation->Rewind(), animation->Play();
    for (auto* sparks : progressTextFx->AllBelow<engine::ParticleSystem>()) sparks->Play();
}

// --- The time left

void UINewbieControl::StopCountDown() {
    for (engine::Tween& tween : std::exchange(m_countDownTween, {})) tween.Kill();
    if (!countDown) return;
    SetShown(countDown, false);
    countDown->Owner().Scale = glm::vec3(1);
}
void UINewbieControl::OnNewBieCountDownEvent(int32_t time, bool animation) {
    using engine::Ease;
    StopCountDown();
    const float seconds = float(time) / float(sim::PrototypeConfig::UpdateFPS());
    auto count = [this](float value) { countDown->text = GetNumStr(int32_t(std::ceil(value))); };
    count(seconds);
    SetShown(countDown, true);
    if (animation)
        m_countDownTween.push_back(
            TweenScale(countDown->Owner(), glm::vec3(1.5f), 1).From().Ease(Ease::OutCubic).Loops(-1));
    m_countDownTween.push_back(
        engine::TweenValue(seconds, 0, seconds, count).Ease(Ease::Linear).EndWith(*this).OnComplete([this] {
            StopCountDown();
        }));
}

// --- The film, and what the challenge is about

void UINewbieControl::OnDemoClick() {
    const auto* animation = demoNode->GetBelow<engine::Animation>();
    if (animation && animation->IsPlaying()) return;
    SetShown(demoNode, false);
    LocalCommand::SendGameEventCommand(ShowDemoKey, true);
}
void UINewbieControl::SetLevelInfo(int32_t levelId) {
    const ChallengeLevelData level = ChallengeLevelConfig::Instance().GetChallengeLevelByLevelID(levelId);
    if (level.levelID != levelId) return;
    title->text = level.name;
    desc->text = level.inGameDescription;
    SetSprite(*img, ResManager::Instance().LoadAssetSync(level.imageInside));
    win->text = level.winCondition;
    lose->text = level.loseCondition;
    SetShown(mask, true);
}
void UINewbieControl::OnMaskClick() {
    SetShown(mask, false);
    ShowNextText();
}

// --- The end

void UINewbieControl::OnFinishChallenge(bool result) {
    if (IsChallenge() && result) // its reward is for everybody, not only for whoever follows the lobby's guide
        HttpManager::Instance().PostRequest(
            common::Format("challenge/collection/{0}", sim::ChallengeConfig::LevelId), "", true);
    ShowFinish(); // however long the server takes
}
void UINewbieControl::ShowFinish() {
    SetShown(mask, false);
    m_delayTime = delayTime;
    SetShown(finishNode, true);
}
void UINewbieControl::EndToMain() {
    LogTutorial("tutorial_complete");
    ToLobby();
}
void UINewbieControl::ToLobby() {
    VorlanConstants::LeaveRoom();
    DuvSceneManager::Instance().LoadScene("Lobby", BattleData::BackLobbyData);
}

} // namespace client
