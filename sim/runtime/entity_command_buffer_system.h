#pragma once
#include "sim/model/core.h"
#include "sim/model/frame_events.h"

// The road by which most view events leave the simulation, from worker slices too: pushed during the tick, raised near
// its end on the simulation thread, in the order of the pushes. Between ticks nothing waits here.
//     EntityCommandBufferSystem::PushEvent<EventTriggerSwitch>(frame, entity, weaponId);
namespace sim::EntityCommandBufferSystem {

// The events that take this road and say first whom they concern. What follows the entity is pushed as it is raised.
#define SIM_BUFFERED_EVENTS(X) \
    X(TriggerAttack)           \
    X(TriggerThrow)            \
    X(TriggerSwitch)           \
    X(AbilityEnd)              \
    X(EffectEvent)             \
    X(WarnEffect)              \
    X(PropChange)              \
    X(SwitchWeapon)            \
    X(CombatFsmChange)         \
    X(ConsumeBullet)           \
    X(SelectProp)              \
    X(PickPropStart)           \
    X(SelectPropFail)          \
    X(ThrowingProp)            \
    X(Transfer)                \
    X(ChangeAbility)           \
    X(AnimatorEvent)           \
    X(OtherAttackEvent)        \
    X(UIEvent)                 \
    X(TriggerEffect)           \
    X(TriggerAnimator)         \
    X(TriggerAnimation)        \
    X(TriggerVibration)        \
    X(TriggerCameraShake)      \
    X(CauseHarm)               \
    X(FallingPropItem)         \
    X(ReloadBullet)            \
    X(ShowBattle)              \
    X(OnBattleChange)          \
    X(OnAttack)                \
    X(OnUseCacheCommand)       \
    X(OnStealProp)             \
    X(OnHitTarget)             \
    X(OnPropGet)               \
    X(OnKillNpc)               \
    X(OnHarmLog)               \
    X(OnRecoverLog)

template <auto Raiser>
struct AsRaised;
template <class Event, class... Fields, Event* (FrameEvents::*Raiser)(const EntityHandle&, const Fields&...) const>
struct AsRaised<Raiser> {
    static void Push(ThreadFrameView frame, EntityHandle entity, const Fields&... fields);
};

template <class Event>
struct Buffered; // only for the events that take this road
#define SIM_BUFFERED(Name) \
    template <>            \
    struct Buffered<Event##Name> : AsRaised<&FrameEvents::Name> {};
SIM_BUFFERED_EVENTS(SIM_BUFFERED)
#undef SIM_BUFFERED

// Those that are raised with something more or less than was pushed.
#define SIM_BUFFERED(Name, ...)                                                                  \
    template <>                                                                                  \
    struct Buffered<Event##Name> {                                                               \
        static void Push(ThreadFrameView frame, EntityHandle entity __VA_OPT__(, ) __VA_ARGS__); \
    };
SIM_BUFFERED(AvatarPropertyChange, EntityHandle target, RecoverType type, int32_t val, Bool32 isExtra,
             HarmSource harmSource, RecoverSource recoverSource)
SIM_BUFFERED(BulletEvent, Bool32 isAdd, const Bullet& bullet, EntityHandle initiator, EntityHandle other,
             const FixedVector3& position)
SIM_BUFFERED(OnTeleportTrigger, int32_t teleportId)
SIM_BUFFERED(OnMachineTrigger, int32_t machineId)
SIM_BUFFERED(OnBoxOpen, int32_t instId)
SIM_BUFFERED(OnNewbieLog, int32_t val)
#undef SIM_BUFFERED

// An event whose entity is gone when the buffer is emptied is dropped, except those of teleports, machines and boxes,
// which are pushed with no entity.
template <class Event, class... Args>
void PushEvent(ThreadFrameView frame, EntityHandle entity, const Args&... args) {
    Buffered<Event>::Push(frame, entity, args...);
}

void ExecuteEntityEventCommandBuffers(Frame& frame);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::EntityCommandBufferSystem
