#include "sim/combat/bullet_main_system.h"

#include "sim/actors/movement_main_system.h"
#include "sim/combat/combat_signals_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/kda_record_system.h"
#include "sim/combat/weapon_shots.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/bullet.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/systems.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/simple_frame.h"

namespace sim::BulletMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Bullet* Bullet;
    BulletHit* Hit;
};

void NotifyView(Frame& frame, const Filter& filter, EntityHandle other, FixedVector3 position) {
    EntityCommandBufferSystem::PushEvent<EventBulletEvent>(frame, filter.Entity, Bool32(false), *filter.Bullet,
                                                           filter.Bullet->Initiator, other, position);
}

// Removes the bullet if it is in a zone that deletes projectiles.
bool CheckDeleteZone(Frame& frame, const Filter& filter, int32_t flag) {
    FixedVector3 position = filter.Pose->Position;
    DeleteFlyerData zone = InteractionUtils::InDeleteZone(frame, flag, position);
    if (zone.InstId == 0) return false;
    filter.Bullet->IsBeingDeleted = true;
    SdBulletRemoveEvent::ExecuteEvent(frame, filter.Bullet->Initiator, filter.Entity);
    OnDeleteFlyerEvent::ExecuteEvent(frame, zone.Initiator, filter.Entity, position, zone);
    NotifyView(frame, filter, {}, position);
    CommonUtils::Remove(frame, filter.Entity, {});
    return true;
}

void HitTarget(Frame& frame, const Filter& filter, EntityHandle target) {
    const Bullet& bullet = *filter.Bullet;
    if (!bullet.CauseHarm || KdaRecordSystem::CheckRepetitionHarm(frame, target, bullet.Initiator, bullet.HarmKey))
        return;
    CombatUtils::ReceiveDamage(frame, target, bullet.HarmInfo, bullet.HarmDuration, bullet.HarmKey);
    MovementMainSystem::Repel(frame, target, bullet.MoveDirection.Normalized(), bullet.RepelForce, 0);
    CombatSignalsUtils::OnBulletHit(frame, filter.Entity, target);
    SdBeingHitEvent::ExecuteEvent(frame, filter.Entity, target);
}

void HitTargets(Frame& frame, const Filter& filter, FrameList<EntityHandle> targets) {
    Bullet& bullet = *filter.Bullet;
    {
        ProfilerScope scope("BulletMainSystem HitTarget");
        bullet.RemoveType = ProjectileRemoveType::Hit;
        bullet.HarmInfo = CombatUtils::UpdateHarmInfo(frame, bullet.HarmInfo, UseState::Receive);
        for (int i = 0; i < targets.Count(); ++i) {
            EntityHandle target = targets[i];
            HitTarget(frame, filter, target);
            NotifyView(frame, filter, target, filter.Hit->HitPoint);
        }
    }
    if (bullet.CauseHarm) KdaRecordSystem::AddWeaponHit(frame, bullet.Initiator, bullet.WeaponId);
    ProfilerScope scope("BulletMainSystem Hit");
    SdBulletHitEvent::ExecuteEvent(frame, filter.Entity);
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("BulletMainSystem") {
        HandleAdded<BulletHit>([](Frame& frame, EntityHandle, BulletHit& hit) { frame.Allocate(hit.HitTargets, 8); });
        HandleRemoved<BulletHit>([](Frame& frame, EntityHandle, BulletHit& hit) { frame.Free(hit.HitTargets); });
    }

    void Update(Frame& frame, Filter& filter) override {
        if (CommonUtils::IsRemove(frame, filter.Entity)) return;
        int32_t flag = SquadUtils::Flag(frame, filter.Bullet->Initiator);
        if (CheckDeleteZone(frame, filter, flag)) return;
        filter.Pose->Position = filter.Bullet->TempPoint;
        SimpleFrameUtils::InsertPose(frame, filter.Entity);

        FrameList<EntityHandle> targets = frame.Resolve(filter.Hit->HitTargets);
        bool hasHit = targets.Count() > 0;
        if (hasHit) {
            if (CheckDeleteZone(frame, filter, flag)) return;
            HitTargets(frame, filter, targets);
        }
        if (!filter.Hit->IsRemove) return;
        ProfilerScope scope("BulletMainSystem Remove");
        if (!hasHit) {
            SdBulletHitEvent::ExecuteEvent(frame, filter.Entity);
            NotifyView(frame, filter, {}, filter.Pose->Position);
        }
        SdBulletRemoveEvent::ExecuteEvent(frame, filter.Bullet->Initiator, filter.Entity);
        CommonUtils::Remove(frame, filter.Entity, {});
    }
};

} // namespace

void GenerateBullet(Frame& frame, const BulletRequest& request) {
    BulletRequest copy = request;
    copy.IsNodeCreate = true;
    WeaponShots::GenerateBullet(frame, copy);
}

void GenerateBullet(ThreadFrameView frame, const BulletRequest& request) {
    CreateBulletContainer* pending = frame->TryGet<CreateBulletContainer>(request.Shooter);
    if (!pending || pending->NeedCreate) return;
    pending->NeedCreate = true;
    pending->WeaponId = request.WeaponId;
    pending->BulletId = request.BulletId;
    pending->Index = request.Index;
    pending->Speed = request.Speed;
    pending->Width = request.Width;
    pending->RepelForce = request.RepelForce;
    pending->HarmInfo = request.HarmInfo;
    pending->Angle = request.Angle;
    pending->Direction = request.Direction;
    pending->Point = request.StartPoint;
    pending->IsPenetrate = request.IsPenetrate;
    pending->IsPenetrateWall = request.IsPenetrateWall;
    pending->RayNum = std::clamp(request.RayNum, 1, Bullet::MaxRays);
    pending->HarmKey = request.HarmKey;
    pending->Range = request.Range;
    pending->IsCauseHarm = request.CauseHarm;
    pending->GraphId = request.BulletGraphId;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::BulletMainSystem
