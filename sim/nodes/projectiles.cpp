#include "sim/combat/bullet_main_system.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/input_system.h"
#include "sim/combat/missile_main_system.h"
#include "sim/combat/turret_main_system.h"
#include "sim/combat/weapon_shots.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/frame.h"
#include "sim/model/turret.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/prototype_config.h"

// Graph nodes that create and remove bullets, missiles and turrets.
namespace sim::nodes {
namespace {

// World position of a muzzle offset, given in the entity's local space. Stops at walls unless isPenetrateWall.
FixedVector3 PointOf(const SdContext& context, EntityHandle entity, FixedVector3 offset, bool isPenetrateWall) {
    const Pose3D& pose = context.F.Get<Pose3D>(entity);
    FixedVector3 muzzle = CombatUtils::TransformPoint(pose.Position, offset, pose.EulerAngles());
    return isPenetrateWall ? muzzle : WeaponShots::GetStart(context.F, pose.Position, muzzle);
}

struct SdCreateMissile : SdAction {
    int32_t ModelId = 0;
    FixedNum Radius = FixedNum::Half();
    FixedNum Distance = 5; // range of the target search
    SdIn<SdPortEntity> Source;
    SdNeeded<SdPortInt> Heath;
    SdIn<SdPortInt> InvincibleTime; // ticks before it begins to steer
    SdIn<SdPortV2> Direction;       // default: the direction that the source faces
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdIn<SdPortV3> LaunchPoint;               // in the source's local space
    FixedNum InitialSpeed = FixedNum::Half(); // all speeds are per tick
    FixedNum MaxSpeed = FixedNum::Half();
    FixedNum Acc = FixedNum::Half();
    int32_t Lifetime = 90; // in ticks
    int32_t Interval = 3;  // ticks between steering steps
    FixedNum Angle = 3;    // largest turn per steering step, in degrees
    bool AutoFindTarget = false;
    bool WallPenetrate = false;
    SdIn<SdPortInt> InputFindTargetDelayTick;
    int32_t FindTargetDelayTick = 0;
    SdIn<SdPortInt> InputGraphId;
    int32_t GraphId = 0; // state graph that runs on the missile
    SD_NODE(SdCreateMissile, SdAction, ModelId, Radius, Distance, Source, Heath, InvincibleTime, Direction, HarmInfo,
            LaunchPoint, InitialSpeed, MaxSpeed, Acc, Lifetime, Interval, Angle, AutoFindTarget, WallPenetrate,
            InputFindTargetDelayTick, FindTargetDelayTick, InputGraphId, GraphId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateMissile Execute");
        EntityHandle source = Source.Or(context.Entity);
        FixedVector2 direction = Direction.Value();
        bool isGiven = InputSystem::IsGiven(direction);

        MissileRequest request;
        request.Initiator = source;
        request.Point = PointOf(context, source, LaunchPoint.Value(), WallPenetrate);
        request.Direction = isGiven ? direction.Normalized() : TransformUtils::Forward(context.F, source);
        request.HarmInfo = HarmInfo.Value();
        request.Radius = Radius;
        request.Distance = Distance;
        request.InvincibleTime = InvincibleTime.Value();
        request.InitialSpeed = InitialSpeed;
        request.Acc = Acc;
        request.MaxSpeed = MaxSpeed;
        request.Lifetime = Lifetime;
        request.Interval = Interval;
        request.Angle = Angle;
        request.AutoFindTarget = AutoFindTarget;
        request.WallPenetrate = WallPenetrate;
        request.ModelId = ModelId;
        request.Health = Heath.Value();
        request.FindTargetDelayTick = InputFindTargetDelayTick.Or(FindTargetDelayTick);
        request.GraphId = InputGraphId.Or(GraphId);
        MissileMainSystem::GenerateMissile(context.F, request);
    }
};

struct SdCreateTurret : SdAction {
    SdIn<SdPortEntity> Source;
    SdIn<SdPortInt> StartTime; // ticks until it becomes active
    SdIn<SdPortInt> Heath;
    SdIn<SdPortInt> Armor;
    SdIn<SdPortV2> Position; // default: the source's position
    SdIn<SdPortV2> Direction;
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdNeeded<SdPortFP> ExploderDistance;
    SdNeeded<SdPortInt> LiftTime; // lifetime in ticks
    SdIn<SdPortInt> InputGraphId;
    int32_t GraphId = 0; // state graph that runs on the turret
    SD_NODE(SdCreateTurret, SdAction, Source, StartTime, Heath, Armor, Position, Direction, HarmInfo, ExploderDistance,
            LiftTime, InputGraphId, GraphId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateTurret Execute");
        EntityHandle source = Source.Or(context.Entity);
        TurretRequest request;
        request.Initiator = source;
        request.StartTime = StartTime.Value();
        request.HarmInfo = HarmInfo.Value();
        request.ExploderDistance = ExploderDistance.Value();
        request.Lifetime = LiftTime.Value();
        request.Health = Heath.Or(100);
        request.Armor = Armor.Value();
        request.Point = FromXZ(Position ? Position.Value() : context.F.Get<Pose3D>(source).Position.XZ(),
                               PrototypeConfig::GetModelLimitY());
        request.Direction = Direction ? Direction.Value() : TransformUtils::Forward(context.F, source);
        request.GraphId = InputGraphId.Or(GraphId);
        TurretMainSystem::GenerateTurret(context.F, request);
    }
};

struct SdCreateBullet : SdAction {
    int32_t WeaponId = 0;
    int32_t BulletId = 0; // 0 is an error
    int32_t BulletGraphId = 0;
    FixedNum RepelForce;
    bool IsPenetrate = false;
    bool IsPenetrateWall = false;
    bool IsPenetrateNPC = false;
    bool IsPenetrateDamageable = false;
    bool IsCauseHarm = false;
    SdIn<SdPortEntity> HarmSource; // entity that is credited for the damage
    SdIn<SdPortEntity> Source;     // entity from which the bullet is fired
    SdIn<SdPortEntity> Target;     // takes precedence over Direction
    SdIn<SdPortV3> LaunchPoint;    // in the source's local space
    SdIn<SdPortFP> BulletSpeed;    // distance per tick
    SdIn<SdPortFP> BulletWidth;
    SdIn<SdPortFP> BulletRange;
    SdIn<SdPortInt> RayNum;
    SdIn<SdPortV2> Direction;
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortV2> BackDirection;
    SdIn<SdPortInt> InputWeaponId;
    SdIn<SdPortInt> InputBulletId;
    SD_NODE(SdCreateBullet, SdAction, WeaponId, BulletId, BulletGraphId, RepelForce, IsPenetrate, IsPenetrateWall,
            IsPenetrateNPC, IsPenetrateDamageable, IsCauseHarm, HarmSource, Source, Target, LaunchPoint, BulletSpeed,
            BulletWidth, BulletRange, RayNum, Direction, HarmInfo, BackDirection, InputWeaponId, InputBulletId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateBullet Execute");
        EntityHandle source = Source.Or(context.Entity);
        BulletRequest request;
        request.Shooter = HarmSource.Or(context.Entity);
        request.WeaponId = InputWeaponId.Or(WeaponId);
        request.BulletId = InputBulletId.Or(BulletId);
        request.Index = -1;
        request.Speed = BulletSpeed.Or(10);
        request.Width = BulletWidth.Or(FixedNum::Half());
        request.RepelForce = RepelForce;
        request.HarmInfo = HarmInfo.Value();
        request.StartPoint = PointOf(context, source, LaunchPoint.Value(), IsPenetrateWall);
        request.Direction = Aim(context, source, request.StartPoint, request.Speed).Normalized();
        request.IsPenetrate = IsPenetrate;
        request.HarmKey = context.F.Number();
        request.Range = BulletRange.Or(3);
        request.BulletGraphId = BulletGraphId;
        request.CauseHarm = IsCauseHarm;
        request.IsPenetrateWall = IsPenetrateWall;
        request.IsPenetrateNpc = IsPenetrateNPC;
        request.IsPenetrateDamageable = IsPenetrateDamageable;
        request.RayNum = RayNum.Or(1);
        BulletMainSystem::GenerateBullet(context.F, request);
        BackDirection = request.Direction;
    }

    FixedVector2 Aim(const SdContext& context, EntityHandle source, FixedVector3 point, FixedNum speed) const {
        FixedVector2 direction = Direction ? Direction.Value() : TransformUtils::Forward(context.F, source);
        EntityHandle target = Target.Value();
        if (!target) return direction;
        if (context.F.Has<Avatar>(target))
            return WeaponShots::ForecastAttack(context.F, point.XZ(), target, speed, direction);
        return (context.F.Get<Pose3D>(target).Position - point).Normalized().XZ();
    }
};

struct SdRemoveBullet : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdRemoveBullet, SdAction, Target)

    void Do(const SdContext& context) override {
        if (BulletHit* hit = context.F.TryGet<BulletHit>(Target.OrIfNone(context.Entity))) hit->IsRemove = true;
    }
};

struct SdRemoveTurret : SdAction {
    SdIn<SdPortEntity> Target; // entity whose turrets are removed
    SD_NODE(SdRemoveTurret, SdAction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveTurret Execute");
        EntityHandle owner = Target.Or(context.Entity);
        for (auto [entity, turret] : context.F.All<Turret>())
            if (turret->Initiator == owner) turret->IsBlast = true;
    }
};

} // namespace
} // namespace sim::nodes
