#include "common/log.h"
#include "sim/match/ability_ex.h"
#include "sim/tables/weapon_config.h"
#include "tools/training/battle_actuator.h"
#include "tools/training/duv_agent.h"

// Action masks: an agent moves where its rays hit nothing near, turns by at most one sector per decision, and attacks
// only in the direction of targets.
namespace training {

using namespace sim;
using learning::ActionMask;
using TrainingUtils::SectorCount;

void BattleActuator::WriteMask(ActionMask& mask) {
    SetMoveActionMask(mask);
    SetAttackActionMask(mask);
    SetSurvivalActionMask(mask);
}

void BattleActuator::SetMoveActionMask(ActionMask& mask) {
    const auto* sensor = m_agent.GetSensor<RaycastSensor>(m_settings.m_MoveSensor);
    if (!sensor || sensor->RayOutputs().empty()) return;
    const std::span<const RaycastOutput> rays = sensor->RayOutputs();
    int middle = -1; // sector of the middle ray; -1: the last mask allowed no sector, so now all are possible
    for (size_t i = 0; m_memory.CanMove && i < rays.size(); ++i) {
        const int sector = TrainingUtils::SectorOf({rays[i].End.X - rays[i].Start.X, rays[i].End.Z - rays[i].Start.Z});
        float& barred = m_memory.MoveSectors[size_t(sector)];
        if (i == rays.size() / 2) middle = sector;
        if (rays[i].HasHit && rays[i].Distance < m_settings.m_MoveDisableThreshold) {
            barred = std::min(barred + 0.2f, 0.5f);
            m_agent.AddReward(-0.001f);
        } else if (rays[i].Distance > 2) {
            barred = 0;
        }
    }
    if (m_agent.Settings().m_ShowMoveLog) DumpMoveActionMaskValid();
    m_memory.CanMove = false;
    for (int i = 0; i < SectorCount; ++i) {
        const int apart = std::abs(i - middle);
        const bool isAhead = middle < 0 || std::min(apart, SectorCount - apart) <= 1;
        float& barred = m_memory.MoveSectors[size_t(i)];
        const bool allowed = isAhead && barred <= 0;
        mask.Set(kd_MoveState_Index, i + 1, allowed);
        m_memory.CanMove = m_memory.CanMove || allowed;
        barred -= std::min(barred, 0.1f);
    }
    mask.Set(kd_MoveState_Index, kd_MoveState_Idle, !m_memory.CanMove);
}

// The first and the last sector don't count as neighbours.
void BattleActuator::UpdateMoveActionMaskValid(int index) {
    if (index == -1) index = SectorCount - 1;
    if (index < 0 || index >= SectorCount || m_memory.MoveSectors[size_t(index)] > 0) return;
    for (int i = 0; i < SectorCount; ++i)
        if (float& barred = m_memory.MoveSectors[size_t(i)]; std::abs(index - i) >= 2 && barred <= 0) barred += 0.1f;
}

const SensorEntity* BattleActuator::Self() const {
    const auto* sensor = m_agent.GetSensor<EntitySensor>(m_settings.m_SelfSensor);
    return sensor && !sensor->SensorEntities().empty() ? &sensor->SensorEntities()[0] : nullptr;
}

void BattleActuator::SetAttackActionMask(ActionMask& mask) {
    const SensorEntity* self = Self();
    if (!self) return;
    Body& body = m_agent.OwnBody();
    m_memory.SpellReady = false;
    SetActionMaskValid(*self, m_settings.m_EnemySensor, true);
    SetActionMaskValid(*self, m_settings.m_NpcSensor, false);
    SetActionMaskValid(*self, m_settings.m_DamageableSensor, false);
    m_memory.SpellReady =
        m_memory.SpellReady && body.HasCharacter() && AbilityEx::CheckAbilityReady(*body.Frame(), body.Entity());
    int valid = 0;
    for (int count : m_memory.AttackSectors) valid += count;

    // The random minimum time to aim only counts while an aim starts (AimTime 0); later masks allow the attack at once.
    float aimDuration = 0;
    AimParam param;
    UpdateWeaponAimAndAtk(param, *self, valid, aimDuration);
    UpdateSpellAimAndAtk(param, *self, aimDuration);
    UpdateThrowAimAndAtk(param, *self, aimDuration);

    auto runDown = [&](float& left) {
        if (left > 0) left -= body.StepSeconds();
        return left <= 0;
    };
    const bool isShort = self->PrimaryWeapon.BulletCount < self->PrimaryWeapon.BulletMax;
    mask.Set(kd_FsmState_Index, kd_FsmState_Reload, runDown(m_memory.ReloadInterval) && isShort);
    mask.Set(kd_FsmState_Index, kd_FsmState_Switch, runDown(m_memory.SwitchInterval));
    if (m_agent.Settings().m_ShowAttackLog)
        common::SimLog::Info(
            "[AITraining][Entity_{0}] [{1}] Mask Target: Entity_{2}, Idle: {3}, WeaponAim: {4}, WeaponAtk: {5}",
            body.Entity().Index, body.Slot(), m_memory.Target.Entity, true, param.WeaponAim, param.WeaponAtk);
    SetFsmAttackActionMask(mask, *self, param);
    mask.Set(kd_FsmState_Index, kd_FsmState_Idle, !param.Any());

    if (valid < 1 && param.WeaponAim && m_memory.Target.Entity)
        valid += SetAttackActionMaskValid(*self, m_memory.Target, true);
    if (m_agent.Settings().m_ShowAttackLog) DumpAttackActionMaskValid();
    for (int i = 0; i < kd_AttackState_Count; ++i) {
        int& count = m_memory.AttackSectors[size_t(i)];
        mask.Set(kd_AttackState_Index, i, valid < 1 || count > 0);
        if (count > 0) --count;
    }
}

void BattleActuator::UpdateWeaponAimAndAtk(AimParam& param, const SensorEntity& self, int valid, float& aimDuration) {
    const SensorWeapon& weapon = self.PrimaryWeapon;
    const bool isSingle = weapon.OptType == WeaponOptType::Single;
    Body& body = m_agent.OwnBody();
    if (m_memory.AimTime <= 0 && self.CurState == CombatState::Aim && weapon.WeaponId != 0 && body.Frame()) {
        const float preheat = float(WeaponConfig::GetData(weapon.WeaponId).PreheatTime);
        const float extra = weapon.Type == WeaponType::Gatling                 ? m_settings.m_GatlingDuration
                            : isSingle && weapon.Type == WeaponType::SniperGun ? m_settings.m_SniperAimDuration
                                                                               : 0.5f;
        aimDuration =
            lockstep::ToFloat(body.Frame()->DeltaTime()) * preheat + (isSingle ? 0 : 1) + extra * body.Random();
    }
    param.WeaponAim = valid > 0 || isSingle || m_memory.AimTime < aimDuration;
    param.WeaponAtk = valid >= 1 && m_memory.AimTime >= aimDuration;
}

void BattleActuator::UpdateSpellAimAndAtk(AimParam& param, const SensorEntity& self, float& aimDuration) {
    if (m_memory.AimTime <= 0 && self.CurState == CombatState::PreSpell)
        aimDuration = m_agent.OwnBody().Random() * 0.5f;
    param.SpellAim = m_memory.SpellReady;
    param.SpellAtk = m_memory.SpellReady && m_memory.AimTime >= aimDuration;
}
void BattleActuator::UpdateThrowAimAndAtk(AimParam& param, const SensorEntity& self, float& aimDuration) {
    if (m_memory.AimTime <= 0 && self.CurState == CombatState::Throwing)
        aimDuration = m_agent.OwnBody().Random() * 0.5f;
    param.ThrowAim = self.TacProp > 0 && self.TacValue > 0;
    param.ThrowAtk = param.ThrowAim && m_memory.AimTime >= aimDuration;
}

void BattleActuator::SetFsmAttackActionMask(ActionMask& mask, const SensorEntity& self, AimParam& param) {
    const CombatState c = self.CurState;
    const bool isIdle = c == CombatState::Idle;
    param.ThrowAim = param.ThrowAim && (isIdle || c == CombatState::Throwing);
    param.ThrowAtk = param.ThrowAtk && c == CombatState::Throwing;
    param.SpellAim = param.SpellAim && (isIdle || c == CombatState::PreSpell);
    param.SpellAtk = param.SpellAtk && c == CombatState::PreSpell;
    param.WeaponAim = param.WeaponAim && (isIdle || c == CombatState::Aim || c == CombatState::Attack);
    param.WeaponAtk = param.WeaponAtk && (c == CombatState::Aim || c == CombatState::Attack);
    const bool aims = param.WeaponAim || param.SpellAim || param.ThrowAim;
    mask.Set(kd_AimState_Index, kd_AimState_Throw, param.ThrowAim);
    mask.Set(kd_FsmState_Index, kd_FsmState_Throw, param.ThrowAtk);
    mask.Set(kd_AimState_Index, kd_AimState_Spell, param.SpellAim);
    mask.Set(kd_FsmState_Index, kd_FsmState_Spell, param.SpellAtk);
    mask.Set(kd_AimState_Index, kd_AimState_Weapon, param.WeaponAim);
    mask.Set(kd_AimState_Index, kd_AimState_Invalid, !aims);
    mask.Set(kd_FsmState_Index, kd_FsmState_Aim, aims);
    mask.Set(kd_FsmState_Index, kd_FsmState_Attack, param.WeaponAtk);
    const Body& body = m_agent.OwnBody();
    if (m_agent.Settings().m_ShowAttackLog)
        common::SimLog::Info(
            "[AITraining][Entity_{0}] [{1}] [{2}] SetFsmAttackActionMask Attack: Entity_{3}, WeaponAim: "
            "{4}, WeaponAtk: {5}, Aim: {6}",
            body.Entity().Index, body.Slot(), c, m_memory.Target.Entity.Index, param.WeaponAim, param.WeaponAtk, aims);
}

bool BattleActuator::TargetValid() const {
    return m_memory.Target.Entity && m_agent.OwnBody().Now() < m_memory.RandomTargetTime;
}
void BattleActuator::SetTarget(const SensorEntity& target) { m_agent.AttackTarget = m_memory.Target = target; }

// A target is kept for m_SwitchTargetInterval, while others are ignored. Then the next one is chosen at random among
// those in range.
void BattleActuator::SetActionMaskValid(const SensorEntity& self, std::string_view name, bool setSpell) {
    const auto* sensor = m_agent.GetSensor<EntitySensor>(name);
    Body& body = m_agent.OwnBody();
    for (int i = 0; sensor && i < sensor->Count(); ++i) {
        const SensorEntity& seen = sensor->SensorEntities()[size_t(i)];
        const bool same = seen.Entity == m_memory.Target.Entity;
        if (!same && TargetValid()) continue;
        const int added = SetAttackActionMaskValid(self, seen, false);
        if (setSpell) SetSpellActionMaskValid(self, seen);
        const bool pick = added >= 1 && !TargetValid() && body.Random() < 1 / float(sensor->Count() - i);
        if (same || pick) SetTarget(seen);
        if (pick)
            m_memory.RandomTargetTime =
                m_settings.m_SwitchTargetInterval > 0 ? body.Now() + m_settings.m_SwitchTargetInterval : 1;
    }
}

int BattleActuator::SetAttackActionMaskValid(const SensorEntity& self, const SensorEntity& enemy, bool force) {
    if (enemy.Ray < 1 && !force) return 0;
    int& count = m_memory.AttackSectors[size_t(
        TrainingUtils::SectorOf({enemy.Position.X - self.Position.X, enemy.Position.Z - self.Position.Z}))];
    const int added = force ? 1 : 2;
    if (count < added) count += added;
    return added;
}

void BattleActuator::SetSpellActionMaskValid(const SensorEntity& self, const SensorEntity& enemy) {
    sim::Frame* frame = m_agent.OwnBody().Frame();
    if (m_memory.SpellReady || !frame || !self.Entity || !enemy.Entity) return;
    m_memory.SpellReady = AbilityEx::CheckTargetInAbilityRange(*frame, self.Entity, enemy.Entity, 0);
}

void BattleActuator::SetSurvivalActionMask(ActionMask& mask) {
    if (auto* sensor = m_agent.GetSensor<PropSensor>(m_settings.m_PropSensor))
        mask.Set(kd_FsmState_Index, kd_FsmState_Pick, sensor->CanPickNearestProp());
    if (Self()) mask.Set(kd_FsmState_Index, kd_FsmState_Cure, false); // agents never heal
}

void BattleActuator::DumpAttackActionMaskValid() const {
    std::string line = common::Format("[AITraining][Entity_{0}] AttackActionMask: ", m_agent.OwnBody().Entity().Index);
    for (size_t i = 0; i < m_memory.AttackSectors.size(); ++i)
        line += common::Format("[{0}]{1}({2}) ", i, m_memory.AttackSectors[i] > 0 ? "Valid" : "Invalid",
                               m_memory.AttackSectors[i]);
    common::SimLog::Info(line);
}
void BattleActuator::DumpMoveActionMaskValid() const {
    std::string line = common::Format(
        "[AITraining][Entity_{0}] MoveActionMaskValid[{1}]: ", m_agent.OwnBody().Entity().Index, m_memory.CanMove);
    for (size_t i = 0; i < m_memory.MoveSectors.size(); ++i)
        line += common::Format("[{0}]{1}({2}) ", i, m_memory.MoveSectors[i] > 0 ? "Invalid" : "Valid",
                               m_memory.MoveSectors[i]);
    common::SimLog::Info(line);
}

} // namespace training
