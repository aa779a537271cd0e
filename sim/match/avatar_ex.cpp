#include "sim/match/avatar_ex.h"

#include "sim/actors/forbidden_system.h"
#include "sim/combat/ability_utils.h"
#include "sim/match/ability_ex.h"
#include "sim/match/ai_log.h"
#include "sim/match/knapsack_ex.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/ability.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/buff.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/forbidden.h"
#include "sim/model/frame.h"
#include "sim/model/goap_agent.h"
#include "sim/model/kda.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/npc_config.h"

namespace sim::AvatarEx {
namespace {

// Reads a component's field, or `missing` if the entity has no such component.
template <class Component, class T, class Result = T>
Result Read(ThreadFrameView frame, EntityHandle entity, T Component::* field, Result missing = {}) {
    const Component* component = frame->TryGet<Component>(entity);
    return component ? Result(component->*field) : missing;
}

// Applies measure to the vector between both positions.
template <class Measure>
FixedNum Between(ThreadFrameView frame, EntityHandle self, EntityHandle target, Measure&& measure) {
    const Pose3D *a = frame->TryGet<Pose3D>(self), *b = frame->TryGet<Pose3D>(target);
    return a && b ? measure(a->Position - b->Position) : FixedNum::Max();
}
FixedNum AlongAxes(FixedVector3 offset) { return Abs(offset.X) + Abs(offset.Z); }

} // namespace

bool IsEntityInBattle(ThreadFrameView frame, EntityHandle entity) { return Read(frame, entity, &CombatFsm::InBattle); }
CombatState GetEntityCombatState(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &CombatFsm::State, CombatState::Any);
}
int32_t GetAvatarId(ThreadFrameView frame, EntityHandle entity) { return Read(frame, entity, &Avatar::AvatarId); }
int32_t GetBirthAreaId(ThreadFrameView frame, EntityHandle entity) { return Read(frame, entity, &Avatar::BirthId); }
bool CheckAvatarInGrass(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &AvatarInteraction::GrasslandId) != 0;
}
FixedVector3 GetAvatarLastFovPos(ThreadFrameView frame, EntityHandle entity) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    return agent ? agent->AIEnvInfo.PursuitInfo.FovPosition : FixedVector3::Zero();
}
FixedVector3 GetShotPos(ThreadFrameView, EntityHandle, bool) { return FixedVector3::Zero(); }

FixedNum CalcDistanceToEntity(ThreadFrameView frame, EntityHandle self, EntityHandle target) {
    return Between(frame, self, target, [](FixedVector3 offset) { return offset.Length(); });
}
FixedNum CalcSimpleDistanceToEntity(ThreadFrameView frame, EntityHandle self, EntityHandle target) {
    return Between(frame, self, target, AlongAxes);
}
FixedNum CalcSqrDistanceToEntity(ThreadFrameView frame, EntityHandle self, EntityHandle target) {
    return Between(frame, self, target, [](FixedVector3 offset) { return offset.SqrLength(); });
}
FixedNum CalcDistanceToPos(ThreadFrameView frame, EntityHandle self, FixedVector3 pos) {
    const Pose3D* pose = frame->TryGet<Pose3D>(self);
    return pose ? Distance(pose->Position, pos) : FixedNum::Max();
}

FixedNum GetAvatarCurHealth(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &Damageable::Health);
}
int32_t GetAvatarMaxHealth(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &Damageable::MaxHealth);
}
FixedNum GetAvatarHealthRatio(ThreadFrameView frame, EntityHandle entity) {
    return GetAvatarCurHealth(frame, entity) / FixedNum(GetAvatarMaxHealth(frame, entity));
}
FixedNum GetAvatarCurReplyHealth(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &Damageable::ReplyHealth);
}
FixedNum GetAvatarMaxReplyHealth(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &Damageable::MaxReplyHealth);
}
FixedNum GetAvatarReplyHealthRatio(ThreadFrameView frame, EntityHandle entity) {
    return GetAvatarCurReplyHealth(frame, entity) / Max(GetAvatarMaxReplyHealth(frame, entity), 1);
}
FixedNum GetAvatarRage(ThreadFrameView, EntityHandle) { return 0; }
FixedNum GetAvatarMoveSpeed(ThreadFrameView frame, EntityHandle entity) {
    return Read(frame, entity, &Movable::MoveSpeed);
}
bool SetMoveSpeed(ThreadFrameView frame, EntityHandle entity, FixedNum speed) {
    Movable* movable = frame->TryGet<Movable>(entity);
    if (movable) movable->MaxMoveSpeed = speed;
    return movable != nullptr;
}
FixedNum GetAvatarProperties(ThreadFrameView frame, EntityHandle entity, PropertyType type) {
    switch (type) {
    case PropertyType::Health:
        return GetAvatarCurHealth(frame, entity);
    case PropertyType::HealthRatio:
        return GetAvatarHealthRatio(frame, entity);
    case PropertyType::MoveSpeed:
        return GetAvatarMoveSpeed(frame, entity);
    case PropertyType::ReplyHealth:
        return GetAvatarMaxReplyHealth(frame, entity);
    case PropertyType::ReplyHealthRatio:
        return GetAvatarReplyHealthRatio(frame, entity);
    default:
        return 0;
    }
}

