#pragma once
#include "common/ordered_map.h"
#include "common/pools/leased_pool.h"

// Leased pools of which every thread has its own, so that nothing is locked. The simulation's slices take from them, so
// they hold what they lend until it comes back. PooledList (typed_pools.h) is the shorter form for a list within one
// call.
namespace common {

template <class T, class... P>
class ObjectPoolThreadSafe : public ObjectPoolInst<T, P...> {
  public:
    static ObjectPoolThreadSafe& Instance() { // without a constructor until SetCtor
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
    static constexpr int Count = 4; // the capacity that containers start with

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
    static constexpr int Count = 4; // the length of each array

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
