#pragma once
#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "common/clock.h"
#include "common/errors.h"
#include "common/log.h"
#include "common/profiler.h"
#include "common/task.h"
#include "common/type_name.h"

// Object pools with leases. A temporary item is free again when its lease ends, returned or not; a persistent one when
// it is returned. The views use them for effects and bullets. Where a lease must not end while the item is used, as in
// the simulation, call SetHold.
//
// No locks: a pool belongs to one thread, and items must be returned on the thread that took them.
namespace common {

// The clock for leases: milliseconds in 31 bits; negative numbers mean "no lease".
namespace ObjectPoolUtil {
inline int32_t GetTickCount(int32_t offset = 0) {
    return int32_t((uint32_t(Clock::TickCount()) + uint32_t(offset)) & 0x7fffffff);
}
// a - b; negative: a is before b. Correct across the wrap for times less than 12 days apart.
constexpr int32_t GetTickCountDiff(int32_t a, int32_t b) { return int32_t((uint32_t(a) - uint32_t(b)) << 1) >> 1; }
} // namespace ObjectPoolUtil

enum class ObjectPoolItemType : uint8_t {
    Temporary,
    Persistent,
    OutOfRange,           // created beyond the pool's maximum
    Initialization = 127, // the item must be (re)created before use
};

inline std::string ToText(ObjectPoolItemType itemType) {
    switch (itemType) {
    case ObjectPoolItemType::Temporary:
        return "Temporary";
    case ObjectPoolItemType::Persistent:
        return "Persistent";
    case ObjectPoolItemType::OutOfRange:
        return "OutOfRange";
    case ObjectPoolItemType::Initialization:
        return "Initialization";
    }
    return std::to_string(int(itemType));
}

// The interface for freeing pools of any type.
template <class... P>
class IObjectPoolInst {
  public:
    virtual ~IObjectPoolInst() = default;
    virtual int Priority() const = 0;
    virtual void Free(const P&... param, bool ignoreValid = false) = 0;
};

// T must be cheap to copy: a shared pointer, a handle or a small value. An optional argument of type P is passed to the
// constructor and the dispose delegate.
template <class T, class... P>
class ObjectPoolInst : public IObjectPoolInst<P...> {
    static_assert(sizeof...(P) <= 1);
    static constexpr bool HasParam = sizeof...(P) == 1;

  public:
    using ObjectCtor = std::function<T(const P&...)>;
    using ObjectCtorAsync = std::function<Task<T>(const P&...)>;
    using ObjectDispose = std::function<void(const T&, const P&...)>;

    static constexpr int InitCount = 2;
    static constexpr int MaxCount = 64;
    static constexpr int ValidTick = 16; // ms; default lease, and interval of CheckTemporaryListValid
    static constexpr int32_t REF_IDLE = -1;
    static constexpr int32_t REF_USED = 0x7fffffff;

    // The pool's record of an item, with its slot and lease. Callers may keep it to return the item.
    class ObjectPoolItemRef {
      public:
        ObjectPoolItemRef(int32_t instId, int32_t valid, T item,
                          ObjectPoolItemType itemType = ObjectPoolItemType::Persistent)
            : Item(std::move(item)), m_index(instId), m_valid(valid), m_itemType(itemType) {}

        int32_t InstId() const { return m_index; } // index of its slot
        int32_t Valid() const { return m_valid; }  // end of the lease, in GetTickCount time
        ObjectPoolItemType ItemType() const { return m_itemType; }
        bool IsIdle() const { return IsIdle(ObjectPoolUtil::GetTickCount()); }
        void UpdateValid(int32_t valid) { m_valid = ObjectPoolUtil::GetTickCount(valid); } // valid: ms from now
        void SetInvalid() { // the next user of this record gets a new item
            Lookup().erase(Item);
            m_itemType = ObjectPoolItemType::Initialization;
        }

        T Item;

      private:
        friend ObjectPoolInst;
        bool IsIdle(int32_t now) const { return m_valid < 0 || ObjectPoolUtil::GetTickCountDiff(now, m_valid) >= 0; }
        bool IsBuilding() const { return m_building && !m_building->IsDone(); }

        int32_t m_index;
        int32_t m_valid;
        ObjectPoolItemType m_itemType;
        std::optional<Task<>> m_building;
    };
    using ItemRef = std::shared_ptr<ObjectPoolItemRef>;

    // An item beyond the pool's maximum that is still in use.
    struct ObjectPoolDisposeItem {
        ObjectPoolInst* PoolInst;
        ObjectDispose Release;
        std::tuple<P...> Param;
    };

