#include "lockstep/assets/map.h"
#include "lockstep/frame/sim_log.h"
#include "lockstep/nav/navigation.h"
#include "lockstep/physics/physics.h"
#include "sim/match/ai_log.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/interaction_system.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/entity_state.h"
#include "sim/model/env_info.h"
#include "sim/model/frame.h"
#include "sim/model/grassland.h"
#include "sim/model/qrandom.h"
#include "sim/model/weapon.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/weapon_config.h"

// Positions that bots move to.
namespace sim {
namespace {

const NavigationMesh* MeshOf(ThreadFrameView frame) {
    return frame->Map() ? frame->Map()->FindNavMesh("NavMesh") : nullptr;
}

// Whether a ratio or range is in effect: near zero and FixedNum::Max() disable its step.
bool IsSet(FixedNum value) { return value.Raw > 65 && value != FixedNum::Max(); }

FixedNum RangeOf(ThreadFrameView frame, EntityHandle entity) {
    return frame->Has<WeaponContainer>(entity) ? WeaponConfig::GetRange(frame, entity)
                                               : NpcConfig::GetNpcAttackRange(frame, entity);
}

// The point towards `end` where the first wall of the map blocks the way, else `end`.
FixedVector3 StopAtWall(ThreadFrameView frame, FixedVector3 start, FixedVector3 end) {
    HitRecord3D hit;
    bool isBlocked = frame->Context().Physics().LineCastFirst(*frame, start, end, hit, -1, QueryHitOptions::Statics);
    return isBlocked && hit.Point != FixedVector3::Zero() ? hit.Point : end;
}

} // namespace

namespace AvatarEx {

FixedVector3 GetNearTargetPosition(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum ratio,
                                   FixedNum randomRange) {
    const Pose3D *pose = frame->TryGet<Pose3D>(self), *targetPose = frame->TryGet<Pose3D>(target);
    if (!pose || !targetPose) return FixedVector3::MaxValue();
    const NavigationMesh* mesh = MeshOf(frame);
    if (!mesh) return pose->Position;
    FixedVector3 wanted = targetPose->Position, point = wanted;
    if (IsSet(ratio)) {
        FixedVector3 direction = (pose->Position - targetPose->Position).Normalized();
        wanted = point = targetPose->Position + direction * (RangeOf(frame, self) * ratio);
        if (wanted != targetPose->Position)
            point = StopAtWall(frame, targetPose->Position, wanted) - direction * randomRange;
    }
    QRandom* random = frame->TryGet<QRandom>(self);
    const PathfinderComponent* pathfinder = frame->TryGet<PathfinderComponent>(self);
    if (!IsSet(randomRange) || !random || !pathfinder) return point;
    FixedVector3 found;
    return mesh->FindRandomPoint(point, randomRange, random->Random(), pathfinder->RegionMask, &found) ? found : wanted;
}

FixedVector3 GetAttackTargetPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, CalcType calcType,
                                FixedVector3 sampleStart, FixedVector3 sampleEnd, FixedNum value, FixedNum randomRange,
                                const EnvEntity& envEntity, bool isShowLog) {
    const Pose3D *pose = frame->TryGet<Pose3D>(self), *targetPose = frame->TryGet<Pose3D>(target);
    const NavigationMesh* mesh = MeshOf(frame);
    if (!pose || !targetPose || !mesh) return sampleEnd;
    if (calcType == CalcType::Ratio)
        value = value * RangeOf(frame, self);
    else if (calcType != CalcType::Fixed)
        throw common::ArgumentOutOfRangeError("calcType");

    FixedVector3 sample = sampleStart - sampleEnd;
    FixedVector3 beside = FixedVector3{-sample.Z, 0, sample.X}.Normalized();
    if (Dot(targetPose->Position - pose->Position, sample) <= 0) beside = -beside;
    FixedVector3 wanted =
        envEntity.HasHit ? targetPose->Position + beside * value : targetPose->Position - sample.Normalized() * value;
    FixedVector3 reached = StopAtWall(frame, sampleStart, wanted);
    FixedVector3 attack = reached - beside * randomRange;
    if (isShowLog)
        lockstep::SimLog::Info(
            "[Entity_{0}][{1}]GOAP: GetAttackTargetPos calc attack position->{2}, hit->{3}, pos->{4}, "
            "correctDir->{5}, diff->{6}",
            self.Index, frame->Number(), attack, reached, wanted, beside, sample);
    if (!IsSet(randomRange)) return attack;
    FixedVector3 found;
    return mesh->FindRandomPoint(attack, randomRange, RandomOf(frame, self).Random(), NavRegionMask::Default(), &found)
               ? found
               : wanted;
}

FixedVector3 GetSafeRangeDir(ThreadFrameView frame, EntityHandle entity, FixedNum radius) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return {};
    FixedVector3 sum;
    for (auto [other, avatar] : frame->All<Avatar>()) {
        const Pose3D* otherPose = frame->TryGet<Pose3D>(other);
        if (other == entity || !otherPose) continue;
        FixedVector3 away = pose->Position - otherPose->Position;
        if (away.SqrLength() <= radius * radius) sum += away.Normalized();
    }
    return sum.Normalized();
}
FixedVector3 GetSafeRangePos(ThreadFrameView frame, EntityHandle entity, FixedNum radius, FixedNum distance,
                             FixedNum range) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return {};
    FixedVector3 d = GetSafeRangeDir(frame, entity, radius);
    QRandom* random = frame->TryGet<QRandom>(entity);
    const PathfinderComponent* pathfinder = frame->TryGet<PathfinderComponent>(entity);
    if (range <= 0 || !random || !pathfinder) return pose->Position + d * distance;
    const NavigationMesh* mesh = MeshOf(frame);
    if (!mesh) return pose->Position;
    // Directly away first, then to both sides.
    for (FixedVector3 direction : {d, FixedVector3{-d.Z, d.Y, d.X}, FixedVector3{-d.X, d.Y, d.Z}}) {
        FixedVector3 found;
        if (mesh->FindRandomPoint(pose->Position + direction * distance, range, random->Random(),
                                  pathfinder->RegionMask, &found))
            return found;
    }
    return pose->Position;
}

FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum range,
                                bool correct, bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(target);
    if (!pose) return {};
    FixedVector3 result = pose->Position, found;
    if (range > 0) {
        QRandom& random = RandomOf(frame, self);
        const NavigationMesh* mesh = MeshOf(frame);
        const PathfinderComponent* pathfinder = frame->TryGet<PathfinderComponent>(self);
        if (mesh && pathfinder &&
            mesh->FindRandomPoint(pose->Position, range, random.Random(), pathfinder->RegionMask, &found))
            result = found;
    }
    if (correct) result = PoisonCircleEx::CorrectPosByPoisonCircle(frame, result, pose->Position);
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP Action: GetEntityRandomPos pos->{2} range->{3}!", self.Index,
          frame->Number(), result, range);
    return result;
}
FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum minRange,
                                FixedNum maxRange, bool correct, bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(target);
    if (!pose) return {};
    FixedNum half = Abs(maxRange - minRange) * FixedNum::Half();
    if (minRange <= 0 || maxRange <= 0 || half == 0) return pose->Position;
    QRandom& random = RandomOf(frame, self);
    FixedVector3 direction = FromXZ(random.InsideUnitCircleSkipNormalize()).Normalized();
    FixedVector3 middle = pose->Position + direction * ((minRange + maxRange) * FixedNum::Half());
    FixedVector3 result = pose->Position, found;
    const NavigationMesh* mesh = MeshOf(frame);
    if (mesh && mesh->FindRandomPoint(middle, half, random.Random(), NavRegionMask::Default(), &found)) result = found;
    if (correct) result = PoisonCircleEx::CorrectPosByPoisonCircle(frame, result, pose->Position);
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP Action: GetEntityRandomPos pos->{2} range->{3}!", self.Index,
          frame->Number(), result, half);
    return result;
}

FixedVector3 GetNearestGrass(ThreadFrameView frame, EntityHandle entity, FixedNum range, FixedVector3 pos,
                             bool random) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return {};
    FixedVector3 result = pos == FixedVector3::Zero() ? pose->Position : pos;
    const AvatarInteraction* interaction = frame->TryGet<AvatarInteraction>(entity);
    if (!interaction) return result;
    ProfilerScope scope("AvatarEx GetNearestGrass");
    auto temps = frame->Resolve(frame->Global()->TempGrasslandDict);
    FixedNum best = FixedNum::Max();
    PooledList<FixedVector3> found; // circular grasslands first
    auto scan = [&, center = result](const auto& grasslands) {
        for (const auto& grass : grasslands) {
            if ((grass.Position - center).SqrLength() > range * range) continue;
            if (grass.IsTemp && InteractionSystem::IsTempGrasslandInvalid(frame, temps, grass.Id)) continue;
            FixedNum distance = (grass.Position - pose->Position).SqrLength();
            if (random) {
                found.push_back(grass.Position);
            } else if (distance < best) {
                best = distance;
                result = grass.Position;
            }
        }
    };
    scan(InteractionConfig::GetCircularGrasslands());
    scan(InteractionConfig::GetPolygonGrasslands());
    if (!found.empty()) result = found[size_t(RandomOf(frame, entity).Next(0, int32_t(found.size())))];
    LogAI(true, "[Entity_{0}]GOAP:GetNearestGrass position->[{1}]{2}", entity.Index, interaction->GrasslandId, result);
    return result;
}

} // namespace AvatarEx

} // namespace sim