void SetGOAPState(ThreadFrameView frame, EntityHandle entity, EWorldState state, bool value) {
    if (GOAPAgent* agent = frame->TryGet<GOAPAgent>(entity)) agent->CurrentState.SetFlag(state, value);
}
void ResetGOAPState(ThreadFrameView frame, EntityHandle entity, EWorldState state) {
    if (GOAPAgent* agent = frame->TryGet<GOAPAgent>(entity)) agent->CurrentState.ClearFlag(state);
}
bool HasBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId) {
    const BuffContainer* container = frame->TryGet<BuffContainer>(entity);
    if (!container) return false;
    for (auto [id, buff] : frame->Resolve(container->BuffDict))
        if (buff.BuffId == buffId) return true;
    return false;
}

bool CheckCastSpell(ThreadFrameView frame, EntityHandle self) {
    const AbilityContainer* ability = frame->TryGet<AbilityContainer>(self);
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(self);
    if (!ability || !fsm || !frame->Has<Avatar>(self)) return false;
    if (ability->Id == 0 || ability->Spelling || !ability->InCoolDown) return false;
    const AbilitySpellState& states = AbilityConfig::GetAbilityDataById(ability->Id).CanSpellState;
    if (!states.Allows(fsm->State, fsm->State != CombatState::Death)) return false;
    if (frame->Number() - ability->StartCoolDownTick < AbilityUtils::GetAbilityCd(frame, self)) return false;
    return ability->MaxLayer <= 0 || ability->CurLayer >= 1;
}

FixedNum GetAvatarAttackRange(ThreadFrameView frame, EntityHandle entity, AttackRangeType attackRangeType) {
    switch (attackRangeType) {
    case AttackRangeType::Ability:
        return AbilityEx::GetAbilityRange(frame, entity);
    case AttackRangeType::Tactical:
        return KnapsackEx::GetTacticalRange(frame, entity);
    case AttackRangeType::CurrentWeapon:
        return WeaponEx::GetWeaponAttackRange(frame, entity, WeaponHoldType::Current);
    case AttackRangeType::AnotherWeapon:
        return WeaponEx::GetWeaponAttackRange(frame, entity, WeaponHoldType::Another);
    }
    throw common::ArgumentOutOfRangeError("attackRangeType");
}
bool CheckAvatarInAttackRange(ThreadFrameView frame, EntityHandle self, EntityHandle target,
                              AttackRangeType attackRangeType) {
    if (!frame->Has<Pose3D>(self) || !frame->Has<Pose3D>(target)) return false;
    return CalcDistanceToEntity(frame, self, target) <= GetAvatarAttackRange(frame, self, attackRangeType);
}
bool CheckAvatarInAttackRange(ThreadFrameView frame, EntityHandle self, EntityHandle target, DistanceType distanceType,
                              WeaponHoldType holdType) {
    FixedNum distance = distanceType == DistanceType::Real ? CalcDistanceToEntity(frame, self, target)
                                                           : CalcSimpleDistanceToEntity(frame, self, target);
    const Npc* npc = frame->TryGet<Npc>(self);
    return distance < (npc ? NpcConfig::GetNpcAttackRange(npc->Id) : WeaponEx::GetWeaponRange(frame, self, holdType));
}
bool CheckTargetCanAttack(ThreadFrameView frame, EntityHandle self, EntityHandle target, DistanceType distanceType,
                          WeaponHoldType holdType) {
    return CheckAvatarInAttackRange(frame, self, target, distanceType, holdType) &&
           CheckHitTarget(frame, self, target, false);
}

bool CheckArrivedPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 pos, FixedNum dist, bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose || pos == FixedVector3::Zero()) return false;
    FixedVector3 offset = pose->Position - pos;
    if (AlongAxes(offset) >= 2) return false;
    bool arrived = offset.XZ().SqrLength() < dist * dist;
    if (isShowLog)
        LogAI(true, "[Entity_{0}]GOAP:CheckArrivedPosition distance->{1} diff->{2} arrived->{3}", entity.Index,
              AlongAxes(offset), FixedMath::Sqrt(offset.XZ().SqrLength()), arrived);
    return arrived;
}

bool CheckReceiveHarm(ThreadFrameView frame, EntityHandle entity, int32_t vaild, EHarmSource source, bool isShowLog) {
    const KdaRecord* record = frame->TryGet<KdaRecord>(entity);
    if (!record) return false;
    FrameList<KdaHarmInfo> harms = frame->Resolve(record->HarmList);
    if (harms.Empty()) return false;
    const KdaHarmInfo& last = harms[harms.Count() - 1];
    int32_t bit = int32_t(last.Harm.Source) - 1;
    bool result = bit >= 0 && (uint32_t(source) >> (bit & 31) & 1) != 0 && frame->Number() - last.Tic <= vaild;
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP CheckReceiveHarm source->{2} frame->{3} result->{4}!", entity.Index,
          frame->Number(), last.Harm.Source, last.Tic, result);
    return result;
}

bool RotateToDir(ThreadFrameView frame, EntityHandle entity, FixedVector2 dir, int32_t) {
    Pose3D* pose = frame->TryGet<Pose3D>(entity);
    Movable* movable = frame->TryGet<Movable>(entity);
    if (!pose || !movable) return false;
    movable->Forward = dir;
    FixedVector2 forward = pose->Forward().XZ();
    if (FixedMath::Angle(dir, forward) < FixedNum::FromRaw(66)) return false; // about 0.001 degrees
    if (ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Rotate)) return false;
    pose->Rotation =
        FixedQuaternion::LookRotation(Lerp(forward, dir, frame->DeltaTime() * AvatarConfig::RotateSpeed2()));
    return true;
}

} // namespace sim::AvatarEx
