#pragma once
#include <string>
#include <vector>

#include "lockstep/frame/event.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"
#include "sim/model/combat_state.h"
#include "sim/model/event_macros.h"
#include "sim/model/event_values.h"
#include "sim/model/harm_source.h"
#include "sim/model/prop_type.h"
#include "sim/model/record.h"

namespace lockstep {
class FrameCore;
class HitList3D;
} // namespace lockstep
namespace sim {

struct Bullet;
struct EffectInst;
struct HarmInfo;
struct PropDistributeData;
struct ShakeInfo;
#define EVENT(Id, Name, When, ...) class Event##Name;
#include "sim/model/event_list.inc"

// Description of an event class.
struct EventKind {
    int32_t Id;
    std::string_view Name; // "EventAvatarKill"
    SimEventFlags Flags;
    EventQueue::Factory Create;
};

// Raises events: frame.Events.AvatarKill(victim, killer, source). Simulation thread only; worker slices push into the
// event buffer instead. Arguments aren't checked. On a predicted frame, a synced event is dropped and the result is
// null.
class FrameEvents {
  public:
    static constexpr int32_t EVENT_TYPE_COUNT = 81;

    explicit FrameEvents(FrameCore& frame) : m_frame(&frame) {}
    FrameEvents(const FrameEvents&) = delete; // belongs to one frame

#define EVENT(Id, Name, When, ...) Event##Name* Name(EVENT_FIELDS(EVENT_PARAMETER, EVENT_COMMA, __VA_ARGS__)) const;
#include "sim/model/event_list.inc"

    static const EventKind& GetEventType(int32_t eventID); // ArgumentOutOfRangeError("eventID") for an unknown id
    static int32_t GetParentEventID(int32_t /*eventID*/) { return -1; } // events have no hierarchy
    static std::vector<EventQueue::Factory> Factories(); // indexed by event id, for the session's context

  private:
    template <class E>
    E* Begin() const;

    FrameCore* m_frame;
};

} // namespace sim
