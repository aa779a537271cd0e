#pragma once
#include "sim/model/core.h"
#include "sim/model/frame_events.h"

// The road by which most view events leave the simulation, from worker slices too: pushed during the tick, raised near
// its end on the simulation thread, in the order of the pushes. Between ticks nothing waits here.
//     EntityCommandBufferSystem::PushEvent<EventTriggerSwitch>(frame, entity, weaponId);
namespace sim::EntityCommandBufferSystem {

template <class Event>
struct Buffered; // declared for the events that take this road
#define SIM_BUFFERED(Name, ...)                                                       \
    template <>                                                                       \
    struct Buffered<Event##Name> {                                                    \
        static void Push(int thread, EntityHandle entity __VA_OPT__(, ) __VA_ARGS__); \
    };
SIM_BUFFERED(TriggerAttack, int32_t weaponId)
SIM_BUFFERED(TriggerThrow, int32_t propId, FixedNum distance)
SIM_BUFFERED(TriggerSwitch, int32_t weaponId)
SIM_BUFFERED(AbilityEnd, int32_t abilityId)
SIM_BUFFERED(EffectEvent, EffectEventType eventType, const sim::EffectInst& effectInst, int32_t followType,
             EffectVisibleType visibleType, EntityHandle target)
SIM_BUFFERED(WarnEffect, const sim::EffectInst& effectInst, const FixedVector3& scale, FixedNum duration)
SIM_BUFFERED(PropChange, PropType type, int32_t val, int32_t propId)
SIM_BUFFERED(SwitchWeapon, int32_t weaponId, int32_t previousId)
SIM_BUFFERED(CombatFsmChange, CombatState state, CombatState previousState, FixedNum rNG)
SIM_BUFFERED(AvatarPropertyChange, EntityHandle target, RecoverType type, int32_t val, Bool32 isExtra,
             sim::HarmSource harmSource, sim::RecoverSource recoverSource)
SIM_BUFFERED(BulletEvent, Bool32 isAdd, const sim::Bullet& bullet, EntityHandle initiator, EntityHandle other,
             const FixedVector3& position)
SIM_BUFFERED(ConsumeBullet)
SIM_BUFFERED(SelectProp, int32_t propId, int32_t count)
SIM_BUFFERED(PickPropStart)
SIM_BUFFERED(SelectPropFail, int32_t nodeId, int32_t instId)
SIM_BUFFERED(ThrowingProp, int32_t propId, FixedNum distance)
SIM_BUFFERED(Transfer, const FixedVector3& point)
SIM_BUFFERED(ChangeAbility, int32_t abilityId)
SIM_BUFFERED(AnimatorEvent, int32_t anId, int32_t type, FixedNum val, Bool32 isClose)
SIM_BUFFERED(OtherAttackEvent, EntityHandle target)
SIM_BUFFERED(UIEvent, int32_t key)
SIM_BUFFERED(TriggerEffect, int32_t effId, Bool32 enable)
SIM_BUFFERED(TriggerAnimator, int32_t animId, int32_t paramIndex, FixedNum paramValue)
SIM_BUFFERED(TriggerAnimation, int32_t animId, int32_t animIndex, Bool32 stopAtEnd)
SIM_BUFFERED(TriggerVibration, VibrateParam param, VibrateType type, FixedNum intensity, FixedNum sharpness,
             FixedNum duration)
SIM_BUFFERED(TriggerCameraShake, sim::ShakeReceiver shakeReceiver, const FixedVector3& shakePos, FixedNum shakeRange,
             const sim::ShakeInfo& shakeInfo)
SIM_BUFFERED(CauseHarm, const sim::HarmInfo& harmInfo)
SIM_BUFFERED(FallingPropItem, const sim::EffectInst& effectInst, int32_t startTime, int32_t time,
             const FixedVector3& startPoint, const FixedVector3& endPoint, const PropDistributeData& propInfo)
SIM_BUFFERED(ReloadBullet, int32_t index)
SIM_BUFFERED(ShowBattle)
SIM_BUFFERED(OnBattleChange)
SIM_BUFFERED(OnTeleportTrigger, int32_t teleportId)
SIM_BUFFERED(OnAttack)
SIM_BUFFERED(OnMachineTrigger, int32_t machineId)
SIM_BUFFERED(OnUseCacheCommand, int32_t number)
SIM_BUFFERED(OnBoxOpen, int32_t instId)
SIM_BUFFERED(OnStealProp, const sim::EffectInst& effectInst, const FixedVector3& targetPos)
SIM_BUFFERED(OnHitTarget, EntityHandle target)
SIM_BUFFERED(OnPropGet, int32_t propId, int32_t val)
SIM_BUFFERED(OnKillNpc, Bool32 isBoss)
SIM_BUFFERED(OnHarmLog, EntityHandle target, sim::HarmSource harmSource, int32_t val)
SIM_BUFFERED(OnRecoverLog, int32_t val)
SIM_BUFFERED(OnNewbieLog, int32_t val)
#undef SIM_BUFFERED

// An event whose entity is gone when the buffer is emptied is dropped, except those of teleports, machines and boxes,
// which are pushed with no entity.
template <class Event, class... Args>
void PushEvent(ThreadFrameView frame, EntityHandle entity, const Args&... args) {
    Buffered<Event>::Push(frame.ThreadIndex, entity, args...);
}

void ExecuteEntityEventCommandBuffers(Frame& frame);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::EntityCommandBufferSystem
