// Decides which battle panels are shown as the player lives, dies, watches and wins.
#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/ui_info_control.h"
#include "client/hud/ui_main_player_info.h"
#include "client/input/battle_indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "client/net/battle_result_data.h"
#include "client/screens/birth_map.h"
#include "client/screens/mode_waiting.h"
#include "client/screens/ui_combat_control.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_versus_watch_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/views/casting_control.h"
#include "client/views/grassland.h"
#include "client/views/mode_marks.h"
#include "client/views/prop_views.h"
#include "common/lifetimes.h"
#include "lockstep/session/sim_game.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using sim::CombatState, sim::GameModel;

static GameModel Mode() { return sim::BirthConfig::GameModel1; }
static bool HasRespawns() { return Mode() == GameModel::Reward || Mode() == GameModel::Versus; } // players respawn

// Destroys these panels with their battle. Otherwise the next battle's first frame would show the old weapon, bullets
// and ability.
struct ShownPanels {
    template <class Panel>
    static void Remove(engine::Ref<Panel>& panel) {
        if (panel) panel->Owner().Destroy();
        panel = nullptr;
    }
    ~ShownPanels() {
        Remove(UIInfoControl::Instance);
        Remove(UIInputControl::Instance);
        Remove(UIMainPlayerInfo::Instance);
        UIAttackControl::IsShortOfBullets = false;
    }
};
[[maybe_unused]] static auto& s_shown = common::PerBattle<ShownPanels>();

static void HideAll(std::initializer_list<Panels::Panel*> panels) {
    for (Panels::Panel* panel : panels) panel->Hide();
}
static void HideEndings() {
    for (auto hide : {&UIWatchControl::Hide, &UIRewardWatchControl::Hide, &UIVersusWatchControl::Hide}) hide();
}
static void CheckMarks() {
    UIGameModel::CheckAllNodes();
    UIMapNode::CheckAllNodes();
}

void UICombatControl::HidePanels() {
    HideAll({&Panels::Newbie, &Panels::Train, &Panels::Info, &Panels::Input, &Panels::Map, &Panels::Knapsack,
             &Panels::PickProp, &Panels::Signal, &Panels::Kda, &Panels::MainPlayer});
    HideEndings();
    for (auto hide : {&UIBirthInfoControl::Hide, &UIBirthControl::Hide, &UIRewardLoadControl::Hide, &UIVersusLoad::Hide,
                      &RewardRebirthInfo::Hide})
        hide();
    UISet::CloseLeaveQuestion();
}

void UICombatControl::ShowStartSet() {
    HidePanels();
    UIWatchControl::Show(); // creates the panel, which handles leaving the battle; hidden again below
    for (auto show : {&PropBoxControl::Show, &PropNodeControl::Show, &SmokeGrassControl::Show, &CastingControl::Show})
        show();
    ShowAliveSet();
    m_state.reset(); // the next update shows the panels for the current state
    Panels::Kda.Show();
}

void UICombatControl::ShowAliveSet() {
    Panels::Info.Show();
    Panels::Input.Show();
    HideAll({&Panels::Map, &Panels::Knapsack});
    Panels::PickProp.Show();
    Panels::Signal.Show();
    HideEndings(); // after a respawn; left open, they wouldn't start again at the next death
}

void UICombatControl::OnUpdateView(sim::Frame& frame) {
    if (!std::exchange(m_isInit, true)) CheckMarks();
    if (!std::exchange(m_challengeChecked, true) && Mode() == GameModel::Challenge) Panels::Newbie.Show();
    const RoomData* data = RoomData::GetData(CameraFollow::Self());
    if (sim::FrameExtensions::InEnd(frame)) {
        if (data && !m_isEnd) OnGameEnd(); // the event was missed while disconnected
        return;
    }
    if (data && data->State == m_state) return;
    if (data) {
        if (!m_state) HideEndings(); // these were opened before the player's state was known
        m_state = data->State;
    }
    if (m_state.value_or(CombatState::Death) != CombatState::Death) return ShowAliveSet();
    if (data) RewardRebirthInfo::Show();
    if (UIWatchControl::IsShow || UIRewardWatchControl::IsShow) return;
    BattleResultData::UpdateResult(0);
    ShowDeadView();
}

void UICombatControl::ShowDeadView() {
    if (Mode() == GameModel::Reward) return UIRewardWatchControl::Show();
    if (Mode() == GameModel::Versus) return UIVersusWatchControl::Show();
    UIWatchControl::Show();
}

void UICombatControl::OnBegin() {
    m_isSelfEnd = m_isEnd = BattleState::IsSelfEnd = false;
    CheckMarks();
}

void UICombatControl::OnAvatarKill(lockstep::EntityHandle victim) {
    if (CameraFollow::IsSelf(victim)) {
        if (!HasRespawns()) UISet::CloseLeaveQuestion(); // players who are out can leave without a question
        RewardRebirthInfo::Show();
    }
    if (Mode() == GameModel::Versus) return;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    BattleResultData::UpdateResult(0);
    if (CameraFollow::IsSelf(victim)) {
        if (frame && Mode() != GameModel::Reward) BattleResultData::UpdateLogData(*frame, victim);
        if (m_isEnd) return;
        HideAll({&Panels::Map, &Panels::Knapsack, &Panels::PickProp, &Panels::Signal});
        Mode() == GameModel::Reward ? UIRewardWatchControl::Show() : UIWatchControl::Show();
        return;
    }
    const lockstep::EntityHandle self = CameraFollow::Self();
    const RoomData* data = RoomData::GetData(self);
    if (frame && CameraFollow::IsFlag(sim::SquadUtils::Flag(*frame, victim), true) && frame->Exists(self) && data &&
        data->State == CombatState::Death)
        UIWatchControl::ShowTeamDeath(!CameraFollow::IsFollowSelf());
}

void UICombatControl::OnGameEnd() {
    UISet::CloseLeaveQuestion();
    UISet::Hide(); // it would cover the result
    BattleIndicator::Hide();
    BattleResultData::UpdateResult(0);
    m_isSelfEnd = m_isEnd = BattleState::IsSelfEnd = true;
    HideAll({&Panels::Map, &Panels::Knapsack, &Panels::PickProp, &Panels::Signal, &Panels::Input, &Panels::Kda});
    if (Mode() == GameModel::Reward)
        UIRewardWatchControl::ShowEnd();
    else if (Mode() == GameModel::Versus)
        UIVersusWatchControl::ShowEnd();
    else
        UIWatchControl::ShowEnd();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto* fsm = frame ? frame->TryGet<sim::CombatFsm>(self) : nullptr;
    if (fsm && fsm->State != CombatState::Death) BattleResultData::UpdateLogData(*frame, self);
}

void UICombatControl::CheckEnd(sim::Frame& frame) {
    if (!m_isEnd || sim::FrameExtensions::InEnd(frame)) return;
    m_isSelfEnd = m_isEnd = BattleState::IsSelfEnd = false;
    m_state.reset(); // the next update shows the panels for the current state
    Panels::Kda.Show();
}

void UICombatControl::OnMatchEnd() {
    UISet::CloseLeaveQuestion();
    UIWatchControl::UpdateHead(VorlanTools::GetFrameVerified());
    CheckMarks();
}

} // namespace client
