#include "sim/actors/avatar_controller_utils.h"

#include "sim/combat/weapon_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/movable.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/prototype_config.h"

// The client's prediction must reach the same bits: keep the order and the rounding of every operation.
namespace sim::AvatarControllerUtils {
namespace {

constexpr int64_t Tiny = 66; // raw fixed-point value; anything closer to 0 counts as 0

constexpr FixedNum Raw(int64_t raw) { return FixedNum::FromRaw(raw); }

// Whether the vector's length isn't 0. Squares are rounded down, so the smallest length above 0 is 256 raw: this check
// also serves for any lower threshold.
bool HasLength(FixedVector2 v) { return v.SqrLength().Raw > 0; }
bool HasLength(FixedVector3 v) { return v.SqrLength().Raw > 0; }

// v.Length() > limit, without the square root.
template <class Vector>
bool IsLonger(Vector v, FixedNum limit) {
    const uint64_t square = uint64_t(v.SqrLength().Raw), side = uint64_t(limit.Raw) + 1;
    if (square >> 47 || side >> 31) return v.Length() > limit; // the squares below would overflow
    return square << 16 >= side * side;
}
// Skips the division for the usual count of 1.
FixedNum Share(FixedNum value, int32_t count) { return count == 1 ? value : value / count; }

// Whether movement along one axis is blocked, so that the other axis takes it over: hardly any was wanted, or the
// correction points against it.
bool IsBlocked(FixedNum delta, FixedNum correction) {
    return Abs(delta).Raw < Tiny || (correction.Raw >= Tiny && delta.Raw < -MoveThreshold.Raw) ||
           (correction.Raw <= -Tiny && delta.Raw > MoveThreshold.Raw);
}
FixedNum Lengthen(FixedNum delta, FixedNum by) {
    if (delta.Raw == 0) return delta;
    FixedNum sum = Abs(delta) + Abs(by);
    return delta.Raw > 0 ? sum : -sum;
}

bool IsPassable(const Frame& frame, EntityHandle entity, EntityHandle mover) {
    const AvatarExcludeCollision* exclude = frame.TryGet<AvatarExcludeCollision>(entity);
    if (!exclude || !exclude->Enabled) return false;
    return exclude->Flag == 0 || exclude->Flag == SquadUtils::Flag(const_cast<Frame&>(frame), mover);
}

// Splits a fast movement into equal steps of at most the maximum speed. Their number is limited, so that an invalid
// speed can't stall the tick.
struct Steps {
    static constexpr int64_t MaxCount = 100;
    int32_t Count;
    FixedNum Speed;
    explicit Steps(FixedNum speed) {
        int64_t maxSpeed = PrototypeConfig::GetMaxSpeed(true).Raw;
        if (maxSpeed > 0) speed = Min(speed, Raw(maxSpeed * MaxCount));
        Count = maxSpeed > 0 && speed.Raw > maxSpeed ? int32_t((speed.Raw - 1) / maxSpeed + 1) : 1;
        Speed = Share(speed, Count);
    }
};

// Static obstacles that the character touches, nearest first. A step must not pass through them.
struct Walls {
    struct Wall {
        FixedVector2 Outward;
        FixedNum Distance;
    };
    std::array<Wall, 4> Near;
    size_t Count = 0;

