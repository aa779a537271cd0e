#pragma once
#include "lockstep/frame/event.h"

// Takes the events that a tick has raised out of their queue.
namespace lockstep {

// Calls handler(event) for each event in order and releases it. Events raised by the handler stay in the queue.
template <class Fn>
void DispatchEvents(EventQueue& events, Fn&& handler) {
    for (SimEventBase *event = events.TakeAll(), *next; event; event = next) {
        next = event->Next;
        handler(*event);
        events.Release(event);
    }
}
inline void DropEvents(EventQueue& events) {
    DispatchEvents(events, [](SimEventBase&) {});
}

} // namespace lockstep
