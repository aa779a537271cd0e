#pragma once
#include <semaphore.h>

#include <atomic>
#include <cstdint>
#include <exception>
#include <functional>

namespace server {

// Short tasks that other threads pass to the server's main thread, which alone touches the server's state. With a mutex
// instead, the battles could wait for a thread that the system has suspended while it holds the lock.
class TaskQueue {
  public:
    void Run(const std::function<void()>& work); // blocks until it is done; rethrows its exceptions
    void RunUntil(int64_t time);                 // runs tasks until this time, by ServerClock::Steady()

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
    std::atomic<Task*> m_newest = nullptr; // lock-free stack of new tasks
    Task* m_next = nullptr;                // the oldest of those taken from the stack
    Signal m_queued;                       // counts the tasks that haven't started
};

} // namespace server