    void Note(const Frame& frame, const HitRecord3D& hit, FixedVector2 outward, FixedNum distance) {
        if (Count < Near.size() && outward != FixedVector2() && !frame.Has<Movable>(hit.Entity))
            Near[Count++] = {outward, distance};
    }
    bool IsCrossedBy(FixedVector3 delta) const {
        for (size_t i = 0; i < Count; ++i) {
            const FixedNum inward = -Dot(delta.XZ(), Near[i].Outward);
            if (inward > 0 && inward >= Near[i].Distance) return true;
        }
        return false;
    }
};

AvatarControllerMovement Touch(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, FixedVector3 velocity,
                               FixedVector3& normal, FixedNum radius, int32_t layerMask, Walls& walls);

} // namespace

FixedVector3 GeneralMove(ThreadFrameView frame, EntityHandle entity, Movable& movable, FixedVector3& position,
                         FixedNum speed, FixedVector3 direction, std::optional<FixedNum> acceleration,
                         std::optional<FixedNum> braking) {
    movable.MoveSpeed = speed;
    movable.MoveDirection = direction;
    return GeneralMoveAlt(frame, entity, movable.Velocity, position, speed, direction, acceleration, braking);
}

FixedVector3 GeneralMoveAlt(ThreadFrameView frame, EntityHandle entity, FixedVector3& velocity, FixedVector3& position,
                            FixedNum speed, FixedVector3 direction, std::optional<FixedNum> acceleration,
                            std::optional<FixedNum> braking) {
    Steps steps(speed);
    direction = direction.Normalized();
    FixedVector3 sum;
    for (int32_t i = 0; i < steps.Count; ++i)
        sum += Move(frame, entity, position, velocity, direction, steps.Speed, acceleration, braking, steps.Count);
    return sum;
}

FixedVector3 Move(ThreadFrameView frame, EntityHandle entity, FixedVector3& position, FixedVector3& velocity,
                  FixedVector3 direction, FixedNum speed, std::optional<FixedNum> acceleration,
                  std::optional<FixedNum> braking, int32_t count) {
    FixedVector3 delta =
        ComputeRaw(frame, entity, position, direction, speed, velocity, {}, acceleration, braking, count);
    if (HasLength(delta)) position += delta;
    return delta;
}

FixedVector3 ComputeRaw(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, FixedVector3 direction,
                        FixedNum speed, FixedVector3& velocity, std::optional<FixedNum> deltaTime,
                        std::optional<FixedNum> acceleration, std::optional<FixedNum> braking, int32_t count) {
    const MoveData& settings = AvatarConfig::MoveData1;
    const FixedNum dt = deltaTime ? *deltaTime : frame->DeltaTime();
    const bool isWanted = HasLength(direction);

    FixedVector3 normal;
    Walls walls;
    AvatarControllerMovement m =
        Touch(frame, entity, position, direction * speed, normal, settings.Radius, settings.LayerMask, walls);
    // Slide along the wall if the direction leads into it.
    if (m.Penetration.Raw >= 1 && isWanted && HasLength(normal) && Dot(normal.XZ(), direction.XZ()).Raw <= 64) {
        FixedVector2 side = {-normal.Z, normal.X};
        FixedNum along = Dot(side, direction.XZ());
        if (Abs(along).Raw <= 64) return {};
        if (along.Raw < 0) side = -side;
        if (Abs(side.X) < MoveThreshold) side.X = 0;
        if (Abs(side.Y) < MoveThreshold) side.Y = 0;
        if (!HasLength(side)) return {};
        normal = {};
        walls = {};
        m = Touch(frame, entity, position, FromXZ(side.Normalized()) * speed, normal, settings.Radius2,
                  settings.LayerMask, walls);
    }

    FixedVector3 v = ComputeRawSteer(frame, entity, velocity, speed, m, dt, count, acceleration, braking);
    if (IsLonger(v, speed)) v = v.Normalized() * speed;
    velocity = v;

    FixedVector3 delta = v * dt;
    if (m.Penetration > MoveThreshold) {
        FixedVector3 correction =
            m.Penetration < settings.MaxPenetration ? m.Correction * settings.PenetrationCorrection : m.Correction;
        const FixedNum x = delta.X, z = delta.Z;
        delta += correction;
        if (isWanted) {
            if (IsBlocked(x, correction.X)) {
                delta.Z = Lengthen(delta.Z, delta.X);
                delta.X = 0;
            } else if (IsBlocked(z, correction.Z)) {
                delta.X = Lengthen(delta.X, delta.Z);
                delta.Z = 0;
            }
        }
    }
    FixedVector3 flat = {delta.X, 0, delta.Z};
    if (!HasLength(flat)) return {};
    if (IsLonger(flat, speed * dt)) flat = flat.Normalized() * speed * dt;
    // Other contacts can push harder than a wall does, and must not push the character through it.
    return walls.IsCrossedBy(flat) ? FixedVector3() : flat;
}

AvatarControllerMovement ComputeRawMovement(ThreadFrameView frame, EntityHandle entity, FixedVector3 position,
                                            FixedVector3 velocity, FixedVector3& normal, FixedNum radius,
                                            std::optional<int32_t> layerMask) {
    Walls walls;
    return Touch(frame, entity, position, velocity, normal, radius,
                 layerMask.value_or(AvatarConfig::MoveData1.LayerMask), walls);
}

namespace {

AvatarControllerMovement Touch(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, FixedVector3 velocity,
                               FixedVector3& normal, FixedNum radius, int32_t layerMask, Walls& walls) {
    AvatarControllerMovement m;
    m.Move = velocity != FixedVector3();
    if (m.Move) {
        m.Tangent = velocity.Normalized();
        m.Tangent.Y = 0;
    }

    HitListLease hits(frame);
    frame->Context().Physics().Overlap(*frame, Shape3D::Sphere(radius), position, FixedQuaternion::Identity(), *hits,
                                       layerMask, QueryHitOptions::All | QueryHitOptions::Detailed);
    hits->SortByDistanceTo(position);

    int32_t left = std::min(AvatarConfig::MoveData1.MaxContacts, hits->Count());
    FixedVector2 correction, normals = normal.XZ();
    bool isFirst = true;
    for (const HitRecord3D& hit : *hits) {
        if (left <= 0) break;
        if (hit.Entity && (hit.Entity == entity || IsPassable(*frame, hit.Entity, entity))) continue;

        const FixedVector2 away = (position - hit.Point).XZ(), direction = away.Normalized();
        const FixedVector2 outward = hit.Normal.XZ().Normalized();
        const FixedNum distance =
            -(Raw(-(away.Y.Raw * direction.Y.Raw) >> 16) + Raw(-(away.X.Raw * direction.X.Raw) >> 16));
        const bool isBehind = Dot(outward, away).Raw < 0; // the sphere's centre is inside the obstacle
        const FixedNum depth = isBehind ? radius + distance : radius - distance;
        if (depth.Raw < 1) break; // sorted by distance: the remaining hits don't overlap either
        normals += outward;
        if (!isBehind) walls.Note(*frame, hit, outward, distance);
        // From inside an obstacle, push out along X only.
        const FixedVector2 push =
            isBehind ? FixedVector2{depth * -direction.X, 0} : FixedVector2{depth * direction.X, depth * direction.Y};
        --left;
        if (isFirst) {
            correction = push;
        } else {
            // Add only what earlier contacts don't already push in this direction.
            FixedVector2 pushDirection = push.Normalized();
            FixedNum length = push.Length(), done = Dot(correction, pushDirection);
            if (Abs(done) < length) correction += pushDirection * (length - done);
        }
        isFirst = false;
        m.Penetration = depth;
    }
    normal = FromXZ(normals.Normalized());
    m.Correction = FromXZ(correction);
    return m;
}

} // namespace

FixedVector3 ComputeRawSteer(ThreadFrameView frame, EntityHandle entity, FixedVector3 v, FixedNum maxSpeed,
                             const AvatarControllerMovement& m, FixedNum dt, int32_t count,
                             std::optional<FixedNum> acceleration, std::optional<FixedNum> braking) {
    const MoveData& settings = AvatarConfig::MoveData1;
    const FixedNum k = dt * braking.value_or(settings.Braking);
    if (m.Move) {
        FixedNum a = settings.Acceleration;
        if (acceleration) {
            a = *acceleration;
        } else if (const Movable* movable = frame->TryGet<Movable>(entity)) {
            if (frame->Number() < movable->UseAcc2Tick) a = settings.Acceleration2;
        }
        a = Share(a, std::max(1, count));
        const FixedVector3& t = m.Tangent;
        // Compute the angle only if it can exceed the limit.
        if ((Dot(v, t) < 0 || settings.Angle < 90) && FixedMath::Angle(v, t) > settings.Angle) v = {};
        v += t * a * dt;
        const FixedNum forward = Dot(v, t);
        v.X = Lerp(v.X, t.X * forward, k);
        v.Z = Lerp(v.Z, t.Z * forward, k);
        if (forward > maxSpeed) {
            v.X -= t.X * (forward - maxSpeed);
            v.Z -= t.Z * (forward - maxSpeed);
        }
        return {v.X, 0, v.Z};
    }
    auto slow = [&](FixedNum part) {
        part = Lerp(part, 0, k);
        return Abs(part).Raw < 6553 ? FixedNum() : part;
    };
    FixedVector2 ground = {slow(v.X), slow(v.Z)};
    if (IsLonger(ground, maxSpeed)) ground = ground.Normalized() * maxSpeed;
    return FromXZ(ground);
}

FixedNum SpeedInState(ThreadFrameView frame, EntityHandle entity, FixedNum speed) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    switch (fsm ? fsm->State : CombatState::Idle) {
    case CombatState::Aim:
    case CombatState::Attack:
        return speed * (1 - WeaponUtils::Weapon(frame, entity).ReduceSpeed);
    case CombatState::Reload:
        return speed * (1 - WeaponUtils::Weapon(frame, entity).ReloadReduceSpeed);
    case CombatState::Fall:
        return AvatarConfig::GetAvatarData(frame->Get<Avatar>(entity).AvatarId).FallSpeed;
    case CombatState::Death:
        return 0;
    default:
        return speed;
    }
}

} // namespace sim::AvatarControllerUtils
