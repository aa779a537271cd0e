#include "sim/model/hit_list_pool.h"

#include "lockstep/frame/sim_log.h"
#include "sim/model/frame.h"

namespace sim {

HitListPools::~HitListPools() {
    for (size_t thread = 0; thread < m_threads.size(); ++thread)
        for (const auto& list : m_threads[thread].Lists)
            lockstep::SimLog::Info("[Thread{0}] FreePersistentHitCollection3D->{1}", thread, *list);
}

HitList3D* HitListPools::Take(int thread) {
    Thread& t = m_threads.at(size_t(thread));
    size_t index = size_t(t.Taken++);
    if (index == t.Lists.size()) t.Lists.push_back(std::make_unique<HitList3D>());
    t.Lists[index]->Reset();
    return t.Lists[index].get();
}

void HitListPools::Return(int thread) {
    Thread& t = m_threads[size_t(thread)];
    if (--t.Taken < PoolCont) return;
    SimLog::Error("[Thread{0}] FreePersistentHitCollection3D->{1}", thread, *t.Lists.back());
    t.Lists.pop_back();
}

HitListLease::HitListLease(ThreadFrameView frame)
    : m_pools(frame->Context().HitLists()), m_thread(frame.ThreadIndex), m_list(m_pools.Take(m_thread)) {}

} // namespace sim
