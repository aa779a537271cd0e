#include "sim/graphs/events_plain.h"
#include "sim/model/ai_agent.h"
#include "sim/model/bullet.h"
#include "sim/model/frame.h"
#include "sim/model/weapon.h"

// State-graph events for attacks and hits, on both sides, and for actions of bots and NPCs.
namespace sim {
namespace nodes {
namespace {

struct SdAttackEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SD_NODE(SdAttackEvent, SdEvent, Target)
};
struct SdPrepareAttackEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SdOut<SdPortObj<AIEvent>> AttackType;
    SD_NODE(SdPrepareAttackEvent, SdEvent, Target, AttackType)
};
struct SdOnMeleeAttackEvent : SdEvent {
    SdOut<SdPortV2> Direction;
    SdOut<SdPortInt> WeaponId;
    SdOut<SdPortBool> OutIsChargeAttack;
    SD_NODE(SdOnMeleeAttackEvent, SdEvent, Direction, WeaponId, OutIsChargeAttack)
};
struct SdOnOtherAttackEvent : SdEvent {
    SdOut<SdPortEntity> Source;
    SdOut<SdPortObj<HarmInfo>> OutHarmInfo;
    SdOut<SdPortFP> OutRange, OutWidth, OutAngle;
    SdOut<SdPortV2> OutDirection;
    SdOut<SdPortV3> OutLaunchPoint;
    SdOut<SdPortFP> OutRepelForce;
    SdOut<SdPortInt> OutWeaponId;
    SdOut<SdPortBool> OutIsChargeAttack;
    SD_NODE(SdOnOtherAttackEvent, SdEvent, Source, OutHarmInfo, OutRange, OutWidth, OutAngle, OutDirection,
            OutLaunchPoint, OutRepelForce, OutWeaponId, OutIsChargeAttack)
};

struct SdHitEvent : SdEvent {
    bool IsCurrWeapon = false; // only hits of the weapon that is held now
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortEntity> HitTarget;
    SdOut<SdPortInt> WeaponId;
    SD_NODE(SdHitEvent, SdEvent, IsCurrWeapon, HarmInfo, HitTarget, WeaponId)
};
struct SdCommonHitEvent : SdEvent {
    SdOut<SdPortObj<HarmInfo>> OutHarmInfo;
    SdOut<SdPortEntity> OutTarget;
    SdOut<SdPortInt> OutWeaponId;
    SdOut<SdPortV2> OutDirection;
    SdLink BulletHit, MeleeHit, OutChargeAttack;
    SD_NODE(SdCommonHitEvent, SdEvent, OutHarmInfo, OutTarget, OutWeaponId, OutDirection, BulletHit, MeleeHit,
            OutChargeAttack)
    bool IsBullet = false, ChargeAttack = false;
    SdLink Execute(const SdContext& context) override {
        if (ChargeAttack) OutChargeAttack.Execute(context);
        (IsBullet ? BulletHit : MeleeHit).Execute(context);
        return SdEvent::Execute(context);
    }
};
struct SdMeleeHitEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SdOut<SdPortInt> WeaponId;
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortV2> Direction;
    SdLink ChargeAttack;
    SD_NODE(SdMeleeHitEvent, SdEvent, Target, WeaponId, HarmInfo, Direction, ChargeAttack)
    bool IsCharge = false;
    SdLink Execute(const SdContext& context) override {
        if (IsCharge) ChargeAttack.Execute(context);
        return SdEvent::Execute(context);
    }
};
struct SdBeingMeleeHitEvent : SdEvent {
    SdOut<SdPortEntity> OutSource;
    SdOut<SdPortInt> WeaponId;
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortV2> Direction;
    SdLink ChargeAttack;
    SD_NODE(SdBeingMeleeHitEvent, SdEvent, OutSource, WeaponId, HarmInfo, Direction, ChargeAttack)
    bool IsCharge = false;
    SdLink Execute(const SdContext& context) override {
        if (IsCharge) ChargeAttack.Execute(context);
        return SdEvent::Execute(context);
    }
};
struct SdBeingHitEvent : SdEvent {
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<sim::SdPortEntity> SdPortEntity; // the shooter
    SdOut<SdPortV2> Direction;
    SdOut<SdPortInt> WeaponId;
    SdOut<SdPortV3> StartPoint;
    SD_NODE(SdBeingHitEvent, SdEvent, HarmInfo, SdPortEntity, Direction, WeaponId, StartPoint)
};

