#pragma once
#include <array>

#include "learning/agent.h"
#include "tools/training/battle_actuator_settings.h"
#include "tools/training/training_utils.h"

// What an agent can do: what a person's controls can. Four continuous actions place a direction: within the sector of
// the move and of the attack, and all around for ability and throw. Four branches choose what it does, what it aims,
// and the sectors.
namespace training {

class DUVAgent;
class EntitySensor;

enum BattleAction : int {
    kc_Move = 0,
    kc_Attack,
    kc_Spell,
    kc_Throw,
    kc_Count,

    kd_FsmState_Index = 0,
    kd_FsmState_Idle = 0,
    kd_FsmState_Aim,
    kd_FsmState_Attack,
    kd_FsmState_Reload,
    kd_FsmState_Throw,
    kd_FsmState_Switch,
    kd_FsmState_Cure,
    kd_FsmState_Pick,
    kd_FsmState_Spell,
    kd_FsmState_Count,

    kd_AimState_Index = 1,
    kd_AimState_Invalid = 0,
    kd_AimState_Weapon,
    kd_AimState_Throw,
    kd_AimState_Spell,
    kd_AimState_Count,

    kd_MoveState_Index = 2, // 0: stand; 1 to 12: a sector
    kd_MoveState_Idle = 0,
    kd_MoveState_Count = 13,

    kd_AttackState_Index = 3,
    kd_AttackState_Count = 12,
};

class BattleActuator : public learning::Actuator {
  public:
    BattleActuator(DUVAgent& agent, const BattleActuatorComponent& settings) : m_agent(agent), m_settings(settings) {}
    const learning::ActionSpec& Spec() const override { return ActionSpec(); }
    static const learning::ActionSpec& ActionSpec();
    std::string_view Name() const override { return m_settings.m_ActuatorName; }

    void Receive(const learning::Actions& actions) override;
    void WriteMask(learning::ActionMask& mask) override;
    void Heuristic(const learning::Actions& actions) override; // what the person at the controls does

    const SensorEntity& Target() const { return m_memory.Target; }
    void Forget() { m_memory = {}; }           // another battle begins
    void UpdateMoveActionMaskValid(int index); // bars all sectors but this one (-1: the last) and its neighbours

  private:
    struct AimParam { // what one mask allows
        bool WeaponAim = false, WeaponAtk = false, SpellAim = false, SpellAtk = false, ThrowAim = false,
             ThrowAtk = false;
        bool Any() const { return WeaponAim || WeaponAtk || SpellAim || SpellAtk || ThrowAim || ThrowAtk; }
    };
    // Doing.
    Sticks BuildSticks(const learning::Actions& actions) const;
    void AgentAttack(int state, int aim, const Sticks& sticks);
    void SendThrowCommand(Vec2 direction);
    void SendSwitchCommand();
    void SendPickPropCommand();
    // Masks.
    void SetMoveActionMask(learning::ActionMask& mask);
    void SetAttackActionMask(learning::ActionMask& mask);
    void SetSurvivalActionMask(learning::ActionMask& mask);
    void UpdateWeaponAimAndAtk(AimParam& param, const SensorEntity& self, int valid, float& aimDuration);
    void UpdateSpellAimAndAtk(AimParam& param, const SensorEntity& self, float& aimDuration);
    void UpdateThrowAimAndAtk(AimParam& param, const SensorEntity& self, float& aimDuration);
    void SetFsmAttackActionMask(learning::ActionMask& mask, const SensorEntity& self, AimParam& param);
    void SetActionMaskValid(const SensorEntity& self, std::string_view sensor, bool setSpell);
    int SetAttackActionMaskValid(const SensorEntity& self, const SensorEntity& enemy, bool force);
    void SetSpellActionMaskValid(const SensorEntity& self, const SensorEntity& enemy);
    bool TargetValid() const;
    void SetTarget(const SensorEntity& target);
    const SensorEntity* Self() const; // null: no sensor sees the agent itself
    void DumpAttackActionMaskValid() const;
    void DumpMoveActionMaskValid() const;

    DUVAgent& m_agent;
    const BattleActuatorComponent m_settings;

    struct Memory {                                            // from decision to decision, over the ends of episodes
        std::array<int, kd_AttackState_Count> AttackSectors{}; // for how many further masks each is allowed
        std::array<float, TrainingUtils::SectorCount> MoveSectors{}; // how much each is barred; 0: it is free
        bool CanMove = false;                                        // the last mask allowed a sector
        bool SpellReady = false;
        int PrevState = 0, PrevAim = 0;
        float AimTime = 0;
        float ReloadInterval = 0, SwitchInterval = 0; // left
        double RandomTargetTime = 0;                  // until then the target stays
        SensorEntity Target;
    } m_memory;
};

} // namespace training
