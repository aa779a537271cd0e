#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"

// What a shot does: the bullet it makes, how far it gets, where to aim at something that moves.
namespace sim {

struct BulletRequest {
    EntityHandle Shooter;
    int32_t WeaponId = 0;
    int32_t BulletId = 0; // 0: the weapon's own; a graph has to name one
    int32_t Index = 0;    // slot of the weapon
    FixedNum Speed;
    FixedNum Width;
    FixedNum RepelForce;
    sim::HarmInfo HarmInfo{};
    FixedNum Angle; // degrees off the direction
    FixedVector2 Direction;
    FixedVector3 StartPoint;
    bool IsPenetrate = false; // players
    int32_t HarmKey = 0;
    FixedNum Range;
    int32_t BulletGraphId = 0;
    bool CauseHarm = true;
    bool IsPenetrateWall = false;
    bool IsPenetrateNpc = false;
    bool IsPenetrateDamageable = false;
    int32_t RayNum = 1;
    bool IsNodeCreate = false; // made by a state graph
};

namespace WeaponShots {

// Simulation thread only.
void GenerateBullet(Frame& f, const BulletRequest& request);
// Where a shot begins that leaves a body by this muzzle: there, or before the wall that the muzzle has been pushed
// into.
FixedVector3 GetStart(ThreadFrameView f, FixedVector3 body, FixedVector3 muzzle);
// How far a shot gets before something blocks it.
FixedNum GetRange(ThreadFrameView f, int32_t flag, FixedVector3 start, FixedNum range, FixedVector2 direction,
                  FixedNum width);
// How far the shooter's own movement shifts where its shots start.
FixedVector2 GetBulletPreV2(ThreadFrameView f, EntityHandle shooter);
// The direction in which a projectile meets a target that keeps moving as it does; dir when there is no such target.
FixedVector2 ForecastAttack(ThreadFrameView f, FixedVector2 point, EntityHandle target, FixedNum speed,
                            FixedVector2 dir);
FixedVector2 ForecastBulletAttack(ThreadFrameView f, EntityHandle shooter, EntityHandle target, FixedVector2 dir);

} // namespace WeaponShots
} // namespace sim
