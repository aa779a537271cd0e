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

// Runs the work of one system in parallel slices on a few threads. The simulation thread takes part as index 0; idle
// workers sleep.
namespace lockstep {

constexpr int MaxSliceThreads = common::MaxThreads;

using common::ThreadIndex; // of the calling thread; 0 outside worker slices

// Moving average of the cost of an item, to decide whether parallel slices are worth it.
struct WorkCost {
    int64_t NanosPerItem = 0;
};

class SliceScheduler {
  public:
    // Waking a worker takes some ten microseconds, so work shorter than minParallelMicros stays on the simulation
    // thread. Tests use 0, so that all work is parallel.
    explicit SliceScheduler(int threads, int minParallelMicros = 0);
    ~SliceScheduler();
    int Threads() const { return int(m_workers.size()) + 1; }
    // Calls work(context, first, last) for ranges that cover all items, at most `slices` of them. Their number depends
    // on measured times, and any thread may run them, so results must not depend on either.
    void ForRanges(int items, int slices, WorkCost& cost, void (*work)(void* context, int first, int last),
                   void* context);
    // Calls work(context, slice) for each slice from 0 on, on any thread, and returns when all have ended. All slices
    // run even if one throws; then the exception of the lowest slice is rethrown, so the result doesn't depend on the
    // number of threads.
    void Run(int slices, void (*work)(void* context, int slice), void* context);

    common::RunningFlag Working; // slices are running: nothing may create, destroy or use the frame's random generator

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
    const std::shared_ptr<void>* m_scene = nullptr; // the simulation thread's SceneValues
    std::exception_ptr m_error;
    int m_errorSlice = 0;
};

} // namespace lockstep
