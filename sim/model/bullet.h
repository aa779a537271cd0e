#pragma once
#include "common/enum_names.h"
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

enum class ProjectileRemoveType : int32_t { OutOfRange, Hit };
ENUM_NAMES(ProjectileRemoveType, OutOfRange, Hit)

// A projectile that flies in a straight line.
struct Bullet {
    static constexpr int32_t MaxRays = 64; // maximum of RayNum
    int32_t AimTime = 0;                   // ticks that the shooter had aimed
    int32_t BulletId = 0;                  // selects the view and the hit effect
    int32_t HarmDuration = 0;              // ticks in which projectiles with the same HarmKey damage a target only once
    int32_t HarmKey = 0;                   // 0: no limit on repeated damage
    int32_t RangeInst = 0;                 // first physics query of the wall check; -2: to be requested, -1: done
    int32_t RayInst = 0;                   // first physics query of the hit test in this tick
    int32_t RayNum = 0;                    // rays on each side of the centre ray
    int32_t WeaponId = 0;
    int32_t WeaponIndex = 0;
    ProjectileRemoveType RemoveType{};
    Bool32 CauseHarm;
    Bool32 HitWall;        // a wall shortened Range
    Bool32 IsBeingDeleted; // marked for removal; no longer has any effect
    Bool32 IsNodeCreate;   // created by a state graph
    Bool32 IsPenetrate;    // passes through characters
    Bool32 IsPenetrateDamageable;
    Bool32 IsPenetrateNPC;
    Bool32 IsPenetrateWall;
    EntityHandle Initiator;
    FixedNum Range;
    FixedNum RepelForce;
    FixedNum Speed; // distance per tick
    FixedNum Width;
    FixedVector2 MoveDirection;   // direction of flight, including the spread
    FixedVector2 WeaponDirection; // aim direction, without the spread
    FixedVector3 StartPoint;
    FixedVector3 TempPoint; // position after this tick's step
    sim::HarmInfo HarmInfo;
    RECORD(Bullet, 599, AimTime, BulletId, HarmDuration, HarmKey, RangeInst, RayInst, RayNum, WeaponId, WeaponIndex,
           RemoveType, CauseHarm, HitWall, IsBeingDeleted, IsNodeCreate, IsPenetrate, IsPenetrateDamageable,
           IsPenetrateNPC, IsPenetrateWall, Initiator, Range, RepelForce, Speed, Width, MoveDirection, WeaponDirection,
           StartPoint, TempPoint, HarmInfo)

    bool IsWithinLimits() const { return RayNum <= MaxRays; }
};

// What a projectile has hit. Each entity is listed once.
struct BulletHit {
    Bool32 IsRemove;
    FrameListRef<EntityHandle> HitTargets;
    FixedVector3 HitPoint;
    RECORD(BulletHit, 601, IsRemove, HitTargets, HitPoint)
};

// A bullet requested by a worker slice, which can't create entities itself. Holds one request: a second one is refused.
struct CreateBulletContainer {
    int32_t BulletId = 0;
    int32_t GraphId = 0; // state graph of the bullet; 0: none
    int32_t HarmKey = 0;
    int32_t Index = 0; // weapon slot
    int32_t RayNum = 0;
    int32_t WeaponId = 0;
    Bool32 IsCauseHarm;
    Bool32 IsPenetrate;
    Bool32 IsPenetrateWall;
    Bool32 NeedCreate;
    FixedNum Angle; // spread angle
    FixedNum Range;
    FixedNum RepelForce;
    FixedNum Speed;
    FixedNum Width;
    FixedVector2 Direction;
    FixedVector3 Point;
    sim::HarmInfo HarmInfo;
    RECORD(CreateBulletContainer, 577, BulletId, GraphId, HarmKey, Index, RayNum, WeaponId, IsCauseHarm, IsPenetrate,
           IsPenetrateWall, NeedCreate, Angle, Range, RepelForce, Speed, Width, Direction, Point, HarmInfo)

    bool IsWithinLimits() const { return RayNum <= Bullet::MaxRays; }
};

} // namespace sim
