#include "tools/training/battle_actuator.h"

#include <cmath>

#include "common/log.h"
#include "sim/combat/weapon_utils.h"
#include "sim/commands/all.h"
#include "sim/model/knapsack.h"
#include "sim/tables/tactical_prop_config.h"
#include "tools/training/duv_agent.h"

namespace training {

using namespace sim;
using learning::Actions;
using TrainingUtils::BuildAxisByAngle;

std::string ToText(Vec2 v) { return common::Format("({0}, {1})", v.X, v.Y); }

const learning::ActionSpec& BattleActuator::ActionSpec() {
    static const learning::ActionSpec spec{
        kc_Count, {kd_FsmState_Count, kd_AimState_Count, kd_MoveState_Count, kd_AttackState_Count}};
    return spec;
}

// The sticks are held until the next decision. The attack stick only aims; AgentAttack sends the attacks as commands.
Sticks BattleActuator::BuildSticks(const Actions& actions) const {
    const int state = actions.Discrete[kd_FsmState_Index], move = actions.Discrete[kd_MoveState_Index];
    const bool aims = state == kd_FsmState_Aim;
    Sticks sticks;
    if (move != kd_MoveState_Idle) sticks.Move = BuildAxisByAngle(actions.Continuous[kc_Move], move - 1);
    switch (actions.Discrete[kd_AimState_Index]) {
    case kd_AimState_Weapon:
        if (aims || state == kd_FsmState_Attack)
            sticks.Attack = BuildAxisByAngle(actions.Continuous[kc_Attack], actions.Discrete[kd_AttackState_Index]);
        sticks.AttackIsDown = !sticks.Attack.IsZero();
        if (sticks.AttackIsDown) sticks.Type = InputType::Attack;
        break;
    case kd_AimState_Throw:
        if (aims || state == kd_FsmState_Throw) sticks.Attack = BuildAxisByAngle(actions.Continuous[kc_Throw]);
        sticks.PropIsDown = !sticks.Attack.IsZero();
        if (sticks.PropIsDown) sticks.Type = InputType::Prop;
        break;
    case kd_AimState_Spell:
        if (aims || state == kd_FsmState_Spell) sticks.Attack = BuildAxisByAngle(actions.Continuous[kc_Spell]);
        sticks.SkillIsDown = !sticks.Attack.IsZero();
        if (sticks.SkillIsDown) sticks.Type = InputType::Ability;
        break;
    }
    return sticks;
}

void BattleActuator::Receive(const Actions& actions) {
    const int state = actions.Discrete[kd_FsmState_Index];
    const Sticks sticks = BuildSticks(actions);
    AgentAttack(state, actions.Discrete[kd_AimState_Index], sticks);
    m_agent.OwnBody().Hold(sticks);
    if (state == kd_FsmState_Reload) {
        m_memory.ReloadInterval = m_settings.m_MinReloadInterval;
        CommandReload command;
        m_agent.OwnBody().Send(command);
    } else if (state == kd_FsmState_Switch) {
        SendSwitchCommand();
    } else if (state == kd_FsmState_Cure) {
        CommandReplenishBlood command;
        m_agent.OwnBody().Send(command);
    } else if (state == kd_FsmState_Pick) {
        SendPickPropCommand();
    }
}

void BattleActuator::AgentAttack(int state, int aim, const Sticks& sticks) {
    Body& body = m_agent.OwnBody();
    const bool goesOn = state == kd_FsmState_Aim && m_memory.PrevState == state && m_memory.PrevAim == aim;
    m_memory.AimTime = goesOn ? m_memory.AimTime + body.StepSeconds() : 0;
    if (state == kd_FsmState_Attack) {
        CommandAttack command;
        command.Direction = ToSim(sticks.Attack);
        body.Send(command);
    } else if (state == kd_FsmState_Spell) {
        CommandSpell command;
        command.Direction = ToSim(sticks.Attack);
        body.Send(command);
        m_agent.AddReward(-0.1f);
    } else if (state == kd_FsmState_Throw) {
        SendThrowCommand(sticks.Attack);
    }
    if (m_agent.Settings().m_ShowAttackLog)
        common::SimLog::Info("[AITraining][Entity_{0}] [{1}] [{2}] SetAttackAxis: Entity_{3}, Dir: {4}, Type: {5}",
                             body.Entity().Index, body.Slot(), state, m_memory.Target.Entity, sticks.Attack,
                             sticks.Type);
    m_memory.PrevState = state;
    m_memory.PrevAim = aim;
}

// Without a direction the prop is thrown ahead, if its kind allows that (SituGenerate).
void BattleActuator::SendThrowCommand(Vec2 direction) {
    Body& body = m_agent.OwnBody();
    CommandTac command;
    command.Direction = ToSim(direction);
    constexpr int32_t Short = 64;
    if (sim::Frame* frame = body.Frame(); frame && body.Entity() && command.Direction.Length().Raw <= Short) {
        if (!body.HasCharacter()) return;
        const Knapsack* bag = frame->TryGet<Knapsack>(body.Entity());
        const Pose3D* pose = frame->TryGet<Pose3D>(body.Entity());
        const FixedNum ahead = bag && bag->TacId ? TacticalPropConfig::GetData(bag->TacId).SituGenerate : FixedNum();
        if (pose && ahead > 0) command.Direction = pose->Forward().XZ() * ahead;
    }
    body.Send(command);
    m_agent.AddReward(-0.1f);
}

void BattleActuator::SendSwitchCommand() {
    Body& body = m_agent.OwnBody();
    m_memory.SwitchInterval = m_settings.m_MinSwitchInterval;
    if (!body.HasCharacter()) return;
    CommandSwitch command;
    command.Index = WeaponUtils::GetSwitchIndex(*body.Frame(), body.Entity(), -1);
    body.Send(command);
}

void BattleActuator::SendPickPropCommand() {
    const PropSensor* sensor = m_agent.GetSensor<PropSensor>(m_settings.m_PropSensor);
    const PropSensor::PropData* prop = sensor ? sensor->GetPickPropData() : nullptr;
    if (!prop || prop->OpenTime > 0 || prop->PropInsts.empty()) return;
    m_agent.AddReward(1);
    CommandPickProp command;
    command.NodeId = prop->NodeId;
    command.InstId = prop->PropInsts[0].InstId;
    m_agent.OwnBody().Send(command);
}

// --- The player's inputs as actions

void BattleActuator::Heuristic(const Actions& actions) {
    Body& body = m_agent.OwnBody();
    Controls pressed = body.Pressed();
    int32_t& state = actions.Discrete[kd_FsmState_Index];
    std::fill(actions.Discrete.begin(), actions.Discrete.end(), 0);
    std::fill(actions.Continuous.begin(), actions.Continuous.end(), 0.0f);
    if (std::exchange(pressed.PickProp, false)) state = kd_FsmState_Pick;
    if (std::exchange(pressed.Cure, false)) state = kd_FsmState_Cure;

    auto sector = [](Vec2 direction, float& within) {
        const float angle = TrainingUtils::NormalizePolarAngle(TrainingUtils::Cartesian2DToPolar(direction).Y);
        const int index = TrainingUtils::SectorOf(direction);
        within = (angle / TrainingUtils::SectorDegrees - float(index)) * 2 - 1;
        return index;
    };
    if (!pressed.Move.IsZero()) {
        const int move = sector(pressed.Move, actions.Continuous[kc_Move]);
        if (m_memory.MoveSectors[size_t(move)] <= 0) actions.Discrete[kd_MoveState_Index] = move + 1;
    }

    // A held stick aims, a released one attacks.
    const Vec2 shot = std::exchange(pressed.Single, {});
    const bool acts = !shot.IsZero();
    const InputType type = acts                       ? pressed.Type
                           : !pressed.Spell.IsZero()  ? InputType::Ability
                           : !pressed.Throw.IsZero()  ? InputType::Prop
                           : !pressed.Attack.IsZero() ? InputType::Attack
                                                      : InputType::Invalid;
    auto around = [](Vec2 direction) { return (TrainingUtils::Cartesian2DToPolar(direction).Y - 90) / 180; };
    int32_t& aim = actions.Discrete[kd_AimState_Index];
    if (type == InputType::Ability) {
        state = acts ? kd_FsmState_Spell : kd_FsmState_Aim;
        aim = kd_AimState_Spell;
        actions.Continuous[kc_Spell] = around(acts ? shot : pressed.Spell);
    } else if (type == InputType::Prop) {
        state = acts ? kd_FsmState_Throw : kd_FsmState_Aim;
        aim = kd_AimState_Throw;
        actions.Continuous[kc_Throw] = around(acts ? shot : pressed.Throw);
    } else if (type == InputType::Attack) {
        state = acts ? kd_FsmState_Attack : kd_FsmState_Aim;
        aim = kd_AimState_Weapon;
        actions.Discrete[kd_AttackState_Index] = sector(acts ? shot : pressed.Attack, actions.Continuous[kc_Attack]);
    }
    if (pressed.Reload && state == kd_FsmState_Idle) {
        state = kd_FsmState_Reload;
        pressed.Reload = false;
    }
    if (pressed.Switch >= 0 && state == kd_FsmState_Idle) {
        state = kd_FsmState_Switch;
        pressed.Switch = -1;
    }
    body.Keep(pressed);
}

} // namespace training
