#include "client/effects/battle_sound.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/fight_sounds.h"
#include "client/effects/hearing.h"
#include "client/framework/game_setting.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "engine/reflect/register.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/poison_circle.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using namespace Hearing;
using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(BattleSound, engine::Component)

void BattleSound::OnAwake() {
    FightSounds::Listen(this);
    m_things.Listen(this);
    ListenToCourse();
    ListenToModes();
}
void BattleSound::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

void BattleSound::OnFrame() {
    m_things.HearDrops();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || sim::FrameExtensions::UnInit(*frame)) return;
    HearCourse(*frame);
    if (sim::FrameExtensions::InGaming(*frame)) m_creatures.HearListener(*frame);
    if (sim::FrameExtensions::InEnd(*frame)) return;
    m_creatures.HearPlayers(*frame);
    m_creatures.HearMonsters(*frame);
    m_things.HearThrown(*frame);
}

void BattleSound::ListenToCourse() {
    Subscribe<sim::EventGameStart>(this, [this](auto&) {
        Play(Sounds().start);
        m_isTold = false;
    });
    Subscribe<sim::EventGameEnd>(this, [this](auto&) { TellPlace(); });
    Subscribe<sim::EventLastKill>(this, [](auto&) { Play(Sounds().fewLeft); });
}

void BattleSound::ListenToModes() {
    Subscribe<sim::EventInBounty>(this, [](auto&) { Play(Sounds().bounty); });
    Subscribe<sim::EventAddFruit>(this, [](auto& event) {
        if (event.result) PlayAt(Sounds().fruit, event.Entity);
    });
    Subscribe<sim::EventSettleFruits>(this, [](auto& event) { PlayAt(Sounds().fruitSettled, event.Entity); });
    Subscribe<sim::EventOnTip>(this, [](auto& event) {
        if (IsListener(event.Entity)) Play(Sounds().tip);
    });
    Subscribe<sim::EventChallengeProgress>(this, [](auto&) { Play(Sounds().progress); });
    Subscribe<sim::EventOnChallengeFinish>(this, [this](auto& event) {
        if (!std::exchange(m_isTold, true)) Play(event.Result ? Sounds().victory : Sounds().defeat);
    });
}

void BattleSound::TellPlace() {
    if (BattleResultData::TeamRank == 0 || std::exchange(m_isTold, true)) return;
    const int32_t limit = std::max(BattleMatchData::LastModeData.victoryRank, 1);
    Play(BattleResultData::TeamRank <= limit ? Sounds().victory : Sounds().defeat);
}

// Until the fight begins, and until the clock ends it; 0: nothing runs out.
static int32_t SecondsLeft(sim::Frame& frame) {
    const sim::_globals_& globals = *frame.Global();
    int32_t end = 0;
    if (sim::FrameExtensions::InBanInteracting(frame))
        end = globals.GameBanInteractTick + sim::BirthConfig::BanInteractTime1;
    else if (sim::FrameExtensions::InGaming(frame) && sim::BirthConfig::GameModel1 == sim::GameModel::Reward)
        end = globals.GameStartTick + sim::RewardGameConfig::GameDuration;
    else if (sim::FrameExtensions::InGaming(frame) && sim::BirthConfig::GameModel1 == sim::GameModel::Versus)
        end = globals.GameStartTick + sim::VersusGameConfig::GameDuration;
    return end < frame.Number() ? 0 : (end - frame.Number()) / GameSetting::UpdateFPS() + 1;
}

void BattleSound::HearCourse(sim::Frame& frame) {
    const sim::_globals_& globals = *frame.Global();
    const int32_t second = SecondsLeft(frame), before = std::exchange(m_second, second);
    if (before == 1 && second != 1)
        Play(Sounds().countdownEnds);
    else if (before != second && second > 0 && second <= 3)
        Play(Sounds().countdown);
    if (!sim::FrameExtensions::InGaming(frame)) return;
    const auto* circle = frame.TryGet<sim::PoisonCircle>(globals.PoisonCircleEntity);
    const bool isShrinking = circle && circle->InShrink;
    if (!std::exchange(m_isShrinking, isShrinking) && isShrinking) Play(Sounds().circleShrinks);
    const int32_t teams = globals.SurvivalTeamCount;
    if (teams < std::exchange(m_teams, teams) && teams == 3) Play(Sounds().fewLeft);
    const auto* fsm = frame.TryGet<sim::CombatFsm>(CameraFollow::Self());
    if (fsm && fsm->State == sim::CombatState::Death && sim::BirthConfig::GameModel1 == sim::GameModel::Battle)
        TellPlace();
}

} // namespace client
