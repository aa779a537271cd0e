#include "lockstep/frame/slices.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace lockstep {

SliceScheduler::SliceScheduler(int threads, int minParallelMicros)
    : m_minParallelNanos(int64_t(minParallelMicros) * 1000) {
    for (int i = 1; i < std::clamp(threads, 1, MaxSliceThreads); ++i)
        m_workers.emplace_back(&SliceScheduler::Loop, this, i);
}

SliceScheduler::~SliceScheduler() {
    {
        std::lock_guard lock(m_mutex);
        m_stop = true;
    }
    m_wake.notify_all();
    for (std::thread& worker : m_workers) worker.join();
}

void SliceScheduler::Work() {
    for (int slice; (slice = m_next.fetch_add(1)) < m_slices;) {
        try {
            m_work(m_context, slice);
        } catch (...) {
            std::lock_guard lock(m_mutex);
            if (m_error && m_errorSlice < slice) continue;
            m_error = std::current_exception();
            m_errorSlice = slice;
        }
    }
}

void SliceScheduler::Loop(int index) {
    common::SetThreadIndex(index);
    uint64_t round = 0;
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_wake.wait(lock, [&] { return m_stop || m_round != round; });
        if (m_stop) return;
        round = m_round;
        if (m_next.load() >= m_slices) continue; // all slices are taken already, and Run doesn't wait for this thread
        ++m_busy;
        SceneValues::t_current = m_scene;
        lock.unlock();
        Work();
        lock.lock();
        if (--m_busy == 0) m_done.notify_one();
    }
}

void SliceScheduler::ForRanges(int items, int slices, WorkCost& cost, void (*work)(void*, int, int), void* context) {
    if (items <= 0) return;
    ASSERT(!Working, "a slice starts slices of its own");
    common::RunningScope working(Working);
    if (m_workers.empty()) return work(context, 0, items);
    struct Job {
        int Items, Slices;
        void (*Work)(void*, int, int);
        void* Context;
        std::atomic<int64_t> Nanos = 0;
    } job{items, cost.NanosPerItem * items < m_minParallelNanos ? 1 : std::min(items, slices), work, context};
    Run(
        job.Slices,
        [](void* of, int slice) {
            Job& j = *static_cast<Job*>(of);
            auto begin = std::chrono::steady_clock::now();
            j.Work(j.Context, int(int64_t(j.Items) * slice / j.Slices), int(int64_t(j.Items) * (slice + 1) / j.Slices));
            j.Nanos += std::chrono::nanoseconds(std::chrono::steady_clock::now() - begin).count();
        },
        &job);
    cost.NanosPerItem = (3 * cost.NanosPerItem + job.Nanos / items) / 4;
}

void SliceScheduler::Run(int slices, void (*work)(void*, int), void* context) {
    if (m_workers.empty() || slices <= 1) {
        std::exception_ptr error;
        for (int i = 0; i < slices; ++i) {
            try {
                work(context, i);
            } catch (...) {
                if (!error) error = std::current_exception();
            }
        }
        if (error) std::rethrow_exception(error);
        return;
    }
    {
        std::lock_guard lock(m_mutex);
        m_slices = slices;
        m_work = work;
        m_context = context;
        m_scene = SceneValues::t_current;
        m_next.store(0);
        ++m_round;
    }
    m_wake.notify_all();
    Work();
    std::unique_lock lock(m_mutex);
    m_done.wait(lock, [&] { return m_busy == 0; });
    if (m_error) std::rethrow_exception(std::exchange(m_error, nullptr));
}

} // namespace lockstep
