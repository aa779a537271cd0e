#pragma once
#include <tuple>

#include "sim/model/event_buffers.h"
#include "sim/model/frame.h"
#include "sim/model/frame_events.h"

// Buffer through which most view events leave the simulation; worker slices can use it, too. Events are pushed during
// the tick, and raised near its end on the simulation thread, in the order of the pushes. The buffer is empty between
// ticks.
//     EntityCommandBufferSystem::PushEvent<EventTriggerSwitch>(frame, entity, weaponId);
// The entity that the event concerns comes first, then the rest of the payload. Event types whose payload doesn't begin
// with an entity need a specialization of Pushed.
namespace sim::EntityCommandBufferSystem {

template <class Event>
struct RaiserOf; // the function of frame.Events that raises the event
#define EVENT(Id, Name, When, ...)                       \
    template <>                                          \
    struct RaiserOf<Event##Name> {                       \
        static constexpr auto Call = &FrameEvents::Name; \
    };
#include "sim/model/event_list.inc"

template <class Event>
struct Pushed {
    static constexpr bool NeedsEntity = true; // the event is dropped if the entity no longer exists when it is raised
    template <class... Args>
    static void Raise(Frame& frame, EntityHandle entity, const Args&... args) {
        (frame.Events.*RaiserOf<Event>::Call)(entity, args...);
    }
};

// Specializations for events whose payload differs from the pushed arguments.
template <>
struct Pushed<EventAvatarPropertyChange> {
    static constexpr bool NeedsEntity = true;
    static void Raise(Frame& frame, EntityHandle entity, EntityHandle target, RecoverType type, int32_t val,
                      Bool32 isExtra, HarmSource harmSource, RecoverSource recoverSource);
};
template <>
struct Pushed<EventBulletEvent> {
    static constexpr bool NeedsEntity = true;
    static void Raise(Frame& frame, EntityHandle entity, Bool32 isAdd, const Bullet& bullet, EntityHandle initiator,
                      EntityHandle other, const FixedVector3& position) {
        frame.Events.BulletEvent(isAdd, entity, bullet, initiator, other, position);
    }
};
template <class Event, bool Needs = false>
struct PushedWithoutEntity { // the payload is a single number
    static constexpr bool NeedsEntity = Needs;
    static void Raise(Frame& frame, EntityHandle, int32_t id) { (frame.Events.*RaiserOf<Event>::Call)(id); }
};
template <>
struct Pushed<EventOnTeleportTrigger> : PushedWithoutEntity<EventOnTeleportTrigger> {};
template <>
struct Pushed<EventOnMachineTrigger> : PushedWithoutEntity<EventOnMachineTrigger> {};
template <>
struct Pushed<EventOnBoxOpen> : PushedWithoutEntity<EventOnBoxOpen> {};
template <>
struct Pushed<EventOnNewbieLog> : PushedWithoutEntity<EventOnNewbieLog, true> {};

inline constexpr std::string_view PushScopes[] = {
    // Indexed by the number of payload arguments.
    "EntityCommandBufferSystem PushEvent",   "EntityCommandBufferSystem PushEvent 1",
    "EntityCommandBufferSystem PushEvent 2", "EntityCommandBufferSystem PushEvent 3",
    "EntityCommandBufferSystem PushEvent 4", "EntityCommandBufferSystem PushEvent 5",
    "EntityCommandBufferSystem PushEvent 6",
};

template <class Event, class... Args>
void PushEvent(ThreadFrameView frame, EntityHandle entity, const Args&... args) {
    struct Record : EventBuffers::Record {
        std::tuple<Args...> Payload;
    };
    ProfilerScope scope(PushScopes[sizeof...(Args)]);
    auto raise = [](Frame& f, const EventBuffers::Record& record) {
        std::apply([&](const Args&... each) { Pushed<Event>::Raise(f, record.Entity, each...); },
                   static_cast<const Record&>(record).Payload);
    };
    frame->Context().PushedEvents().Push(frame.ThreadIndex,
                                         Record{{raise, entity, Pushed<Event>::NeedsEntity}, {args...}});
}

void ExecuteEntityEventCommandBuffers(Frame& frame);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::EntityCommandBufferSystem
