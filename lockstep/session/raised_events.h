#pragma once
#include "lockstep/frame/event.h"

// What becomes of the events that a tick has raised, for whoever simulates.
namespace lockstep {

// Calls hear(event) for each, in order, and releases it. What is raised meanwhile waits for the next time.
template <class Fn>
void HearEvents(EventQueue& events, Fn&& hear) {
    for (SimEventBase *event = events.TakeAll(), *next; event; event = next) {
        next = event->Next;
        hear(*event);
        events.Release(event);
    }
}
inline void DropEvents(EventQueue& events) {
    HearEvents(events, [](SimEventBase&) {});
}

} // namespace lockstep
