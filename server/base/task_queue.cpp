#include "server/base/task_queue.h"

#include <utility>

#include "server/base/clock.h"

namespace server {

void TaskQueue::Run(const std::function<void()>& work) {
    Task task{work, m_newest, {}};
    while (!m_newest.compare_exchange_weak(task.Next, &task)) {
    }
    sem_post(&m_queued.Count);
    while (sem_wait(&task.IsDone.Count) != 0) {
    } // interrupted by a signal
    if (task.Failure) std::rethrow_exception(task.Failure);
}

void TaskQueue::RunUntil(int64_t time) {
    const timespec end{time / 1'000'000, time % 1'000'000 * 1000};
    while (ServerClock::Steady() < time) {
        if (sem_clockwait(&m_queued.Count, CLOCK_MONOTONIC, &end) != 0) continue;
        if (!m_next)
            // Reverses the stack, so that the oldest task runs first.
            for (Task* each = m_newest.exchange(nullptr); each;) {
                Task* older = std::exchange(each->Next, m_next);
                m_next = std::exchange(each, older);
            }
        Task& task = *m_next;
        m_next = task.Next;
        try {
            task.Work();
        } catch (...) {
            task.Failure = std::current_exception();
        }
        sem_post(&task.IsDone.Count); // wakes the thread in Run, which owns the task
    }
}

} // namespace server
