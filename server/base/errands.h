#pragma once
#include <semaphore.h>

#include <atomic>
#include <cstdint>
#include <exception>
#include <functional>

namespace server {

// Short work that other threads leave to the one that serves the battles: it alone touches the server's state. Did they
// do it themselves, under a lock, the battles would wait for whomever the machine puts aside just then.
class Errands {
  public:
    void Leave(const std::function<void()>& work); // and wait until it is done; what it throws comes back
    void DoUntil(int64_t time);                    // by ServerClock::Steady()

  private:
    struct Signal {
        Signal() { sem_init(&Count, 0, 0); }
        ~Signal() { sem_destroy(&Count); }
        sem_t Count;
    };
    struct Errand {
        const std::function<void()>& Work;
        Errand* Next;
        Signal IsDone;
        std::exception_ptr Failure = nullptr;
    };
    std::atomic<Errand*> m_newest = nullptr; // of those that wait; no lock, for the same reason
    Errand* m_next = nullptr;                // of those taken from there, the oldest
    Signal m_left;                           // once for each
};

} // namespace server
