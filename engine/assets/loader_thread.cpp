#include "engine/assets/loader_thread.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace engine {

namespace {
struct Worker {
    std::mutex Mutex;
    std::condition_variable_any Changed;
    std::deque<std::function<void()>> Works;
    std::jthread Thread{[this](std::stop_token stop) { Work(stop); }}; // the last member: it uses the others

    void Work(std::stop_token stop) {
        std::unique_lock lock(Mutex);
        while (Changed.wait(lock, stop, [this] { return !Works.empty(); })) {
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
