#pragma once
#include "common/ordered_map.h"
#include "common/pools/leased_pool.h"

// Leased pools with one instance per thread, so that no locks are needed. Items are held until they are returned
// (SetHold). The game doesn't use them yet: for a temporary list within one function, PooledList (typed_pools.h) is
// simpler.
namespace common {

template <class T, class... P>
class ObjectPoolThreadSafe : public ObjectPoolInst<T, P...> {
  public:
    static ObjectPoolThreadSafe& Instance() { // on each thread, call SetCtor before the first use
        thread_local ObjectPoolThreadSafe pool;
        return pool;
    }

  private:
    ObjectPoolThreadSafe() : ObjectPoolInst<T, P...>(-1) { this->SetHold(true); }
};

template <class Container>
class ContainerPoolThreadSafe : public ObjectPoolInst<std::shared_ptr<Container>> {
    using Base = ObjectPoolInst<std::shared_ptr<Container>>;

  public:
    static constexpr int Count = 4; // initial capacity of the containers

    static ContainerPoolThreadSafe& Instance() {
        thread_local ContainerPoolThreadSafe pool;
        return pool;
    }

    std::shared_ptr<Container> GetItem(int32_t valid = Base::ValidTick, bool clear = true) {
        return Cleared(Base::GetItem(valid), clear);
    }
    std::shared_ptr<Container> GetItemPersistent(bool clear = true) {
        return Cleared(this->GetItemRef(ObjectPoolItemType::Persistent)->Item, clear);
    }
    void RecycleItemPersistent(const std::shared_ptr<Container>& item) {
        this->RecycleItem(item, ObjectPoolItemType::Persistent);
    }

  private:
    ContainerPoolThreadSafe() : Base(-1) {
        this->SetHold(true).SetCtor([] {
            auto container = std::make_shared<Container>();
            container->reserve(Count);
            return container;
        });
    }
    static std::shared_ptr<Container> Cleared(std::shared_ptr<Container> item, bool clear) {
        if (clear) item->clear();
        return item;
    }
};
template <class T>
using ListPoolThreadSafe = ContainerPoolThreadSafe<std::vector<T>>;
template <class K, class V>
using DictPoolThreadSafe = ContainerPoolThreadSafe<OrderedMap<K, V>>;

template <class T>
class ArrayPoolThreadSafe : public ObjectPoolInst<std::shared_ptr<std::array<T, 4>>> {
  public:
    static constexpr int Count = 4; // length of the arrays

    static ArrayPoolThreadSafe& Instance() {
        thread_local ArrayPoolThreadSafe pool;
        return pool;
    }

  private:
    ArrayPoolThreadSafe() : ObjectPoolInst<std::shared_ptr<std::array<T, 4>>>(-1) {
        this->SetHold(true).SetCtor([] { return std::make_shared<std::array<T, Count>>(); });
    }
};

} // namespace common
