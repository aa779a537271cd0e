#include <algorithm>

#include "sim/graphs/events_plain.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/bullet.h"
#include "sim/model/frame.h"
#include "sim/model/missile.h"
#include "sim/model/tactical_prop.h"
#include "sim/model/turret.h"

// State-graph events for bullets, missiles, thrown props and turrets: for their own graphs and those of their
// initiators.
namespace sim {
namespace nodes {
namespace {

FrameList<EntityHandle> HitTargetsOf(Frame& frame, EntityHandle bullet) {
    const auto* hit = frame.TryGet<BulletHit>(bullet);
    return hit ? frame.Resolve(hit->HitTargets) : FrameList<EntityHandle>();
}
void CopyTo(const SdOut<SdPortList>& port, const FrameList<EntityHandle>& entities) {
    if (port) port->Fill<EntityHandle>().assign(entities.begin(), entities.end());
}

struct SdBulletHitEvent : SdEvent {
    SdOut<SdPortEntity> Initiator;
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortInt> HarmKey;
    SdOut<SdPortList> Entities;
    SdOut<SdPortInt> Count;
    SD_NODE(SdBulletHitEvent, SdEvent, Initiator, HarmInfo, HarmKey, Entities, Count)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdBulletHitEvent Execute");
        const auto& bullet = context.F.Get<Bullet>(context.Entity);
        Initiator = bullet.Initiator;
        HarmInfo = bullet.HarmInfo;
        HarmKey = bullet.HarmKey;
        FrameList<EntityHandle> targets = HitTargetsOf(context.F, context.Entity);
        CopyTo(Entities, targets);
        Count = targets.Count();
        return SdEvent::Execute(context);
    }
};

struct SdBulletRemoveEvent : SdEvent {
    int32_t bulletId = 0;
    SdIn<SdPortInt> InputBulletId;
    SdOut<SdPortEntity> BulletEntity;
    SdLink Hit;
    SdOut<SdPortList> Entities;
    SdLink Out, HitWall, BeingDelete;
    SD_NODE(SdBulletRemoveEvent, SdEvent, bulletId, InputBulletId, BulletEntity, Hit, Entities, Out, HitWall,
            BeingDelete)
    EntityHandle Removed;

    SdLink Execute(const SdContext& context) override {
        Bullet bullet = context.F.Get<Bullet>(Removed);
        BulletEntity = Removed;
        if (bullet.IsBeingDeleted) {
            BeingDelete.Execute(context);
        } else {
            FrameList<EntityHandle> targets = HitTargetsOf(context.F, Removed);
            CopyTo(Entities, targets);
            (targets.Empty() ? Out : Hit).Execute(context);
            if (bullet.HitWall) HitWall.Execute(context);
        }
        return SdEvent::Execute(context);
    }
};

struct SdConsumePlayerPenetrateBulletEvent : SdEvent {
    SdOut<SdPortInt> OutVal;
    SD_NODE(SdConsumePlayerPenetrateBulletEvent, SdEvent, OutVal)
};
struct SdConsumeWallPenetrateBulletEvent : SdEvent {
    SdOut<SdPortInt> OutVal;
    SD_NODE(SdConsumeWallPenetrateBulletEvent, SdEvent, OutVal)
};

struct SdMissileFindTargetEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SD_NODE(SdMissileFindTargetEvent, SdEvent, Target)
};
struct SdMissileLostTargetEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SD_NODE(SdMissileLostTargetEvent, SdEvent, Target)
};
struct SdMissileBlastEvent : SdEvent {
    SdOut<SdPortEntity> Initiator;
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SD_NODE(SdMissileBlastEvent, SdEvent, Initiator, HarmInfo)
};

// tacId 0 matches every prop. The outputs are set for every prop, even if tacId doesn't match.
struct OnSdUseTacEvent : SdEvent {
    int32_t tacId = 0;
    SdOut<SdPortV3> Position, Forward;
    SdOut<SdPortInt> volLeft;
    SdOut<SdPortEntity> entity;
    SD_NODE(OnSdUseTacEvent, SdEvent, tacId, Position, Forward, volLeft, entity)
    int32_t Used = 0;
    SdLink Execute(const SdContext& context) override {
        return tacId == 0 || tacId == Used ? SdEvent::Execute(context) : SdLink();
    }
};

struct SdTacLandingEvent : SdEvent {
    int32_t EffectTime = 10;     // ticks from the landing to Effect
    int32_t AttackDelay = 10;    // ticks from the landing to the first Attack
    int32_t AttackInterval = 30; // ticks
    SdLink Effect, Attack;
    SdOut<SdPortInt> CreateTime, LandingTime;
    SdOut<SdPortEntity> Initiator;
    SD_NODE(SdTacLandingEvent, SdEvent, EffectTime, AttackDelay, AttackInterval, Effect, Attack, CreateTime,
            LandingTime, Initiator)

