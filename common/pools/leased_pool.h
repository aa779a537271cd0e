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

// Pools that lend an item for some milliseconds: a temporary item is free again when its lease ends, whether or not it
// was returned; a persistent one stays out until it is. Effects and bullets of the views live on that. Where a lease
// must not end under its borrower, as in the simulation, the pool is set to hold.
//
// No locks: a pool belongs to one thread at a time, and an item goes back on the thread that took it.
namespace common {

// The lease clock: milliseconds in 31 bits, so that a negative number can say "no lease".
namespace ObjectPoolUtil {
inline int32_t GetTickCount(int32_t offset = 0) {
    return int32_t((uint32_t(Clock::TickCount()) + uint32_t(offset)) & 0x7fffffff);
}
// Negative: a lies before b. Holds across the wrap for ticks less than 12 days apart.
constexpr int32_t GetTickCountDiff(int32_t a, int32_t b) { return int32_t((uint32_t(a) - uint32_t(b)) << 1) >> 1; }
} // namespace ObjectPoolUtil

enum class ObjectPoolItemType : uint8_t {
    Temporary,
    Persistent,
    OutOfRange,           // made beyond the maximum
    Initialization = 127, // its item must be built (again) before use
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

// A pool as the one who ends it sees it.
template <class... P>
class IObjectPoolInst {
  public:
    virtual ~IObjectPoolInst() = default;
    virtual int Priority() const = 0;
    virtual void Free(const P&... param, bool ignoreValid = false) = 0;
};

// T is copied freely: a shared pointer, a handle or a small value. With an argument type P the delegates are told what
// to build and to release.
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
    static constexpr int ValidTick = 16; // the usual lease, and the time between two sweeps
    static constexpr int32_t REF_IDLE = -1;
    static constexpr int32_t REF_USED = 0x7fffffff;

    // What the pool keeps for an item and hands out with it.
    class ObjectPoolItemRef {
      public:
        ObjectPoolItemRef(int32_t instId, int32_t valid, T item,
                          ObjectPoolItemType itemType = ObjectPoolItemType::Persistent)
            : Item(std::move(item)), m_index(instId), m_valid(valid), m_itemType(itemType) {}

