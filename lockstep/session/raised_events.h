#pragma once
#include "lockstep/frame/event.h"

// Takes the events that a tick has raised out of their queue.
namespace lockstep {

// Calls hear(event) for each event in order and releases it. Events raised meanwhile stay in the queue.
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
