#pragma once
#include "lockstep/physics/physics.h"
#include "sim/model/bullet.h"
#include "sim/model/effect.h"
#include "sim/model/frame_events.h"
#include "sim/model/harm.h"
#include "sim/model/prop.h"
#include "sim/model/shake.h"

// Event classes for subscribers: SimEventDispatcher::Subscribe<EventAvatarKill>(this, [](EventAvatarKill& e) {...}).
// The event object returns to its pool after delivery, so copy what is needed longer.
namespace sim {

constexpr SimEventFlags EventAlways = SimEventFlags::Server | SimEventFlags::Client;
constexpr SimEventFlags EventSynced = EventAlways | SimEventFlags::Synced;

// Constants of an event class, by event id.
template <int32_t Id>
struct EventConstants {};
template <>
struct EventConstants<30> { // TriggerAnimator
    // Up to IndexMask, ParamIndex is a parameter of the animator. Above it, ParamIndex >> IndexBit is a set of
    // AcPresetFlag.
    static constexpr int32_t IndexBit = 6;
    static constexpr int32_t IndexMask = 63;
};

#define EVENT_MEMBER(Type, Name) Type Name{};
#define EVENT(Id_, Name, When, ...)                                       \
    class Event##Name : public SimEventBase, public EventConstants<Id_> { \
      public:                                                             \
        static constexpr int32_t ID = Id_;                                \
        static constexpr SimEventFlags EventFlags = Event##When;          \
        Event##Name() : SimEventBase(Id_, Event##When) {}                 \
        int32_t GetHashCode() const override;                             \
        EVENT_FIELDS(EVENT_MEMBER, EVENT_NOTHING, __VA_ARGS__)            \
    };
#include "sim/model/event_list.inc"
#undef EVENT_MEMBER

} // namespace sim
