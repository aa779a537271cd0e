#include "common/routine.h"

#include "common/asserts.h"
#include "common/log.h"

namespace common {

std::suspend_always Routine::promise_type::await_transform(Frames wait) {
    IsOver = [left = wait.Count](double) mutable { return --left <= 0; };
    return {};
}
std::suspend_always Routine::promise_type::await_transform(Seconds wait) {
    IsOver = [left = wait.Length](double seconds) mutable { return (left -= seconds) <= 0; };
    return {};
}
std::suspend_always Routine::promise_type::await_transform(Until wait) {
    IsOver = [isMet = std::move(wait.IsMet)](double) { return isMet(); };
    return {};
}
Routine::promise_type::UnlessDone Routine::promise_type::await_transform(Routine other) {
    if (other.IsDone()) return {true};
    IsOver = [inner = std::make_shared<Routine>(std::move(other))](double seconds) { return !inner->Step(seconds); };
    return {false};
}

bool Routine::Step(double seconds) {
    promise_type& promise = m_handle.promise();
    if (!m_handle.done() && promise.IsOver(seconds)) m_handle.resume();
    if (promise.Error) std::rethrow_exception(std::exchange(promise.Error, nullptr));
    return !m_handle.done();
}

int RoutineHost::Start(Routine routine) {
    m_entries.push_back({++m_lastId, std::move(routine)});
    return m_lastId;
}

void RoutineHost::Stop(int id) {
    for (Entry& entry : m_entries)
        if (entry.Id == id) entry.Id = 0;
    Sweep();
}

void RoutineHost::StopAll() {
    for (Entry& entry : m_entries) entry.Id = 0;
    Sweep();
}

bool RoutineHost::IsRunning(int id) const {
    for (const Entry& entry : m_entries)
        if (entry.Id == id && id != 0) return !entry.Running.IsDone();
    return false;
}

void RoutineHost::Step(double seconds) {
    ASSERT(!m_stepping, "a routine steps its own host");
    m_stepping = true;
    int last = m_lastId;
    for (auto it = m_entries.begin(); it != m_entries.end() && it->Id <= last; ++it) {
        if (it->Id == 0) continue;
        try {
            if (it->Running.Step(seconds)) continue;
        } catch (const std::exception& error) {
            SimLog::Exception(error);
        }
        it->Id = 0;
    }
    m_stepping = false;
    Sweep();
}

void RoutineHost::Sweep() { // a running routine must not be destroyed
    if (!m_stepping) m_entries.remove_if([](const Entry& entry) { return entry.Id == 0; });
}

} // namespace common
