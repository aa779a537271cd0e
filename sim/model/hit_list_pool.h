#pragma once
#include <memory>
#include <vector>

#include "lockstep/physics/physics.h"
#include "sim/model/core.h"

// Pooled hit lists for physics queries, ten per thread, leased in stack order.
namespace sim {

class HitListPools {
  public:
    static constexpr int PoolCont = 10;
    explicit HitListPools(int threads) : m_threads(size_t(threads)) {}
    ~HitListPools();

    // Returns an empty list. If all ten are leased, it allocates another one, which Return frees.
    HitList3D* Take(int thread);
    // Ends the lease of the list that was taken last.
    void Return(int thread);
    int Taken(int thread) const { return m_threads[size_t(thread)].Taken; }

  private:
    struct Thread {
        std::vector<std::unique_ptr<HitList3D>> Lists;
        int Taken = 0;
    };
    std::vector<Thread> m_threads;
};

// Scoped lease of a hit list: HitListLease hits(frame); frame->Context().Physics().LineCast(*frame, a, b, *hits);
class HitListLease {
  public:
    explicit HitListLease(ThreadFrameView frame);
    ~HitListLease() { m_pools.Return(m_thread); }
    HitListLease(const HitListLease&) = delete;
    HitListLease& operator=(const HitListLease&) = delete;
    HitList3D& operator*() const { return *m_list; }
    HitList3D* operator->() const { return m_list; }

  private:
    HitListPools& m_pools;
    int m_thread;
    HitList3D* m_list;
};

} // namespace sim
