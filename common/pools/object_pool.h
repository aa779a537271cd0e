#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <string_view>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "common/log.h"
#include "common/profiler.h"
#include "common/task.h"
#include "common/threads.h"
#include "common/type_name.h"

// A thread-safe object pool with a stack and a lock for each thread index. Up to the maximum, returned objects are kept
// for reuse; those created beyond it are disposed of when they are returned.
//
// T determines the ownership: with std::unique_ptr, an item belongs to the pool while it is kept and to the user while
// it is in use. An item that converts to false is none. An optional argument of type P is passed to the constructor.
namespace common {

template <class T, class... P>
class ObjectPool {
    static_assert(sizeof...(P) <= 1);

  public:
    static constexpr int DefaultCount = 2; // initial capacity of a slot
    using Ctor = std::function<T(const P&...)>;
    using CtorAsync = std::function<Task<T>(const P&...)>;
    using Dispose = std::function<void(T)>;

    ObjectPool(int maxCount, Ctor ctor, Dispose dispose = nullptr)
        : ObjectPool(maxCount, MaxThreads, std::move(ctor), std::move(dispose)) {}
    ObjectPool(int maxCount, int threadCount, Ctor ctor, Dispose dispose = nullptr)
        : m_maxCount(maxCount), m_threadCount(threadCount), m_ctor(std::move(ctor)), m_dispose(std::move(dispose)) {
        InitPools(threadCount);
    }

    ObjectPool(int maxCount, CtorAsync ctor, Dispose dispose = nullptr)
        : ObjectPool(maxCount, Ctor(), std::move(dispose)) {
        m_ctorAsync = std::move(ctor);
    }

    int ThreadCount() const { return m_threadCount; }
    void SetThreadCount(int count) { // a larger count drops all kept items
        if (count > m_threadCount) InitPools(count);
        m_threadCount = count;
    }
    // Creates new slots. Like Purge and SetThreadCount, this is not thread-safe.
    void InitPools(int count) {
        m_slots = std::make_unique<Slot[]>(size_t(count));
        m_slotCount = count;
    }

    // Number of items created within the maximum, including preloaded ones.
    int Count(int thread = 0) const {
        Slot& slot = At(thread);
        std::lock_guard lock(slot.Lock);
        return slot.Created;
    }
    // Number of items in use, minus one.
    int GetIndex(int thread = 0) const {
        Slot& slot = At(thread);
        std::lock_guard lock(slot.Lock);
        return slot.Cursor;
    }
    bool IsGetValid(int thread = 0) const { // whether the next item can be reused
        Slot& slot = At(thread);
        std::lock_guard lock(slot.Lock);
        size_t next = size_t(slot.Cursor + 1);
        return next < slot.Items.size() && slot.Items[next];
    }

    int UsedCount() const { // number of items in use, of all threads
        int used = 0;
        for (int i = 0; i < m_slotCount; ++i) used += GetIndex(i) + 1;
        return used;
    }

    T Get(const P&... param, int thread = 0) {
        ProfilerScope scope("ObjectPool Get");
        Taken taken = Take(thread, "ObjectPool Get Pool", "ObjectPool Get Pop");
        if (taken.Item) return std::move(taken.Item);
        ProfilerScope build(taken.WithinMaximum ? "ObjectPool Get Ctor" : "ObjectPool get out of range");
        T item = m_ctor(param...);
        if constexpr (sizeof...(P) == 0)
            if (!item) item = m_ctor();
        return item;
    }

    // Like Get, with the asynchronous constructor.
    Task<T> GetAsync(P... param, int thread = 0) {
        Taken taken = Take(thread, "ObjectPool Async Get Pool", "ObjectPool Async Get Pop");
        if (taken.Item) co_return std::move(taken.Item);
        CtorAsync ctor = m_ctorAsync; // a copy, so that its captures live as long as the coroutine
        co_return co_await ctor(param...);
    }

    // Returns an item, normally to the thread index that it was taken from.
    void Recycle(T item, int thread = 0) {
        ProfilerScope scope("ObjectPool Recycle");
        Slot& slot = At(thread);
        std::unique_lock lock(slot.Lock);
        if (slot.IsParked(item)) return SimLog::Error("An item is returned to its pool twice");
        if (slot.Cursor < 0) { // no item is in use: this one was preloaded
            ProfilerScope preload("ObjectPool Recycle Preload");
            slot.Reserve(slot.Created + 1, m_maxCount);
            slot.Items[size_t(slot.Created++)] = std::move(item);
        } else if (slot.Cursor < m_maxCount) {
            ProfilerScope push("ObjectPool Recycle Push");
            slot.Items[size_t(slot.Cursor--)] = std::move(item);
        } else {
            lock.unlock();
            DisposeOf(std::move(item));
            lock.lock();
            --slot.Cursor;
        }
    }

    // Disposes of all kept items. From then on no items are kept.
    void Purge() {
        for (int i = 0; i < m_slotCount; ++i) {
            for (T& item : m_slots[size_t(i)].Items)
                if (T old = std::exchange(item, T()); old && m_dispose) m_dispose(std::move(old));
            m_slots[size_t(i)].Cursor = -1;
            m_slots[size_t(i)].Created = 0;
        }
        m_maxCount = m_threadCount = 0;
    }

  protected:
    int m_maxCount;

  private:
    // Items up to the cursor are in use, those above it are kept. Aligned to a cache line to avoid false sharing
    // between threads.
    struct alignas(64) Slot {
        std::mutex Lock;
        std::vector<T> Items = std::vector<T>(DefaultCount);
        int Cursor = -1;
        int Created = 0;

        void Reserve(int length, int maxCount) {
            if (size_t(length) <= Items.size()) return;
            size_t size = Items.size();
            while (size < size_t(length)) size *= 2;
            Items.resize(std::max(size, size_t(std::max(maxCount, 0))));
        }
        bool IsParked(const T& item) const {
            if constexpr (!std::is_copy_constructible_v<T>) return false; // unique owners can't return an item twice
            return item && std::find(Items.begin() + Cursor + 1, Items.end(), item) != Items.end();
        }
    };
    struct Taken {
        T Item; // none: a new one must be created
        bool WithinMaximum;
    };

    Slot& At(int thread) const {
        if (unsigned(thread) >= unsigned(m_slotCount)) throw IndexOutOfRangeError();
        return m_slots[size_t(thread)];
    }

    Taken Take(int thread, std::string_view step, std::string_view pop) {
        ProfilerScope scope(step);
        Slot& slot = At(thread);
        std::lock_guard lock(slot.Lock);
        slot.Reserve(slot.Cursor + 2, m_maxCount);
        int index = ++slot.Cursor;
        if (index >= m_maxCount) return {T(), false};
        ProfilerScope popScope(pop);
        Taken taken{std::exchange(slot.Items[size_t(index)], T()), true};
        if (!taken.Item) ++slot.Created;
        return taken;
    }

    void DisposeOf(T item) {
        if (m_dispose) {
            ProfilerScope scope("ObjectPool Recycle Dispose");
            m_dispose(std::move(item));
            return;
        }
        ProfilerScope scope("ObjectPool Default Recycle Without Dispose");
        if constexpr (sizeof...(P) == 1) SimLog::Warn("ObjectPool Default Recycle {0} Without Dispose", TypeName<T>());
    }

    std::unique_ptr<Slot[]> m_slots;
    int m_slotCount = 0;
    int m_threadCount;
    Ctor m_ctor;
    CtorAsync m_ctorAsync;
    Dispose m_dispose;
};

} // namespace common
