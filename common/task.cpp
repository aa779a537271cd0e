#include "common/task.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <thread>

#include "common/clock.h"
#include "common/lifetimes.h"
#include "common/log.h"

namespace common {
namespace {

struct Posted {
    std::function<void()> Work;
    int32_t Posted, Delay; // time of posting, and delay in milliseconds
};
struct Queue {
    std::mutex Mutex;
    std::vector<Posted> Works;
};
Queue& MainQueue() { // never destroyed: other threads may post while the program exits
    static Queue& queue = *new Queue;
    return queue;
}
std::atomic<std::thread::id> g_mainThread{std::this_thread::get_id()};
std::mutex g_waitingMutex; // guards g_waiting and the m_waiting of every task

struct Wait {
    const TaskState* For;
    int64_t Number;
};
std::map<void*, Wait> g_waiting; // by waiting coroutine; those that are removed are never resumed
int64_t g_lastWait = 0;

void Wake(std::coroutine_handle<> handle, int64_t number) {
    {
        std::lock_guard lock(g_waitingMutex);
        auto found = g_waiting.find(handle.address());
        if (found == g_waiting.end() || found->second.Number != number) return;
        g_waiting.erase(found);
    }
    handle.resume();
}

// Destroys all waiting coroutines when the game closes, or they would continue in the next game.
void EndAll() {
    std::vector<Posted> late; // destroyed outside the locks, as their captures may complete a task
    {
        std::lock_guard lock(MainQueue().Mutex);
        std::vector<Posted>& works = MainQueue().Works;
        auto first =
            std::stable_partition(works.begin(), works.end(), [](const Posted& each) { return each.Delay <= 0; });
        std::move(first, works.end(), std::back_inserter(late));
        works.erase(first, works.end());
    }
    std::map<int64_t, void*> routines; // in order of waiting: the innermost coroutine waited first
    {
        std::lock_guard lock(g_waitingMutex);
        for (const auto& [routine, wait] : g_waiting) routines.emplace(wait.Number, routine);
        g_waiting.clear();
    }
    for (const auto& [number, routine] : routines) std::coroutine_handle<>::from_address(routine).destroy();
}
[[maybe_unused]] const bool IsEnding = [] {
    OnLifetimeEnd(Lifetime::Game, &EndAll);
    return true;
}();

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
    std::vector<std::pair<std::coroutine_handle<>, int64_t>> waiting;
    {
        std::lock_guard lock(g_waitingMutex);
        if (m_done) return;
        m_error = std::move(error);
        for (std::coroutine_handle<> handle : std::exchange(m_waiting, {}))
            if (auto found = g_waiting.find(handle.address()); found != g_waiting.end() && found->second.For == this)
                waiting.emplace_back(handle, found->second.Number);
        m_done.store(true, std::memory_order_release);
    }
    // Resumed coroutines may drop the last reference to this task: don't use members from here on.
    for (const auto& [handle, number] : waiting) {
        if (MainThread::IsCurrent())
            Wake(handle, number);
        else // copies, as clang 14 can't capture structured bindings
            MainThread::Post([handle = handle, number = number] { Wake(handle, number); });
    }
}

bool TaskState::Wait(std::coroutine_handle<> waiting) {
    std::lock_guard lock(g_waitingMutex);
    if (m_done) return false;
    m_waiting.push_back(waiting);
    g_waiting[waiting.address()] = {this, ++g_lastWait};
    return true;
}

void TaskState::Check() {
    if (!m_error) return;
    m_errorSeen = true;
    std::rethrow_exception(m_error);
}

Task<> Delay(int32_t milliseconds) {
    // Not a TaskSource: a delay that is dropped when the game closes hasn't failed.
    auto state = std::make_shared<TaskResult<void>>();
    MainThread::Post([state] { state->Complete(); }, milliseconds);
    return Task<>(state);
}

} // namespace common
