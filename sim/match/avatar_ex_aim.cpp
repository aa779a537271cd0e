#include "lockstep/assets/map.h"
#include "lockstep/physics/physics.h"
#include "sim/combat/weapon_shots.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/ai_log.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/entity_state.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/weapon_config.h"

// Aiming and line of fire of bots.
namespace sim::AvatarEx {
namespace {

constexpr int32_t FirstAimTick = 30;
constexpr int32_t LeadTicks = 3; // ticks from a decision to the shot
constexpr FixedNum SamePlace = FixedNum(1) / 10;

// Position of the aim error within its range, from 0 to 1. It oscillates over time; the lower the precision, the larger
// the amplitude.
FixedNum Sway(ThreadFrameView frame, FixedNum precision, FixedNum strafeSpeed, FixedNum random) {
    FixedNum middle = FixedNum::Half();
    FixedNum side = FixedMath::Cos(strafeSpeed * frame->DeltaTime() * frame->Number()) * middle;
    FixedNum reach = Clamp01((100 - precision) / 100 * random);
    return side > 0 ? Min(Lerp(middle, 1, reach), side + middle) : Max(Lerp(middle, 0, reach), side + middle);
}

bool IsHidden(const AvatarInvisible* invisible, FixedNum distance, FixedNum viewRadius, StealthType stealthType) {
    return invisible && invisible->IsInvisible && distance > viewRadius &&
           !(HasFlag(stealthType, StealthType::Grass) && invisible->IsGrassInvisible);
}

} // namespace

FixedVector2 PrecomputeAttackDir(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum precision,
                                 FixedNum maxOffset, FixedNum maxRotate, FixedNum strafeSpeed, bool isShowLog) {
    const Movable* movable = frame->TryGet<Movable>(self);
    const Pose3D *from = frame->TryGet<Pose3D>(self), *to = frame->TryGet<Pose3D>(target);
    if (frame->Number() < FirstAimTick || !movable || !from || !to || !frame->Has<AIAgent>(self)) return {};

    FixedVector2 moveDir;
    FixedNum moveSpeed;
    if (const Movable* moving = frame->TryGet<Movable>(target)) {
        moveDir = moving->MoveDirection.XZ().Normalized();
        moveSpeed = moving->MoveSpeed;
    }
    FixedVector2 start = from->Position.XZ();
    FixedVector2 predicted = to->Position.XZ() + moveDir * (moveSpeed / frame->UpdateRate() * LeadTicks);
    FixedVector2 offset = predicted - start;
    FixedNum bulletSpeed = WeaponUtils::Weapon(frame, self).BulletSpeed * frame->UpdateRate();
    FixedVector2 aim = bulletSpeed <= 0
                           ? offset.Normalized()
                           : PrecomputeAttackDir(frame, self, start, predicted, moveDir, moveSpeed, bulletSpeed);
    if (precision >= 100) return aim.Normalized();

    FixedNum sway = Sway(frame, precision, strafeSpeed, RandomOf(frame, self).Next());
    FixedNum error = Lerp(-maxOffset, maxOffset, sway);
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP: Precompute Attack Dir Offset Angle->{2}", self.Index, frame->Number(),
          error);
    aim = FixedMath::Rotate(aim, error * FixedMath::DegToRad());
    // The turn is limited only if the target is in front of the entity.
    if (Dot(offset, movable->Forward) >= FixedNum::FromRaw(66)) {
        FixedNum turn = Clamp(FixedMath::SignedAngle(movable->Forward, aim), -maxRotate, maxRotate);
        aim = FixedMath::Rotate(movable->Forward, turn * FixedMath::DegToRad());
    }
    return aim.Normalized();
}

// Solves |offset + moveDir * targetMoveSpeed * t| = bulletMoveSpeed * t for the time t.
FixedVector2 PrecomputeAttackDir(ThreadFrameView, EntityHandle, FixedVector2 selfPos, FixedVector2 targetPos,
                                 FixedVector2 targetMoveDir, FixedNum targetMoveSpeed, FixedNum bulletMoveSpeed) {
    FixedVector2 offset = targetPos - selfPos;
    FixedNum a = targetMoveSpeed * targetMoveSpeed - bulletMoveSpeed * bulletMoveSpeed;
    FixedNum b = 2 * Dot(offset, targetMoveDir) * targetMoveSpeed;
    FixedNum c = offset.SqrLength();
    FixedNum discriminant = b * b - 4 * a * c;
    if (discriminant < 0) {
        if (LogUtils::IsOn(LogUtils::Line::AIWarn))
            LogUtils::AIWarn(
                common::Format("Error b^2-4ac less than zero! targetMoveSpeed->{0} bulletMoveSpeed->{1} "
                               "targetMoveDir->{2} diffPos->{3}\n a->{4} b->{5} c->{6} b2_4ac->{7}",
                               targetMoveSpeed, bulletMoveSpeed, targetMoveDir, offset, a, b, c, discriminant));
        return offset.Normalized();
    }
    FixedNum root = FixedMath::Sqrt(discriminant), first = (root - b) / (2 * a), second = -(root + b) / (2 * a);
    FixedNum time = first;
    if (first <= 0)
        time = Max(second, 0);
    else if (second > 0)
        time = Min(first, second);
    return (offset + targetMoveDir * (targetMoveSpeed * time)).Normalized();
}