    explicit ObjectPoolInst(int poolIndex, int initCount = InitCount) : m_poolIndex(poolIndex) {
        if (initCount < 1) throw ArgumentOutOfRangeError("initCount");
        for (Slots& slots : m_items) slots.resize(size_t(initCount));
        Tables(); // created before the pool, so destroyed after it
    }
    ObjectPoolInst(const ObjectPoolInst&) = delete;
    ~ObjectPoolInst() override;

    ObjectPoolInst& SetCtor(ObjectCtor ctor) { return m_ctor = std::move(ctor), *this; }
    ObjectPoolInst& SetDispose(ObjectDispose dispose) { return m_dispose = std::move(dispose), *this; }
    ObjectPoolInst& SetAsyncCtor(ObjectCtorAsync ctor) { return m_ctorAsync = std::move(ctor), *this; }
    ObjectPoolInst& SetMaxCount(int count) { return m_maxCount = count, *this; } // slots per item type
    ObjectPoolInst& SetTickCount(int32_t tickCount) { return TickCount = tickCount, *this; }
    ObjectPoolInst& SetDebug(bool debug) { return m_debug = debug, *this; }
    // All items are held until they are returned; a full pool creates more. Call before taking any item.
    ObjectPoolInst& SetHold(bool hold) { return m_hold = hold, *this; }

    int Priority() const override { return m_poolIndex; }
    bool IsIdle() const { // whether the lease of the pool itself has ended
        return TickCount < 0 || ObjectPoolUtil::GetTickCountDiff(ObjectPoolUtil::GetTickCount(), TickCount) >= 0;
    }
    int GetCount(ObjectPoolItemType itemType) const { // the number of slots used so far
        if (size_t(itemType) >= m_counts.size()) throw IndexOutOfRangeError();
        return m_counts[size_t(itemType)];
    }

    // Take an item. valid: lease of temporary items in ms.
    ItemRef GetItemRef(const P&... param, ObjectPoolItemType itemType, int32_t valid = ValidTick);
    T GetItem(const P&... param, int32_t valid = ValidTick) {
        return GetItemRef(param..., ObjectPoolItemType::Temporary, valid)->Item;
    }
    // Creates an item even if others are free. When it is returned or its lease ends, it is added to the pool if there
    // is room. valid: end of the lease, in GetTickCount time.
    ItemRef GetOutOfRangeItem(const P&... param, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary,
                              int32_t valid = REF_IDLE, bool isAsync = false);
    // Like GetItemRef and GetItem, but with the asynchronous constructor. The lease starts with the call.
    Task<ItemRef> GetItemRefAsync(P... param, ObjectPoolItemType itemType, int32_t valid = ValidTick);
    Task<T> GetItemAsync(P... param, int32_t valid = ValidTick) {
        ItemRef ref = co_await GetItemRefAsync(param..., ObjectPoolItemType::Temporary, valid);
        co_return ref->Item;
    }

    // Return an item, with the type that was requested. valid: end of a further lease.
    void RecycleItem(const ItemRef& itemRef, const P&... param,
                     ObjectPoolItemType itemType = ObjectPoolItemType::Temporary, int32_t valid = REF_IDLE);
    void RecycleItem(const T& item, const P&... param, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary);
    void RecycleItem(const ItemRef& itemRef, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary,
                     int32_t valid = REF_IDLE)
    requires(HasParam)
    {
        RecycleItem(itemRef, P()..., itemType, valid);
    }
    void RecycleItem(const T& item, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary)
    requires(HasParam)
    {
        RecycleItem(item, P()..., itemType);
    }
    // Adds an item without a slot to the pool, or disposes of it. False: disposed of, and it wasn't in LookupDispose.
    bool RecycleOutRangeItem(const ItemRef& itemRef, const P&... param, ObjectPoolItemType itemType);
    // Adds an item to the pool, such as a preloaded one. False: the pool is full.
    bool TryRecycleOutRangeItem(const ItemRef& itemRef);
    // Recycles the temporary items beyond the maximum whose lease has ended. Called whenever an item is taken.
    static void CheckTemporaryListValid();

    // Disposes of all items; with ignoreValid, drops those in use without disposing of them.
    void Free(const P&... param, bool ignoreValid = false) override;
    void Reset() { // for the next user: keeps the items, but not m_ctor and m_dispose
        TickCount = REF_IDLE;
        m_indexs = {};
        m_ctor = nullptr;
        m_dispose = nullptr;
    }
    ObjectPoolInst& Clear() { // drops all items without disposing of them
        for (Slots& slots : m_items) std::fill(slots.begin(), slots.end(), nullptr);
        m_indexs = {};
        return *this;
    }
    void DumpObjectPoolInst(std::string_view msg) const;

