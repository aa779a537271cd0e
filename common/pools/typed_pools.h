#pragma once
#include "common/ordered_map.h"
#include "common/pools/object_pool.h"

// Pools of containers for temporary use within a function:
//     PooledList<EntityHandle> near;
//     FindNear(view, position, near);   // takes a std::vector<EntityHandle>&
// The container starts empty and is returned at the end of the scope. Once its memory has grown, it allocates nothing.
namespace common {

// One pool per container type, shared by all threads.
template <class Container, int Maximum>
class ContainerPool : public ObjectPool<std::unique_ptr<Container>> {
    using Base = ObjectPool<std::unique_ptr<Container>>;

  public:
    static ContainerPool& Instance() {
        static ContainerPool& pool = *new ContainerPool; // never destroyed, as static objects may still use it
        return pool;
    }

    int MaxCount() const { return this->m_maxCount; }
    void SetMaxCount(int count) { this->m_maxCount = count; }

    // Containers are cleared when they are taken, not when they are returned.
    std::unique_ptr<Container> Get(int thread = 0, bool isClear = true) {
        std::unique_ptr<Container> item = Base::Get(thread);
        if (isClear) item->clear();
        return item;
    }

  private:
    ContainerPool() : Base(Maximum, [] { return std::make_unique<Container>(); }) {}
};
template <class T>
using ListPool = ContainerPool<std::vector<T>, 128>;
template <class K, class V>
using DictPool = ContainerPool<OrderedMap<K, V>, 20>;

// RAII: a container from its pool, returned by the destructor.
template <class Container, int Maximum>
class Pooled : public Container {
    using Pool = ContainerPool<Container, Maximum>;

  public:
    Pooled() : m_thread(ThreadIndex()), m_home(Pool::Instance().Get(m_thread)) { std::swap(Self(), *m_home); }
    Pooled(Pooled&& other) noexcept
        : Container(std::move(other)), m_thread(other.m_thread), m_home(std::move(other.m_home)) {}
    Pooled& operator=(Pooled&&) = delete;
    ~Pooled() {
        if (!m_home) return;
        std::swap(Self(), *m_home);
        Pool::Instance().Recycle(std::move(m_home), m_thread);
    }

  private:
    Container& Self() { return *this; }

    int m_thread;
    std::unique_ptr<Container> m_home; // the pool's container, whose memory is swapped into this one
};
template <class T>
using PooledList = Pooled<std::vector<T>, 128>;
template <class K, class V>
using PooledDictionary = Pooled<OrderedMap<K, V>, 20>;

// A pool of arrays for each length.
template <class T>
class ArrayPool {
  public:
    using Array = std::unique_ptr<std::vector<T>>;

    static ArrayPool& Instance() {
        static ArrayPool& pool = *new ArrayPool(10);
        return pool;
    }
    explicit ArrayPool(int maxCount, int threadCount = MaxThreads)
        : m_maxCount(maxCount), m_pools(size_t(threadCount)) {}

    // A thread index may only be used by one thread at a time.
    Array Get(int capacity, int thread = 0, bool isClear = true) {
        Array array = PoolOf(capacity, thread).Get();
        if (isClear) std::fill(array->begin(), array->end(), T());
        return array;
    }
    void Recycle(Array array, int thread = 0) {
        if (!array) throw ArgumentNullError("arr");
        PoolOf(int(array->size()), thread).Recycle(std::move(array));
    }

  private:
    using LengthPool = ObjectPool<Array>;

    LengthPool& PoolOf(int length, int thread) {
        if (length < 0) throw ArgumentOutOfRangeError("capacity");
        if (unsigned(thread) >= m_pools.size()) throw IndexOutOfRangeError();
        std::unique_ptr<LengthPool>& pool = m_pools[size_t(thread)].GetOrAdd(length);
        if (!pool)
            pool = std::make_unique<LengthPool>(m_maxCount, 1,
                                                [length] { return std::make_unique<std::vector<T>>(size_t(length)); });
        return *pool;
    }

    int m_maxCount;
    std::vector<OrderedMap<int, std::unique_ptr<LengthPool>>> m_pools; // by thread index, then length
};

// A pool of command objects of one class. They aren't reset: the user must write all fields.
template <class T>
class CommandPool {
  public:
    static std::unique_ptr<T> Get() { return Pool().Get(); }
    static void Recycle(std::unique_ptr<T> item) { Pool().Recycle(std::move(item)); }

  private:
    static ObjectPool<std::unique_ptr<T>>& Pool() {
        static auto& pool = *new ObjectPool<std::unique_ptr<T>>(22, 1, [] { return std::make_unique<T>(); });
        return pool;
    }
};

} // namespace common
