#include "sim/combat/weapon_shots.h"

#include "common/errors.h"
#include "lockstep/math/fixed_math.h"
#include "lockstep/physics/physics.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/create_container.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/model_container.h"
#include "sim/model/movable.h"
#include "sim/model/obstacle.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/simple_frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_config.h"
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

// Whether a shot penetrates. If its weapon doesn't always do so, it uses up one of the shooter's penetrating bullets,
// if any are left.
bool Penetrates(Frame& f, EntityHandle shooter, bool always, int32_t (*charges)(ThreadFrameView, EntityHandle),
                int32_t (*change)(ThreadFrameView, EntityHandle, int32_t, bool), void (*tell)(Frame&, EntityHandle)) {
    if (always) return true;
    if (charges(f, shooter) < 1) return false;
    change(f, shooter, -1, true);
    tell(f, shooter);
    return true;
}

} // namespace

FixedVector3 WeaponShots::GetStart(ThreadFrameView f, FixedVector3 body, FixedVector3 muzzle) {
    constexpr FixedNum Before = FixedNum::FromRaw(3277); // 0.05: distance to a wall, so that raycasts from there hit it
    body.Y = muzzle.Y;
    if (body == muzzle) return muzzle;
    HitListLease hits(f);
    f->Context().Physics().LineCast(*f, body, muzzle, *hits, -1, QueryHitOptions::Statics);
    for (const HitRecord3D& hit : *hits) // nearest first
        if (StaticColliderConfig::IsResist(hit.StaticIndex))
            return body + (muzzle - body).Normalized() * Max(Distance(body, hit.Point) - Before, 0);
    return muzzle;
}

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
    FixedVector2 offset = pose->Position.XZ() - point, toTarget = offset.Normalized();
    if (movable->MoveSpeed == 0) return toTarget;
    FixedNum angle = FixedMath::Angle(moveDir, toTarget);
    if (angle == 0 || angle == 180) return toTarget;

    int32_t perSecond = CombatUtils::GetFrameValBySecond(speed);
    FixedNum ratio = movable->MoveSpeed * FixedMath::Sin(angle * FixedMath::DegToRad()) / perSecond;
    if (ratio > 1 || ratio < -1) return toTarget; // the target is too fast to be hit
    FixedNum lead = FixedMath::Asin(ratio) * FixedMath::RadToDeg();
    FixedVector2 a = CombatUtils::GetDirection(lead, toTarget), b = CombatUtils::GetDirection(-lead, toTarget);
    FixedVector2 ahead = (moveDir + offset).Normalized();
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

void WeaponShots::GenerateBullet(Frame& f, const BulletRequest& request) {
    // Determined first, since it may throw: nothing must be created or used up by then.
    int32_t bulletId = request.BulletId;
    if (bulletId == 0 && request.IsNodeCreate) throw common::Error("节点创建子弹必须指定子弹id");
    if (bulletId == 0) bulletId = PropConfig::GetPropDataById(request.WeaponId).SkinId;

    EntityHandle entity = f.Create(request.BulletGraphId == 0 ? PrototypeConfig::BulletPrototype
                                                              : PrototypeConfig::StateDevBulletPrototype);
    f.Get<Obstacle>(entity).Val = SquadUtils::Flag(f, request.Shooter);
    f.Get<ModelContainer>(entity).ModelId = request.WeaponId;
    CreateContainer created;
    created.Initiator = request.Shooter;
    created.Tick = f.Number();
    f.Set(entity, created);
    Bullet* bullet = f.TryGet<Bullet>(entity);
    if (!bullet) return;

    bullet->IsPenetrateWall =
        Penetrates(f, request.Shooter, request.IsPenetrateWall, ParamUtils::GetWallPenetrateBullet,
                   ParamUtils::ChangeWallPenetrateBullet, SdConsumeWallPenetrateBulletEvent::ExecuteEvent);
    bullet->IsPenetrate =
        Penetrates(f, request.Shooter, request.IsPenetrate, ParamUtils::GetPlayerPenetrateBullet,
                   ParamUtils::ChangePlayerPenetrateBullet, SdConsumePlayerPenetrateBulletEvent::ExecuteEvent);
    bullet->IsPenetrateNPC = request.IsPenetrateNpc;
    bullet->IsPenetrateDamageable = request.IsPenetrateDamageable;
    bullet->WeaponIndex = request.Index;
    bullet->HarmKey = request.HarmKey;
    bullet->CauseHarm = request.CauseHarm;
    bullet->RayNum = std::clamp(request.RayNum, 1, Bullet::MaxRays);
    bullet->WeaponId = request.WeaponId;
    bullet->IsNodeCreate = request.IsNodeCreate;
    bullet->BulletId = bulletId;
    bullet->Initiator = request.Shooter;
    bullet->Speed = request.Speed;
    bullet->Width = request.Width;
    bullet->Range = request.Range;
    bullet->RepelForce = request.RepelForce;
    bullet->HarmInfo = request.HarmInfo;
    bullet->StartPoint = bullet->TempPoint = request.StartPoint;
    bullet->RangeInst = -2;
    bullet->RemoveType = ProjectileRemoveType::OutOfRange;
    bullet->HarmDuration = (request.Range / request.Speed + FixedNum(3)).ToInt();
    if (const WeaponContainer* weapons = f.TryGet<WeaponContainer>(request.Shooter)) bullet->AimTime = weapons->AimTime;

    FixedVector2 flight = CombatUtils::GetDirection(request.Angle, request.Direction);
    bullet->WeaponDirection = request.Direction.Normalized();
    bullet->MoveDirection = flight.Normalized();
    TransformUtils::Rotation(f, entity, flight);
    f.Get<Pose3D>(entity).Position = request.StartPoint;

    if (request.BulletGraphId != 0) StateDevSystem::AddStateDev(f, entity, request.BulletGraphId, 0);
    EntityCommandBufferSystem::PushEvent<EventBulletEvent>(f, entity, Bool32(true), *bullet, request.Shooter,
                                                           EntityHandle(), request.StartPoint);
    SimpleFrameUtils::InsertPose(f, entity);
}

} // namespace sim
