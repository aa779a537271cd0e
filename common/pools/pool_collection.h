#pragma once
#include "common/pools/leased_pool.h"

// Lends whole pools for 16 ms each, from a registry per thread. They aren't returned: a user sets its own delegates,
// and must not use the pool after its lease. A new pool is lent without a lease, so the next user may get it at once.
// The game doesn't use it yet.
namespace common {

template <class T, class... P>
class ObjectPoolCollection {
  public:
    using Pool = ObjectPoolInst<T, P...>;

    // Tries only the next pool of the registry, then grows it. If it is full, returns a new pool that isn't registered.
    static std::shared_ptr<Pool> GetPool(int itemCount = InitCount) {
        ProfilerScope scope(sizeof...(P) == 0 ? "ObjectPoolCollection GetPool" : "ObjectPoolCollection<T, P> GetPool");
        Registry& registry = OfThread();
        int index = registry.Index;
        int length = int(registry.Pools.size());
        registry.Index = index + 1 < length ? index + 1 : 0;
        if (std::shared_ptr<Pool> pool = TryGetPool(index)) return pool;
        if (length < MaxCount) {
            registry.Pools.resize(size_t(std::min(length * 2, MaxCount)));
            return TryGetPool(length);
        }
        return std::make_shared<Pool>(-1, itemCount);
    }

    // Null if the pool is lent or the index is out of range.
    static std::shared_ptr<Pool> TryGetPool(int index) {
        Registry& registry = OfThread();
        if (size_t(index) >= registry.Pools.size()) return nullptr;
        std::shared_ptr<Pool>& pool = registry.Pools[size_t(index)];
        if (!pool) return pool = std::make_shared<Pool>(index, InitCount);
        if (!pool->IsIdle()) return nullptr;
        pool->Reset();
        pool->SetTickCount(ObjectPoolUtil::GetTickCount(Pool::ValidTick));
        return pool;
    }

  private:
    static constexpr int InitCount = 2;
    static constexpr int MaxCount = 128;
    struct Registry {
        std::vector<std::shared_ptr<Pool>> Pools = std::vector<std::shared_ptr<Pool>>(InitCount);
        int Index = 0;
    };
    static Registry& OfThread() {
        thread_local Registry registry;
        return registry;
    }
};

} // namespace common
