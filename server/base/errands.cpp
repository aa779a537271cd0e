#include "server/base/errands.h"

#include <utility>

#include "server/base/clock.h"

namespace server {

void Errands::Leave(const std::function<void()>& work) {
    Errand errand{work, m_newest, {}};
    while (!m_newest.compare_exchange_weak(errand.Next, &errand)) {
    }
    sem_post(&m_left.Count);
    while (sem_wait(&errand.IsDone.Count) != 0) {
    } // a signal to the process isn't the one that counts
    if (errand.Failure) std::rethrow_exception(errand.Failure);
}

void Errands::DoUntil(int64_t time) {
    const timespec end{time / 1'000'000, time % 1'000'000 * 1000};
    while (ServerClock::Steady() < time) {
        if (sem_clockwait(&m_left.Count, CLOCK_MONOTONIC, &end) != 0) continue;
        if (!m_next)
            for (Errand* each = m_newest.exchange(nullptr); each;) { // the newest first
                Errand* older = std::exchange(each->Next, m_next);
                m_next = std::exchange(each, older);
            }
        Errand& errand = *m_next;
        m_next = errand.Next;
        try {
            errand.Work();
        } catch (...) {
            errand.Failure = std::current_exception();
        }
        sem_post(&errand.IsDone.Count); // whoever left it takes it away
    }
}

} // namespace server