struct SdCastSpellEvent : SdEvent {
    SdOut<SdPortEntity> Entity, Target;
    SdOut<SdPortV3> TargetPos;
    SD_NODE(SdCastSpellEvent, SdEvent, Entity, Target, TargetPos)
};
struct SdSpellObjEffectEvent : SdEvent {
    SdOut<SdPortEntity> Entity, Target;
    SdOut<SdPortV3> TargetPos;
    SD_NODE(SdSpellObjEffectEvent, SdEvent, Entity, Target, TargetPos)
};
struct SdThreatChanged : SdEvent {
    SdOut<SdPortEntity> Entity;
    SdOut<SdPortInt> Last, Count;
    SD_NODE(SdThreatChanged, SdEvent, Entity, Last, Count)
};

} // namespace
} // namespace nodes

void SdAttackEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle target) {
    ProfilerScope scope("StateDevSystem OnAttack Event");
    StateDevSystem::ExecuteEvent<nodes::SdAttackEvent>(frame, entity,
                                                       [&](auto& node) { node.Target = target ? target : entity; });
}
void SdPrepareAttackEvent::PrepareAttack(Frame& frame, EntityHandle entity, EntityHandle target, AIEvent aiEvent) {
    ProfilerScope scope("StateDevSystem PrepareAttack Event");
    StateDevSystem::ExecuteEvent<nodes::SdPrepareAttackEvent>(frame, entity, [&](auto& node) {
        node.Target = target ? target : entity;
        node.AttackType = aiEvent;
    });
}
void SdOnMeleeAttackEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t weaponId, FixedVector2 direction,
                                        bool isChargeAttack) {
    ProfilerScope scope("StateDevSystem Melee Attack Event");
    StateDevSystem::ExecuteEvent<nodes::SdOnMeleeAttackEvent>(frame, entity, [&](auto& node) {
        node.Direction = direction;
        node.WeaponId = weaponId;
        node.OutIsChargeAttack = isChargeAttack;
    });
}
void SdOnOtherAttackEvent::ExecuteEvent(Frame& frame, EntityHandle entity, FixedNum range, FixedNum angle,
                                        FixedNum width, FixedVector2 direction, HarmInfo harmInfo,
                                        FixedVector3 launchPoint, FixedNum repelForce, int32_t weaponId,
                                        bool isChargeAttack) {
    ProfilerScope scope("StateDevSystem Other Attack Event");
    StateDevSystem::ExecuteEvent<nodes::SdOnOtherAttackEvent>(frame, entity, [&](auto& node) {
        node.Source = entity;
        node.OutHarmInfo = harmInfo;
        node.OutRange = range;
        node.OutWidth = width;
        node.OutAngle = angle;
        node.OutDirection = direction;
        node.OutLaunchPoint = launchPoint;
        node.OutRepelForce = repelForce;
        node.OutWeaponId = weaponId;
        node.OutIsChargeAttack = isChargeAttack;
    });
}

void SdHitEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle target, EntityHandle projectile) {
    StateDevSystem::ExecuteEventIf<nodes::SdHitEvent>(
        frame, entity,
        [&](const auto& node) {
            const auto* bullet = frame.TryGet<Bullet>(projectile);
            const auto* weapons = frame.TryGet<WeaponContainer>(entity);
            return bullet && (!node.IsCurrWeapon || (weapons && weapons->CurIndex == bullet->WeaponIndex));
        },
        [&](auto& node) {
            node.WeaponId = WeaponUtils::Weapon(frame, entity).WeaponId;
            node.HitTarget = target;
            node.HarmInfo = frame.Get<Bullet>(projectile).HarmInfo;
        });
}
void SdCommonHitEvent::ExecuteEvent(Frame& frame, EntityHandle entity, bool isBullet, EntityHandle target,
                                    int32_t weaponId, bool chargeAttack, HarmInfo harmInfo, FixedVector2 direction) {
    StateDevSystem::ExecuteEvent<nodes::SdCommonHitEvent>(frame, entity, [&](auto& node) {
        node.OutHarmInfo = harmInfo;
        node.OutTarget = target;
        node.OutWeaponId = weaponId;
        node.OutDirection = direction;
        node.IsBullet = isBullet;
        node.ChargeAttack = chargeAttack;
    });
}
void SdMeleeHitEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle target, int32_t weaponId,
                                   bool chargeAttack, HarmInfo harmInfo, FixedVector2 direction) {
    StateDevSystem::ExecuteEvent<nodes::SdMeleeHitEvent>(frame, entity, [&](auto& node) {
        node.Target = target;
        node.WeaponId = weaponId;
        node.HarmInfo = harmInfo;
        node.Direction = direction;
        node.IsCharge = chargeAttack;
    });
}
void SdBeingMeleeHitEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle source, int32_t weaponId,
                                        bool chargeAttack, HarmInfo harmInfo, FixedVector2 direction) {
    StateDevSystem::ExecuteEvent<nodes::SdBeingMeleeHitEvent>(frame, entity, [&](auto& node) {
        node.OutSource = source;
        node.WeaponId = weaponId;
        node.HarmInfo = harmInfo;
        node.Direction = direction;
        node.IsCharge = chargeAttack;
    });
}
void SdBeingHitEvent::ExecuteEvent(Frame& frame, EntityHandle projectile, EntityHandle target) {
    ProfilerScope scope("StateDevSystem Being Bullet Hit Event");
    StateDevSystem::ExecuteEvent<nodes::SdBeingHitEvent>(frame, target, [&](auto& node) {
        const auto* bullet = frame.TryGet<Bullet>(projectile);
        if (!bullet) return;
        node.HarmInfo = bullet->HarmInfo;
        node.SdPortEntity = bullet->Initiator;
        node.Direction = bullet->MoveDirection;
        node.WeaponId = bullet->WeaponId;
        node.StartPoint = bullet->StartPoint;
    });
}

void SdCastSpellEvent::OnCastSpell(Frame& frame, EntityHandle entity, EntityHandle target, FixedVector3 targetPos) {
    ProfilerScope scope("StateDevSystem CastSpellEvent Event");
    StateDevSystem::ExecuteEvent<nodes::SdCastSpellEvent>(frame, entity, [&](auto& node) {
        node.Entity = entity;
        node.Target = target;
        node.TargetPos = targetPos;
    });
}
void SdSpellObjEffectEvent::OnSpellObjEffect(Frame& frame, EntityHandle entity, EntityHandle target,
                                             FixedVector3 targetPos) {
    ProfilerScope scope("StateDevSystem SpellObjEffectEvent Event");
    StateDevSystem::ExecuteEvent<nodes::SdSpellObjEffectEvent>(frame, entity, [&](auto& node) {
        node.Entity = entity;
        node.Target = target;
        node.TargetPos = targetPos;
    });
}
void SdThreatChanged::OnThreatChanged(Frame& frame, EntityHandle entity, int32_t last, int32_t count) {
    ProfilerScope scope("StateDevSystem ThreatChanged Event");
    StateDevSystem::ExecuteEvent<nodes::SdThreatChanged>(frame, entity, [&](auto& node) {
        node.Entity = entity;
        node.Last = last;
        node.Count = count;
    });
}

} // namespace sim