    SdLink Execute(const SdContext& context) override {
        TacticalProp tac = context.F.Get<TacticalProp>(context.Entity);
        CreateTime = tac.CreateTime;
        LandingTime = tac.LandingTime;
        Initiator = tac.Initiator;
        int32_t landed = context.F.Number() - tac.LandingTime;
        int32_t attacking = landed - std::max(0, AttackDelay);
        if (landed == std::max(1, EffectTime)) Effect.Execute(context);
        if (attacking >= 0 && attacking % std::max(1, AttackInterval) == 0) Attack.Execute(context);
        return SdEvent::Execute(context);
    }
};
struct SdTacBlastEvent : SdEvent {
    SdOut<SdPortEntity> Initiator;
    SD_NODE(SdTacBlastEvent, SdEvent, Initiator)
};

struct SdTurretUpdateEvent : SdEvent {
    int32_t AttackInterval = 0; // ticks
    SdOut<SdPortEntity> Initiator;
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdLink Attack;
    SD_NODE(SdTurretUpdateEvent, SdEvent, AttackInterval, Initiator, HarmInfo, Attack)

    SdLink Execute(const SdContext& context) override {
        const auto& turret = context.F.Get<Turret>(context.Entity);
        Initiator = turret.Initiator;
        HarmInfo = turret.HarmInfo;
        if ((context.F.Number() - turret.CreateTime) % std::max(1, AttackInterval) == 0) Attack.Execute(context);
        return SdEvent::Execute(context);
    }
};

} // namespace
} // namespace nodes

void SdBulletHitEvent::ExecuteEvent(Frame& frame, EntityHandle bullet) {
    StateDevSystem::ExecuteEvent<nodes::SdBulletHitEvent>(frame, bullet);
}
void SdBulletRemoveEvent::ExecuteEvent(Frame& frame, EntityHandle initiator, EntityHandle bullet) {
    StateDevSystem::ExecuteEventIf<nodes::SdBulletRemoveEvent>(
        frame, initiator,
        [&](const auto& node) {
            const auto* removed = frame.TryGet<Bullet>(bullet);
            return removed && node.InputBulletId.Or(node.bulletId) == removed->BulletId;
        },
        [&](auto& node) { node.Removed = bullet; });
}
void SdConsumePlayerPenetrateBulletEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem SdConsumePlayerPenetrateBulletEvent");
    StateDevSystem::ExecuteEvent<nodes::SdConsumePlayerPenetrateBulletEvent>(
        frame, entity, [&](auto& node) { node.OutVal = ParamUtils::GetPlayerPenetrateBullet(frame, entity); });
}
void SdConsumeWallPenetrateBulletEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem SdConsumeWallPenetrateBulletEvent");
    StateDevSystem::ExecuteEvent<nodes::SdConsumeWallPenetrateBulletEvent>(
        frame, entity, [&](auto& node) { node.OutVal = ParamUtils::GetWallPenetrateBullet(frame, entity); });
}
void SdMissileFindTargetEvent::ExecuteEvent(Frame& frame, EntityHandle missile) {
    ProfilerScope scope("StateDevSystem Missile Find Target Event");
    StateDevSystem::ExecuteEvent<nodes::SdMissileFindTargetEvent>(
        frame, missile, [&](auto& node) { node.Target = frame.Get<Missile>(missile).FindTarget; });
}
void SdMissileLostTargetEvent::ExecuteEvent(Frame& frame, EntityHandle missile) {
    ProfilerScope scope("StateDevSystem Missile Lost Target Event");
    StateDevSystem::ExecuteEvent<nodes::SdMissileLostTargetEvent>(
        frame, missile, [&](auto& node) { node.Target = frame.Get<Missile>(missile).LostTarget; });
}
void SdMissileBlastEvent::ExecuteEvent(Frame& frame, EntityHandle missile) {
    ProfilerScope scope("StateDevSystem Missile Blast Event");
    StateDevSystem::ExecuteEvent<nodes::SdMissileBlastEvent>(frame, missile, [&](auto& node) {
        const auto& blasted = frame.Get<Missile>(missile);
        node.Initiator = blasted.Initiator;
        node.HarmInfo = blasted.HarmInfo;
    });
}
void OnSdUseTacEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t id, FixedVector3 point,
                                   FixedVector3 forward, int32_t volLeft, EntityHandle createdEntity) {
    StateDevSystem::ExecuteEvent<nodes::OnSdUseTacEvent>(frame, entity, [&](auto& node) {
        node.Position = point;
        node.Forward = forward;
        node.volLeft = volLeft;
        node.entity = createdEntity;
        node.Used = id;
    });
}
void SdTacLandingEvent::ExecuteEvent(Frame& frame, EntityHandle tac) {
    ProfilerScope scope("StateDevSystem Tac Landing Event");
    StateDevSystem::ExecuteEvent<nodes::SdTacLandingEvent>(frame, tac);
}
void SdTacBlastEvent::ExecuteEvent(Frame& frame, EntityHandle tac) {
    ProfilerScope scope("StateDevSystem Tac Blast Event");
    StateDevSystem::ExecuteEvent<nodes::SdTacBlastEvent>(
        frame, tac, [&](auto& node) { node.Initiator = frame.Get<TacticalProp>(tac).Initiator; });
}
void SdTurretUpdateEvent::ExecuteEvent(Frame& frame, EntityHandle turret) {
    ProfilerScope scope("StateDevSystem TurretUpdate Event");
    StateDevSystem::ExecuteEvent<nodes::SdTurretUpdateEvent>(frame, turret);
}

} // namespace sim
