#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"

// Creates bullets, and computes where shots start, how far they reach, and how to aim at moving targets.
namespace sim {

struct BulletRequest {
    EntityHandle Shooter;
    int32_t WeaponId = 0;
    int32_t BulletId = 0; // skin; 0: the weapon's own, not allowed with IsNodeCreate
    int32_t Index = 0;    // slot of the weapon
    FixedNum Speed;       // distance per tick
    FixedNum Width;
    FixedNum RepelForce;
    sim::HarmInfo HarmInfo{};
    FixedNum Angle; // deviation from Direction, in degrees
    FixedVector2 Direction;
    FixedVector3 StartPoint;
    bool IsPenetrate = false; // passes through players
    int32_t HarmKey = 0;
    FixedNum Range;
    int32_t BulletGraphId = 0;
    bool CauseHarm = true;
    bool IsPenetrateWall = false;
    bool IsPenetrateNpc = false;
    bool IsPenetrateDamageable = false;
    int32_t RayNum = 1;
    bool IsNodeCreate = false; // created by a state graph
};

namespace WeaponShots {

// Simulation thread only.
void GenerateBullet(Frame& f, const BulletRequest& request);
// Start point of a shot: the muzzle, or a point in front of the wall that is between body and muzzle.
FixedVector3 GetStart(ThreadFrameView f, FixedVector3 body, FixedVector3 muzzle);
// Distance that a shot can fly before something blocks it.
FixedNum GetRange(ThreadFrameView f, int32_t flag, FixedVector3 start, FixedNum range, FixedVector2 direction,
                  FixedNum width);
// Offset of a shot's start point due to the shooter's own movement.
FixedVector2 GetBulletPreV2(ThreadFrameView f, EntityHandle shooter);
// Direction in which a projectile hits a target that keeps moving as it does now; dir if there is no such target.
FixedVector2 ForecastAttack(ThreadFrameView f, FixedVector2 point, EntityHandle target, FixedNum speed,
                            FixedVector2 dir);
FixedVector2 ForecastBulletAttack(ThreadFrameView f, EntityHandle shooter, EntityHandle target, FixedVector2 dir);

} // namespace WeaponShots
} // namespace sim
