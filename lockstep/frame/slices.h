#pragma once
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

#include "common/asserts.h"
#include "common/threads.h"
#include "lockstep/frame/per_scene.h"

// Runs the slices of one system on a few threads. The simulation thread works too and is index 0; idle workers sleep.
namespace lockstep {

constexpr int MaxSliceThreads = common::MaxThreads;

using common::ThreadIndex; // of the calling thread: 0 outside worker slices

// What the items of one kind of work have cost lately.
struct WorkCost {
    int64_t NanosPerItem = 0;
};

class SliceScheduler {
  public:
    // Waking a worker takes some ten microseconds, so work that takes less than minParallelMicros stays on the
    // simulation thread; with 0 the workers take part in everything, as tests want it.
    explicit SliceScheduler(int threads, int minParallelMicros = 0);
    ~SliceScheduler();
    int Threads() const { return int(m_workers.size()) + 1; }
    // Calls work(context, first, last) for ranges that cover all items, at most `slices` of them. How many there are
    // and who takes them goes by a clock, so it must not matter to the results.
    void ForRanges(int items, int slices, WorkCost& cost, void (*work)(void* context, int first, int last),
                   void* context);
    // Calls work(context, slice) for each slice from 0 on and returns when all have ended. Which thread takes which
    // slice is open. Every slice runs, whatever another throws; then the error of the lowest slice that failed is
    // thrown here, so that the number of threads changes nothing.
    void Run(int slices, void (*work)(void* context, int slice), void* context);

    common::GoingOn Working; // slices run now: nothing may be added, removed or drawn by chance

  private:
    void Work();
    void Loop(int index);

    int64_t m_minParallelNanos;
    std::vector<std::thread> m_workers;
    std::mutex m_mutex;
    std::condition_variable m_wake, m_done;
    uint64_t m_round = 0;
    int m_busy = 0;
    bool m_stop = false;
    int m_slices = 0;
    std::atomic<int> m_next{0};
    void (*m_work)(void*, int) = nullptr;
    void* m_context = nullptr;
    const std::shared_ptr<void>* m_scene = nullptr; // what the work reads
    std::exception_ptr m_error;
    int m_errorSlice = 0;
};

} // namespace lockstep
