#pragma once
#include "common/enum_names.h"
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

enum class ProjectileRemoveType : int32_t { OutOfRange, Hit };
ENUM_NAMES(ProjectileRemoveType, OutOfRange, Hit)

// A straight projectile.
struct Bullet {
    static constexpr int32_t MaxRays = 64; // on each side
    int32_t AimTime = 0;                   // how long the shooter had aimed
    int32_t BulletId = 0;                  // look and hit effect
    int32_t HarmDuration = 0;              // ticks in which HarmKey harms a target once
    int32_t HarmKey = 0;                   // 0: no such check
    int32_t RangeInst = 0;                 // first physics query of the wall check; -2: asked for, -1: done
    int32_t RayInst = 0;                   // first physics query of this tick's hit test
    int32_t RayNum = 0;                    // rays on each side
    int32_t WeaponId = 0;
    int32_t WeaponIndex = 0;
    ProjectileRemoveType RemoveType{};
    Bool32 CauseHarm;
    Bool32 HitWall;        // Range was cut short by a wall
    Bool32 IsBeingDeleted; // no longer acts
    Bool32 IsNodeCreate;   // made by a state graph
    Bool32 IsPenetrate;    // flies on through characters
    Bool32 IsPenetrateDamageable;
    Bool32 IsPenetrateNPC;
    Bool32 IsPenetrateWall;
    EntityHandle Initiator;
    FixedNum Range;
    FixedNum RepelForce;
    FixedNum Speed; // per tick
    FixedNum Width;
    FixedVector2 MoveDirection;   // with the spread
    FixedVector2 WeaponDirection; // as aimed
    FixedVector3 StartPoint;
    FixedVector3 TempPoint; // where this tick's step leads
    sim::HarmInfo HarmInfo;
    RECORD(Bullet, 599, AimTime, BulletId, HarmDuration, HarmKey, RangeInst, RayInst, RayNum, WeaponId, WeaponIndex,
           RemoveType, CauseHarm, HitWall, IsBeingDeleted, IsNodeCreate, IsPenetrate, IsPenetrateDamageable,
           IsPenetrateNPC, IsPenetrateWall, Initiator, Range, RepelForce, Speed, Width, MoveDirection, WeaponDirection,
           StartPoint, TempPoint, HarmInfo)

    bool IsSound() const { return RayNum <= MaxRays; }
};

// What a projectile has hit: each entity once.
struct BulletHit {
    Bool32 IsRemove;
    FrameListRef<EntityHandle> HitTargets;
    FixedVector3 HitPoint;
    RECORD(BulletHit, 601, IsRemove, HitTargets, HitPoint)
};

// A bullet that a worker slice asks for; slices can't create entities. One at a time: a second request is refused.
struct CreateBulletContainer {
    int32_t BulletId = 0;
    int32_t GraphId = 0; // 0: none
    int32_t HarmKey = 0;
    int32_t Index = 0; // slot of the weapon
    int32_t RayNum = 0;
    int32_t WeaponId = 0;
    Bool32 IsCauseHarm;
    Bool32 IsPenetrate;
    Bool32 IsPenetrateWall;
    Bool32 NeedCreate;
    FixedNum Angle; // spread
    FixedNum Range;
    FixedNum RepelForce;
    FixedNum Speed;
    FixedNum Width;
    FixedVector2 Direction;
    FixedVector3 Point;
    sim::HarmInfo HarmInfo;
    RECORD(CreateBulletContainer, 577, BulletId, GraphId, HarmKey, Index, RayNum, WeaponId, IsCauseHarm, IsPenetrate,
           IsPenetrateWall, NeedCreate, Angle, Range, RepelForce, Speed, Width, Direction, Point, HarmInfo)

    bool IsSound() const { return RayNum <= Bullet::MaxRays; }
};

} // namespace sim
