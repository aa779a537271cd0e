#include "sim/tables/weapon_shots.h"

#include "common/errors.h"
#include "lockstep/math/fixed_math.h"
#include "lockstep/physics/physics.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/create_container.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/model_container.h"
#include "sim/model/movable.h"
#include "sim/model/obstacle.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/neighbours.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/weapon_config.h"

namespace sim {
namespace {

bool StopsShot(ThreadFrameView f, const HitRecord3D& hit, int32_t flag) {
    if (hit.StaticIndex >= 0) return StaticColliderConfig::IsResist(hit.StaticIndex);
    if (f->Has<Bullet>(hit.Entity)) return false;
    const Obstacle* obstacle = f->TryGet<Obstacle>(hit.Entity);
    if (obstacle && obstacle->type != ObstacleType::Wall) return false;
    const FactorExcludeCollision* exclude = f->TryGet<FactorExcludeCollision>(hit.Entity);
    return !(exclude && exclude->Enabled && (exclude->Flag == 0 || exclude->Flag == flag));
}

} // namespace

FixedNum WeaponShots::GetRange(ThreadFrameView f, int32_t flag, FixedVector3 start, FixedNum range,
                               FixedVector2 direction, FixedNum width) {
    FixedNum half = FixedNum::FromRaw(width.Raw / 2);
    const FixedVector3 origins[] = {start, start + FixedVector3{-direction.Y, 0, direction.X}.Normalized() * half,
                                    start + FixedVector3{direction.Y, 0, -direction.X}.Normalized() * half};
    static thread_local HitList3D hits;
    FixedNum result = range;
    for (int i = 0; i < (WeaponConfig::IsSingleRay() ? 1 : 3); ++i) {
        FixedVector3 end = origins[i] + FromXZ(direction) * range;
        hits.Reset();
        f->Context().Physics().LineCast(*f, origins[i], end, hits);
        hits.SortByDistanceTo(start);
        for (const HitRecord3D& hit : hits) {
            if (!StopsShot(f, hit, flag)) continue;
            end = hit.Point;
            break;
        }
        result = Min(result, Distance(origins[i], end));
    }
    return result;
}

FixedVector2 WeaponShots::GetBulletPreV2(ThreadFrameView f, EntityHandle shooter) {
    const Movable* movable = f->TryGet<Movable>(shooter);
    return movable ? movable->MoveDirection.XZ() * movable->Distance * WeaponConfig::BulletPreRatio1 : FixedVector2();
}

FixedVector2 WeaponShots::ForecastAttack(ThreadFrameView f, FixedVector2 point, EntityHandle target, FixedNum speed,
                                         FixedVector2 dir) {
    const Pose3D* pose = f->TryGet<Pose3D>(target);
    const Movable* movable = f->TryGet<Movable>(target);
    if (!pose || !movable) return dir;
    FixedVector2 moveDir = movable->Move.Normalized();
    FixedVector2 way = pose->Position.XZ() - point, toTarget = way.Normalized();
    if (movable->MoveSpeed == 0) return toTarget;
    FixedNum angle = FixedMath::Angle(moveDir, toTarget);
    if (angle == 0 || angle == 180) return toTarget;

    int32_t perSecond = CombatUtils::GetFrameValBySecond(speed);
    FixedNum ratio = movable->MoveSpeed * FixedMath::Sin(angle * FixedMath::DegToRad()) / perSecond;
    if (ratio > 1 || ratio < -1) return toTarget; // it is too fast to be met
    FixedNum lead = FixedMath::Asin(ratio) * FixedMath::RadToDeg();
    FixedVector2 a = CombatUtils::GetDirection(lead, toTarget), b = CombatUtils::GetDirection(-lead, toTarget);
    FixedVector2 ahead = (moveDir + way).Normalized();
    return FixedMath::Angle(ahead, a) > FixedMath::Angle(ahead, b) ? b : a;
}

FixedVector2 WeaponShots::ForecastBulletAttack(ThreadFrameView f, EntityHandle shooter, EntityHandle target,
                                               FixedVector2 dir) {
    if (!shooter || !target) return dir;
    WeaponInst weapon = WeaponUtils::Weapon(f, shooter);
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    FixedVector3 offset =
        AvatarConfig::GetLaunchPoint(f->Get<Avatar>(shooter).AvatarId, weapon.WeaponId) + data.LaunchPoint;
    FixedVector2 point = f->Get<Pose3D>(shooter).TransformPoint(offset).XZ() + GetBulletPreV2(f, shooter);
    return ForecastAttack(f, point, target, weapon.BulletSpeed, dir);
}

} // namespace sim
