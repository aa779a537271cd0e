#include "sim/runtime/entity_command_buffer_system.h"

#include <tuple>

#include "sim/model/bullet.h"
#include "sim/model/effect.h"
#include "sim/model/event_buffers.h"
#include "sim/model/harm.h"
#include "sim/model/prop.h"
#include "sim/model/qrandom.h"
#include "sim/model/shake.h"
#include "sim/model/systems.h"

namespace sim {

namespace EntityCommandBufferSystem {
namespace {

constexpr std::string_view PushScopes[] = {
    "EntityCommandBufferSystem PushEvent",   "EntityCommandBufferSystem PushEvent 1",
    "EntityCommandBufferSystem PushEvent 2", "EntityCommandBufferSystem PushEvent 3",
    "EntityCommandBufferSystem PushEvent 4", "EntityCommandBufferSystem PushEvent 5",
    "EntityCommandBufferSystem PushEvent 6",
};

template <class... P>
struct RecordOf : EventBuffers::Record {
    std::tuple<P...> Params;
};

// raise(frame, entity, params...), without captures, when the buffer is emptied.
template <class Fn, class... P>
void Store(ThreadFrameView frame, EntityHandle entity, bool needsEntity, Fn, const P&... params) {
    ProfilerScope scope(PushScopes[sizeof...(P)]);
    auto raise = [](Frame& f, const EventBuffers::Record& record) {
        std::apply([&](const P&... p) { Fn()(f, record.Entity, p...); },
                   static_cast<const RecordOf<P...>&>(record).Params);
    };
    frame->Context().PushedEvents().Push(frame.ThreadIndex, RecordOf<P...>{{raise, entity, needsEntity}, {params...}});
}

// Where a number appears on the screen.
FixedNum DrawFor(Frame& frame, EntityHandle entity) {
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    return random ? random->Next() : FixedNum();
}

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("EntityCommandBufferSystem") {}
    void Update(Frame& frame) override { ExecuteEntityEventCommandBuffers(frame); }
};

} // namespace

template <class Event, class... Fields, Event* (FrameEvents::*Raiser)(const EntityHandle&, const Fields&...) const>
void AsRaised<Raiser>::Push(ThreadFrameView frame, EntityHandle entity, const Fields&... fields) {
    Store(
        frame, entity, true, [](Frame& f, EntityHandle e, const Fields&... p) { (f.Events.*Raiser)(e, p...); },
        fields...);
}
#define SIM_BUFFERED(Name) template struct AsRaised<&FrameEvents::Name>;
SIM_BUFFERED_EVENTS(SIM_BUFFERED)
#undef SIM_BUFFERED

void Buffered<EventAvatarPropertyChange>::Push(ThreadFrameView frame, EntityHandle entity, EntityHandle target,
                                               RecoverType type, int32_t val, Bool32 isExtra, HarmSource harmSource,
                                               RecoverSource recoverSource) {
    auto raise = [](Frame& f, EntityHandle e, EntityHandle target, RecoverType type, int32_t val, Bool32 isExtra,
                    HarmSource harm, RecoverSource recover) {
        f.Events.AvatarPropertyChange(e, target, type, val, isExtra, DrawFor(f, e), harm, recover);
    };
    Store(frame, entity, true, raise, target, type, val, isExtra, harmSource, recoverSource);
}
void Buffered<EventBulletEvent>::Push(ThreadFrameView frame, EntityHandle entity, Bool32 isAdd, const Bullet& bullet,
                                      EntityHandle initiator, EntityHandle other, const FixedVector3& position) {
    auto raise = [](Frame& f, EntityHandle e, Bool32 isAdd, const Bullet& bullet, EntityHandle initiator,
                    EntityHandle other, const FixedVector3& position) {
        f.Events.BulletEvent(isAdd, e, bullet, initiator, other, position);
    };
    Store(frame, entity, true, raise, isAdd, bullet, initiator, other, position);
}
void Buffered<EventOnTeleportTrigger>::Push(ThreadFrameView frame, EntityHandle entity, int32_t teleportId) {
    Store(
        frame, entity, false, [](Frame& f, EntityHandle, int32_t id) { f.Events.OnTeleportTrigger(id); }, teleportId);
}
void Buffered<EventOnMachineTrigger>::Push(ThreadFrameView frame, EntityHandle entity, int32_t machineId) {
    Store(
        frame, entity, false, [](Frame& f, EntityHandle, int32_t id) { f.Events.OnMachineTrigger(id); }, machineId);
}
void Buffered<EventOnBoxOpen>::Push(ThreadFrameView frame, EntityHandle entity, int32_t instId) {
    Store(
        frame, entity, false, [](Frame& f, EntityHandle, int32_t id) { f.Events.OnBoxOpen(id); }, instId);
}
void Buffered<EventOnNewbieLog>::Push(ThreadFrameView frame, EntityHandle entity, int32_t val) {
    Store(
        frame, entity, true, [](Frame& f, EntityHandle, int32_t val) { f.Events.OnNewbieLog(val); }, val);
}

void ExecuteEntityEventCommandBuffers(Frame& frame) { frame.Context().PushedEvents().RaiseAll(frame); }

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace EntityCommandBufferSystem
} // namespace sim