        int32_t InstId() const { return m_index; } // slot
        int32_t Valid() const { return m_valid; }  // end of the lease
        ObjectPoolItemType ItemType() const { return m_itemType; }
        bool IsIdle() const { return IsIdle(ObjectPoolUtil::GetTickCount()); }
        void UpdateValid(int32_t valid) { m_valid = ObjectPoolUtil::GetTickCount(valid); }
        void SetInvalid() { // the next one who gets this handle gets a new item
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

    // An item beyond the maximum that waits to be returned, adopted or released.
    struct ObjectPoolDisposeItem {
        ObjectPoolInst* PoolInst;
        ObjectDispose Release;
        std::tuple<P...> Param;
    };

    explicit ObjectPoolInst(int poolIndex, int initCount = InitCount) : m_poolIndex(poolIndex) {
        if (initCount < 1) throw ArgumentOutOfRangeError("initCount");
        for (Slots& slots : m_items) slots.resize(size_t(initCount));
        Tables(); // made first, they go last
    }
    ObjectPoolInst(const ObjectPoolInst&) = delete;
    ~ObjectPoolInst() override;

    ObjectPoolInst& SetCtor(ObjectCtor ctor) { return m_ctor = std::move(ctor), *this; }
    ObjectPoolInst& SetDispose(ObjectDispose dispose) { return m_dispose = std::move(dispose), *this; }
    ObjectPoolInst& SetAsyncCtor(ObjectCtorAsync ctor) { return m_ctorAsync = std::move(ctor), *this; }
    ObjectPoolInst& SetMaxCount(int count) { return m_maxCount = count, *this; } // slots of each kind
    ObjectPoolInst& SetTickCount(int32_t tickCount) { return TickCount = tickCount, *this; }
    ObjectPoolInst& SetDebug(bool debug) { return m_debug = debug, *this; }
    // No lease ends by itself and no item is lent twice: a full pool builds one more. Set before the first take.
    ObjectPoolInst& SetHold(bool hold) { return m_hold = hold, *this; }

    int Priority() const override { return m_poolIndex; }
    bool IsIdle() const { // the lease of the pool itself
        return TickCount < 0 || ObjectPoolUtil::GetTickCountDiff(ObjectPoolUtil::GetTickCount(), TickCount) >= 0;
    }
    int GetCount(ObjectPoolItemType itemType) const { // the most slots ever used
        if (size_t(itemType) >= m_counts.size()) throw IndexOutOfRangeError();
        return m_counts[size_t(itemType)];
    }

    // Taking. `valid`: milliseconds, for temporary items.
    ItemRef GetItemRef(const P&... param, ObjectPoolItemType itemType, int32_t valid = ValidTick);
    T GetItem(const P&... param, int32_t valid = ValidTick) {
        return GetItemRef(param..., ObjectPoolItemType::Temporary, valid)->Item;
    }
    // One more, whatever is free. It joins the pool when it comes back, or when its lease ends and there is room.
    ItemRef GetOutOfRangeItem(const P&... param, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary,
                              int32_t valid = REF_IDLE, bool isAsync = false);
    // As GetItemRef and GetItem, with the asynchronous constructor. The lease runs from the call on.
    Task<ItemRef> GetItemRefAsync(P... param, ObjectPoolItemType itemType, int32_t valid = ValidTick);
    Task<T> GetItemAsync(P... param, int32_t valid = ValidTick) {
        ItemRef ref = co_await GetItemRefAsync(param..., ObjectPoolItemType::Temporary, valid);
        co_return ref->Item;
    }

    // Returning, with the kind that was asked for. `valid` is the end of a further lease.
    void RecycleItem(const ItemRef& itemRef, const P&... param,
                     ObjectPoolItemType itemType = ObjectPoolItemType::Temporary, int32_t valid = REF_IDLE);
    void RecycleItem(const T& item, const P&... param, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary);
    void RecycleItem(const ItemRef& itemRef, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary,
                     int32_t valid = REF_IDLE) requires(HasParam) {
        RecycleItem(itemRef, P()..., itemType, valid);
    }
    void RecycleItem(const T& item, ObjectPoolItemType itemType = ObjectPoolItemType::Temporary) requires(HasParam) {
        RecycleItem(item, P()..., itemType);
    }
    // Settles an item that has no slot. False: it was neither adopted nor known.
    bool RecycleOutRangeItem(const ItemRef& itemRef, const P&... param, ObjectPoolItemType itemType);
    // Takes an item into the pool, such as one that was built ahead of use. False: the pool is full.
    bool TryRecycleOutRangeItem(const ItemRef& itemRef);
    // Settles the items beyond the maximum whose lease has ended; every take calls it.
    static void CheckTemporaryListValid();

    // Releases everything. With ignoreValid, what is out is only dropped.
    void Free(const P&... param, bool ignoreValid = false) override;
    void Reset() { // as new, but for the items
        TickCount = REF_IDLE;
        m_indexs = {};
        m_ctor = nullptr;
        m_dispose = nullptr;
    }
    ObjectPoolInst& Clear() { // drops the items without releasing them
        for (Slots& slots : m_items) std::fill(slots.begin(), slots.end(), nullptr);
        m_indexs = {};
        return *this;
    }
    void DumpObjectPoolInst(std::string_view msg) const;

    // Of the calling thread and all its pools of this type.
    static std::unordered_map<T, ItemRef>& Lookup() { return Tables().Lookup; }
    static std::unordered_map<ItemRef, ObjectPoolDisposeItem>& LookupDispose() { return Tables().LookupDispose; }

    int32_t TickCount = REF_IDLE; // end of the lease of the pool itself

  private:
    using Slots = std::vector<ItemRef>;
    struct ThreadTables {
        std::unordered_map<T, ItemRef> Lookup;
        std::unordered_map<ItemRef, ObjectPoolDisposeItem> LookupDispose;
        std::vector<ItemRef> Temporary, Persistent; // the items of LookupDispose by the kind asked for, in order
        int32_t CheckTick = 0;                      // of the next sweep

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
    // Static pools outlive the main thread's tables.
    static inline thread_local bool t_hasTables = false;

    static bool HasItem(const T& item) { // a value always is one, a reference when it refers to something
        if constexpr (std::is_arithmetic_v<T> || !std::is_constructible_v<bool, const T&>)
            return true;
        else
            return bool(item);
    }
    ObjectPoolItemType KindOf(ObjectPoolItemType itemType) const { // held items are all persistent
        return m_hold && itemType == ObjectPoolItemType::Temporary ? ObjectPoolItemType::Persistent : itemType;
    }

    // The steps of a take. isAsync: new handles are left to be built.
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

    std::array<Slots, 2> m_items;  // by kind: the ring of temporary items and the stack of persistent ones
    std::array<int, 2> m_indexs{}; // the ring's next slot; the number of persistent items out
    std::array<int, 2> m_counts{}; // the slots from here on are empty
    int m_poolIndex;
    int m_maxCount = MaxCount;
    bool m_debug = false;
    bool m_hold = false;
    ObjectCtor m_ctor;
    ObjectCtorAsync m_ctorAsync;
    ObjectDispose m_dispose;
};

// An item that goes back on every way out: Leased context(pool); context->Run();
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
        } catch (const std::exception& error) { // from what releases an item beyond the maximum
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
