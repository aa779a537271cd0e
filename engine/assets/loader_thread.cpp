#include "engine/assets/loader_thread.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace engine {

namespace {
struct Worker {
    std::mutex Mutex;
    std::condition_variable Changed;
    std::deque<std::function<void()>> Works;
    bool IsEnding = false;
    std::thread Thread{[this] { Work(); }}; // last member: its thread uses the others

    ~Worker() { // finishes all queued work first
        {
            std::lock_guard lock(Mutex);
            IsEnding = true;
        }
        Changed.notify_one();
        Thread.join();
    }
    void Work() {
        std::unique_lock lock(Mutex);
        while (true) {
            Changed.wait(lock, [this] { return IsEnding || !Works.empty(); });
            if (Works.empty()) return;
            std::function<void()> work = std::move(Works.front());
            Works.pop_front();
            lock.unlock();
            work();
            work = nullptr;
            lock.lock();
        }
    }
};
} // namespace

void LoaderThread::Run(std::function<void()> work) {
    static Worker worker;
    std::lock_guard lock(worker.Mutex);
    worker.Works.push_back(std::move(work));
    worker.Changed.notify_one();
}

} // namespace engine
