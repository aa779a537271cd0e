#include "common/task.h"

#include <algorithm>
#include <mutex>
#include <thread>

#include "common/clock.h"
#include "common/log.h"

namespace common {
namespace {

struct Posted {
    std::function<void()> Work;
    int32_t Posted, Delay; // a difference of readings holds across the clock's wrap
};
struct Queue {
    std::mutex Mutex;
    std::vector<Posted> Works;
};
Queue& MainQueue() { // never destroyed: other threads may post until the very end
    static Queue& queue = *new Queue;
    return queue;
}
std::atomic<std::thread::id> g_mainThread{std::this_thread::get_id()};
std::mutex g_waitingMutex; // guards every task's list of those who wait

} // namespace

namespace MainThread {

void Post(std::function<void()> work, int32_t delay) {
    std::lock_guard lock(MainQueue().Mutex);
    MainQueue().Works.push_back({std::move(work), Clock::TickCount(), delay});
}

void Pump() {
    g_mainThread = std::this_thread::get_id();
    std::vector<Posted> due;
    {
        std::lock_guard lock(MainQueue().Mutex);
        std::vector<Posted>& works = MainQueue().Works;
        int32_t now = Clock::TickCount();
        auto first = std::stable_partition(works.begin(), works.end(),
                                           [now](const Posted& p) { return now - p.Posted < p.Delay; });
        std::move(first, works.end(), std::back_inserter(due));
        works.erase(first, works.end());
    }
    for (Posted& posted : due) {
        try {
            posted.Work();
        } catch (const std::exception& error) {
            SimLog::Exception(error);
        }
    }
}

bool IsCurrent() { return g_mainThread.load(std::memory_order_relaxed) == std::this_thread::get_id(); }

} // namespace MainThread

TaskState::~TaskState() {
    if (!m_error || m_errorSeen) return;
    try {
        std::rethrow_exception(m_error);
    } catch (const std::exception& error) {
        SimLog::Exception(error);
    } catch (...) {
        SimLog::Write(SimLog::Level::Exception, "A task failed with an unknown error.");
    }
}

void TaskState::Complete(std::exception_ptr error) {
    std::vector<std::coroutine_handle<>> waiting;
    {
        std::lock_guard lock(g_waitingMutex);
        if (m_done) return;
        m_error = std::move(error);
        waiting.swap(m_waiting);
        m_done.store(true, std::memory_order_release);
    }
    // Those that wait may drop the last reference to this task: nothing of it is used from here on.
    for (std::coroutine_handle<> handle : waiting) {
        if (MainThread::IsCurrent())
            handle.resume();
        else
            MainThread::Post(handle);
    }
}

bool TaskState::Wait(std::coroutine_handle<> waiting) {
    std::lock_guard lock(g_waitingMutex);
    if (m_done) return false;
    m_waiting.push_back(waiting);
    return true;
}

void TaskState::Check() {
    if (!m_error) return;
    m_errorSeen = true;
    std::rethrow_exception(m_error);
}

Task<> Delay(int32_t milliseconds) {
    auto source = std::make_shared<TaskSource<>>();
    MainThread::Post([source] { source->SetResult(); }, milliseconds);
    return source->GetTask();
}

} // namespace common
