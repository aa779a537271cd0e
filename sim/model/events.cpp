#include "sim/model/events.h"

#include "lockstep/frame/frame.h"
#include "lockstep/frame/serializer.h"

namespace sim {
namespace {

// The hash of event id n is seeded with the n-th prime after 31, counted from 0.
constexpr std::array<uint32_t, FrameEvents::EVENT_TYPE_COUNT> Primes = [] {
    std::array<uint32_t, FrameEvents::EVENT_TYPE_COUNT> primes{};
    uint32_t n = 37;
    for (uint32_t& prime : primes) {
        for (uint32_t d = 2; d * d <= n; ++d)
            if (n % d == 0) {
                ++n;
                d = 1;
            }
        prime = n++;
    }
    return primes;
}();

template <class T>
uint32_t HashField(const T& value) {
    return uint32_t(HashOf(value));
}
uint32_t HashField(const std::string& text) {
    uint32_t hash = 0;
    for (char c : text) hash = hash * 31 + uint8_t(c);
    return hash;
}

template <class E>
std::unique_ptr<SimEventBase> Create() {
    return std::make_unique<E>();
}

constexpr EventKind Kinds[] = {
#define EVENT(Id, Name, When, ...) {Id, "Event" #Name, Event##When, &Create<Event##Name>},
#include "sim/model/event_list.inc"
};
static_assert(std::size(Kinds) == FrameEvents::EVENT_TYPE_COUNT);
static_assert([] {
    for (int32_t i = 0; i < FrameEvents::EVENT_TYPE_COUNT; ++i)
        if (Kinds[i].Id != i) return false;
    return true;
}());

} // namespace

template <class E>
E* FrameEvents::Begin() const {
    if (HasFlag(E::EventFlags, SimEventFlags::Synced) && m_frame->IsPredicted()) return nullptr;
    return static_cast<E*>(m_frame->Context().Events().Acquire(E::ID));
}

#define EVENT_HASH(Type, Name) hash = hash * 31 + HashField(Name);
#define EVENT_STORE(Type, Name) event->Name = Name;
#define EVENT(Id, Name, When, ...)                                                                  \
    int32_t Event##Name::GetHashCode() const {                                                      \
        uint32_t hash = Primes[Id];                                                                 \
        EVENT_FIELDS(EVENT_HASH, EVENT_NOTHING, __VA_ARGS__)                                        \
        return int32_t(hash);                                                                       \
    }                                                                                               \
    Event##Name* FrameEvents::Name(EVENT_FIELDS(EVENT_PARAMETER, EVENT_COMMA, __VA_ARGS__)) const { \
        Event##Name* event = Begin<Event##Name>();                                                  \
        if (!event) return nullptr;                                                                 \
        EVENT_FIELDS(EVENT_STORE, EVENT_NOTHING, __VA_ARGS__)                                       \
        m_frame->AddEvent(event);                                                                   \
        return event;                                                                               \
    }
#include "sim/model/event_list.inc"

const EventKind& FrameEvents::GetEventType(int32_t eventID) {
    if (uint32_t(eventID) >= EVENT_TYPE_COUNT) throw common::ArgumentOutOfRangeError("eventID");
    return Kinds[eventID];
}

std::vector<EventQueue::Factory> FrameEvents::Factories() {
    std::vector<EventQueue::Factory> factories;
    for (const EventKind& kind : Kinds) factories.push_back(kind.Create);
    return factories;
}

} // namespace sim