bool CheckHitTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, bool isShowLog) {
    const Pose3D *from = frame->TryGet<Pose3D>(self), *to = frame->TryGet<Pose3D>(target);
    if (!from || !to) return false;
    FixedVector3 start, end;
    if (const Avatar* avatar = frame->TryGet<Avatar>(self)) {
        const WeaponInst& weapon = WeaponUtils::Weapon(frame, self);
        if (weapon.IsNull()) return false;
        FixedVector3 muzzle = AvatarConfig::GetLaunchPoint(avatar->AvatarId, weapon.WeaponId) +
                              WeaponConfig::GetData(weapon.WeaponId).LaunchPoint;
        FixedVector2 ahead = (to->Position - from->Position).XZ().Normalized() * muzzle.XZ().Length();
        start = WeaponShots::GetStart(frame, from->Position, from->Position + FromXZ(ahead, muzzle.Y));
        end = to->Position + FixedVector3{0, muzzle.Y, 0};
    } else if (frame->Has<Npc>(self)) {
        FixedVector3 muzzle =
            NpcConfig::GetNpcObjectLaunchPoint(frame, self, (to->Position - from->Position).Normalized());
        start = from->Position + FromXZ(muzzle.XZ());
        end = to->Position + FixedVector3{0, muzzle.Y, 0};
    } else {
        return true;
    }
    if (start == FixedVector3::Zero() || end == FixedVector3::Zero()) return true;

    HitListLease hits(frame);
    frame->Context().Physics().LineCast(*frame, start, end, *hits, -1,
                                        QueryHitOptions::Statics | QueryHitOptions::Kinematics);
    for (const HitRecord3D& hit : *hits) { // nearest first
        if (hit.Entity == target) return true;
        if (hit.StaticIndex < 0) continue;
        // The target itself can be a static collider of the map.
        FixedVector3 place = frame->Map()->StaticColliders[size_t(hit.StaticIndex)].Position;
        if ((place - to->Position).SqrLength() <= SamePlace) continue;
        LogAI(isShowLog, "[Entity_{0}]GOAP: CheckHitTarget Linecast false: hit count->{1}, hit target->{2}", self.Index,
              hits->Count(), place);
        return false;
    }
    return true;
}

EntityHandle GetNearestAvatar(ThreadFrameView frame, EntityHandle self, FixedNum range, DistanceType distanceType,
                              StealthType stealthType, PeculiarType peculiarType, bool isShowLog) {
    const AIAgent* agent = frame->TryGet<AIAgent>(self);
    if (!agent) return {};
    const Avatar* own = frame->TryGet<Avatar>(self);
    FixedNum viewRadius = own ? own->ViewRadius : FixedNum(3) + FixedNum::Half(), best = FixedNum::Max();
    int32_t flag = SquadUtils::Flag(frame, self);
    EntityHandle ignored = agent->AIEnvInfo.IgnoreInfo.Entity, nearest;
    for (auto [entity, avatar] : frame->All<Avatar>()) {
        if (entity == self || entity == ignored) continue;
        const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
        if (!fsm || fsm->State == CombatState::Death) continue;
        if (peculiarType != PeculiarType::Ignore &&
            ParamUtils::GetPeculiarState(frame, entity) != (peculiarType == PeculiarType::InState))
            continue;
        if (flag != 0 && SquadUtils::AreAllies(flag, SquadUtils::Flag(frame, entity))) continue;
        FixedNum distance = distanceType == DistanceType::Real ? CalcDistanceToEntity(frame, self, entity)
                                                               : CalcSimpleDistanceToEntity(frame, self, entity);
        if (distance > range || distance >= best) continue;
        const AvatarInvisible* invisible = frame->TryGet<AvatarInvisible>(entity);
        if (stealthType != StealthType::All && IsHidden(invisible, distance, viewRadius, stealthType) &&
            !(HasFlag(stealthType, StealthType::Avatar) && frame->Number() < invisible->InvisibleDuration))
            continue;
        best = distance;
        nearest = entity;
    }
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP Action:GetNearestAvatar target->{2} distance->{3}!", self.Index,
          frame->Number(), nearest, best);
    return nearest;
}

bool CheckInRectRange(FixedVector3 pos, FixedVector3 center, FixedVector3 size) {
    return Abs(pos.X - center.X) <= size.X * FixedNum::Half() && Abs(pos.Z - center.Z) <= size.Z * FixedNum::Half();
}
bool CheckInRectRange(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedVector3 size,
                      bool isShowLog) {
    const Pose3D *center = frame->TryGet<Pose3D>(self), *pose = frame->TryGet<Pose3D>(target);
    if (!center || !pose) return false;
    LogAI(isShowLog, "[Entity_{0}]GOAP: [{1}]CheckInRectRange selfPos->{2}, targetPos->{3}, size->{4}", self.Index,
          target.Index, center->Position, pose->Position, size);
    return CheckInRectRange(pose->Position, center->Position, size);
}

} // namespace sim::AvatarEx
