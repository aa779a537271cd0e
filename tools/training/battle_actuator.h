#pragma once
#include <array>

#include "learning/agent.h"
#include "tools/training/battle_actuator_settings.h"
#include "tools/training/training_utils.h"

// Turns an agent's actions into the inputs and commands of a player. The four continuous actions are directions: within
// the chosen sector for move and attack, in the full circle for ability and throw. The four discrete branches choose
// the action, what to aim with, and the sectors of move and attack.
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
    void Heuristic(const learning::Actions& actions) override; // the player's inputs as actions

    const SensorEntity& Target() const { return m_memory.Target; }
    void OnNewBattle() { m_memory = {}; }
    void UpdateMoveActionMaskValid(int index); // blocks all move sectors but this one (-1: the last) and its neighbours

  private:
    struct AimParam { // aims and attacks that the mask allows
        bool WeaponAim = false, WeaponAtk = false, SpellAim = false, SpellAtk = false, ThrowAim = false,
             ThrowAtk = false;
        bool Any() const { return WeaponAim || WeaponAtk || SpellAim || SpellAtk || ThrowAim || ThrowAtk; }
    };
    // Actions.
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
    const SensorEntity* Self() const; // null: there is no self sensor
    void DumpAttackActionMaskValid() const;
    void DumpMoveActionMaskValid() const;

    DUVAgent& m_agent;
    const BattleActuatorComponent m_settings;

    struct Memory {                                                  // kept between decisions and episodes
        std::array<int, kd_AttackState_Count> AttackSectors{};       // number of further masks that allow the sector
        std::array<float, TrainingUtils::SectorCount> MoveSectors{}; // above 0: blocked; decreases with each mask
        bool CanMove = false;                                        // the last mask allowed a move sector
        bool SpellReady = false;
        int PrevState = 0, PrevAim = 0;
        float AimTime = 0;                            // seconds for which the agent has aimed
        float ReloadInterval = 0, SwitchInterval = 0; // seconds until the next reload or switch is allowed
        double RandomTargetTime = 0;                  // Body::Now until which the target is kept
        SensorEntity Target;
    } m_memory;
};

} // namespace training
