#include "lockstep/frame/event.h"

#include "common/asserts.h"
#include "common/errors.h"

namespace lockstep {

SimGame& SimEventBase::Game() const {
    if (!Driver) throw common::InvalidCastError();
    return *Driver;
}

SimEventBase* EventQueue::Acquire(int32_t id) {
    SimEventBase*& free = m_free.at(size_t(id));
    if (SimEventBase* event = free) {
        free = event->Next;
        event->Next = nullptr;
        return event;
    }
    m_all.push_back(m_factories[size_t(id)]());
    return m_all.back().get();
}

void EventQueue::Release(SimEventBase* event) {
    ASSERT(event != m_free[size_t(event->Id)], "an event is released twice");
    event->OnReleased();
    event->Driver = nullptr;
    SimEventBase*& free = m_free[size_t(event->Id)];
    event->Next = free;
    free = event;
}

void EventQueue::Raise(SimEventBase* event) {
    ASSERT(event != m_last, "an event is raised twice");
    event->Next = nullptr;
    (m_last ? m_last->Next : m_first) = event;
    m_last = event;
}

SimEventBase* EventQueue::TakeAll() {
    SimEventBase* first = m_first;
    m_first = m_last = nullptr;
    return first;
}

} // namespace lockstep