    // Shared by all pools of this type on the calling thread.
    static std::unordered_map<T, ItemRef>& Lookup() { return Tables().Lookup; }
    static std::unordered_map<ItemRef, ObjectPoolDisposeItem>& LookupDispose() { return Tables().LookupDispose; }

    int32_t TickCount = REF_IDLE; // end of the lease of the pool itself

  private:
    using Slots = std::vector<ItemRef>;
    struct ThreadTables {
        std::unordered_map<T, ItemRef> Lookup;
        std::unordered_map<ItemRef, ObjectPoolDisposeItem> LookupDispose;
        std::vector<ItemRef> Temporary, Persistent; // items in LookupDispose, by requested type, in order
        int32_t CheckTick = 0;                      // time of the next CheckTemporaryListValid

        ThreadTables() { t_hasTables = true; }
        ~ThreadTables() { t_hasTables = false; }
        std::vector<ItemRef>& ListOf(ObjectPoolItemType itemType) {
            return itemType == ObjectPoolItemType::Temporary ? Temporary : Persistent;
        }
    };
    static ThreadTables& Tables() {
        thread_local ThreadTables tables;
        return tables;
    }
    // False once the thread's tables are destroyed, which static pools outlive.
    static inline thread_local bool t_hasTables = false;

    static bool HasItem(const T& item) { // pointers and handles count as an item unless they are null
        if constexpr (std::is_arithmetic_v<T> || !std::is_constructible_v<bool, const T&>)
            return true;
        else
            return bool(item);
    }
    ObjectPoolItemType KindOf(ObjectPoolItemType itemType) const { // with SetHold, all items are persistent
        return m_hold && itemType == ObjectPoolItemType::Temporary ? ObjectPoolItemType::Persistent : itemType;
    }

    // Steps of taking an item. isAsync: new records are returned without an item, to be created later.
    ItemRef Take(const P&... param, ObjectPoolItemType itemType, int32_t valid, bool isAsync);
    ItemRef GetTemporaryItem(const P&... param, int32_t valid, bool isAsync);
    ItemRef GetPersistentItem(const P&... param, bool isAsync);
    ItemRef GetOrCreateItemRef(const P&... param, Slots& slots, int index, ObjectPoolItemType itemType, int32_t valid,
                               bool isAsync);
    static Task<> Build(ItemRef itemRef, ObjectCtorAsync ctor, ObjectDispose dispose, P... param);
    static void SwapItemRef(Slots& slots, int source, int target);
    void Grow(Slots& slots) {
        slots.resize(size_t(std::min(int(slots.size()) * 2, std::max(m_maxCount, int(slots.size())))));
    }
    static void LogDuplicate(const ItemRef& itemRef, const ItemRef& exist);
    static void FreeList(std::vector<ItemRef>& list, const P&... param);

    std::array<Slots, 2> m_items;  // ring buffer of temporary items, stack of persistent ones
    std::array<int, 2> m_indexs{}; // next slot of the ring; number of persistent items in use
    std::array<int, 2> m_counts{}; // number of slots used so far
    int m_poolIndex;
    int m_maxCount = MaxCount;
    bool m_debug = false;
    bool m_hold = false;
    ObjectCtor m_ctor;
    ObjectCtorAsync m_ctorAsync;
    ObjectDispose m_dispose;
};

// RAII: takes an item and returns it at the end of the scope. Leased context(pool); context->Run();
template <class T, class... P>
class Leased {
    using Pool = ObjectPoolInst<T, P...>;

  public:
    explicit Leased(Pool& pool, const P&... param)
        : m_pool(pool), m_itemRef(pool.GetItemRef(param..., ObjectPoolItemType::Persistent)), m_param(param...) {}
    Leased(const Leased&) = delete;
    ~Leased() {
        auto giveBack = [this](const P&... param) {
            m_pool.RecycleItem(m_itemRef, param..., ObjectPoolItemType::Persistent);
        };
        try {
            std::apply(giveBack, m_param);
        } catch (const std::exception& error) { // from disposing of an item beyond the maximum
            SimLog::Exception(error);
        }
    }
    const T& operator*() const { return m_itemRef->Item; }
    const T& operator->() const { return m_itemRef->Item; }

  private:
    Pool& m_pool;
    typename Pool::ItemRef m_itemRef;
    std::tuple<P...> m_param;
};

} // namespace common

#include "common/pools/leased_pool.inl"
