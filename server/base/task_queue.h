#pragma once
#include <semaphore.h>

#include <atomic>
#include <cstdint>
#include <exception>
#include <functional>

namespace server {

// Short work that other threads leave to the one that serves the battles: it alone touches the server's state. Did they
// do it themselves, under a lock, the battles would wait for whomever the machine puts aside just then.
class TaskQueue {
  public:
    void Run(const std::function<void()>& work); // and wait until it is done; what it throws comes back
    void RunUntil(int64_t time);                 // by ServerClock::Steady()

  private:
    struct Signal {
        Signal() { sem_init(&Count, 0, 0); }
        ~Signal() { sem_destroy(&Count); }
        sem_t Count;
    };
    struct Task {
        const std::function<void()>& Work;
        Task* Next;
        Signal IsDone;
        std::exception_ptr Failure = nullptr;
    };
    std::atomic<Task*> m_newest = nullptr; // of those that wait; no lock, for the same reason
    Task* m_next = nullptr;                // of those taken from there, the oldest
    Signal m_left;                         // once for each
};

} // namespace server
