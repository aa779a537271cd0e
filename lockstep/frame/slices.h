#pragma once
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

#include "common/threads.h"

// Runs the slices of one system on a few threads. The simulation thread works too and is index 0; idle workers sleep.
namespace lockstep {

constexpr int MaxSliceThreads = common::MaxThreads;

using common::ThreadIndex; // of the calling thread: 0 outside worker slices

class SliceScheduler {
  public:
    explicit SliceScheduler(int threads);
    ~SliceScheduler();
    int Threads() const { return int(m_workers.size()) + 1; }
    // Calls work(context, slice) for each slice from 0 on and returns when all have ended. Which thread takes which
    // slice is open. Every slice runs, whatever another throws; then the error of the lowest slice that failed is
    // thrown here, so that the number of threads changes nothing.
    void Run(int slices, void (*work)(void* context, int slice), void* context);

  private:
    void Work();
    void Loop(int index);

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
    std::exception_ptr m_error;
    int m_errorSlice = 0;
};

} // namespace lockstep
