#include <gtest/gtest.h>

#include <set>
#include <thread>

#include "common/pools/per_thread_pools.h"
#include "common/pools/pool_collection.h"
#include "tests/common/log_capture.h"

using namespace common;
using enum ObjectPoolItemType;

namespace {

using Item = std::shared_ptr<int>;
using KeyedPool = ObjectPoolInst<Item, int>;

// A pool whose items are numbered in order of creation.
class LeasedPool : public testing::Test {
  protected:
    LeasedPool() {
        // The clock continues from test to test, as the thread's tables keep the time of the next check.
        s_start += 100'000;
        Pass(0);
        Pool.SetCtor([this](int) { return std::make_shared<int>(Built++); });
        Pool.SetDispose([this](const Item& item, int param) { Disposed.emplace_back(*item, param); });
    }
    ~LeasedPool() override { Clock::Reset(); }
    void Pass(int32_t milliseconds) { Clock::Set(s_start += milliseconds); }
    int Take() { return *Pool.GetItem(0); }

    using Releases = std::vector<std::pair<int, int>>; // item, argument

    LogCapture Log;
    int Built = 0;
    Releases Disposed;
    KeyedPool Pool{-1};

  private:
    static inline int32_t s_start = 0;
};

} // namespace

TEST(LeaseClock, ComparesAcrossTheWrap) {
    const std::array<int32_t, 3> cases[] = {
        {100, 84, 16},
        {84, 100, -16},
        {5, 0x7ffffffb, 10},
        {0x7ffffffb, 5, -10},
        {0, 0x7fffffff, 1},
        {0x3fffffff, 0, 0x3fffffff},
        {0x40000000, 0, -0x40000000},
        {0, 0x40000000, -0x40000000},
    };
    for (auto [a, b, difference] : cases)
        EXPECT_EQ(ObjectPoolUtil::GetTickCountDiff(a, b), difference) << a << " " << b;
    const std::pair<int32_t, int32_t> readings[] = {{0x7fffffff, 15}, {INT32_MIN, 16}, {-1, 15}};
    for (auto [clock, tick] : readings) {
        Clock::Set(clock);
        EXPECT_EQ(ObjectPoolUtil::GetTickCount(16), tick);
    }
    Clock::Reset();
}

TEST_F(LeasedPool, ItemsAreFreeWhenTheirLeaseEnds) {
    for (int32_t start : {1000, 0x7ffffff8}) { // the second lease ends after the wrap of the clock
        Pool.Free(0);
        Built = 0;
        Clock::Set(start);
        for (int i : {0, 1, 2}) EXPECT_EQ(Take(), i); // the ring grows
        Clock::Set(int32_t(uint32_t(start) + 15));
        EXPECT_EQ(Take(), 3);
        Clock::Set(int32_t(uint32_t(start) + 16));
        for (int i : {0, 1, 2}) EXPECT_EQ(Take(), i);
    }
}

TEST_F(LeasedPool, PrefersTheItemThatIsFreeSooner) {
    auto a = Pool.GetItemRef(0, Temporary, 20), b = Pool.GetItemRef(0, Temporary, 20);
    Pool.RecycleItem(b);
    EXPECT_EQ(Pool.GetItemRef(0, Temporary), b);
    EXPECT_EQ(b->InstId(), 0);
    EXPECT_EQ(a->InstId(), 1);
}

TEST_F(LeasedPool, FullPoolsLendItemsTwiceUnlessTheyHold) {
    Pool.SetMaxCount(3);
    std::set<int> lent;
    for (int i = 0; i < 5; ++i) lent.insert(Take());
    EXPECT_EQ(lent.size(), 3u);

    KeyedPool held(-1);
    held.SetMaxCount(3).SetHold(true).SetCtor([this](int) { return std::make_shared<int>(Built++); });
    held.SetDispose([this](const Item& item, int param) { Disposed.emplace_back(*item, param); });
    std::vector<Item> items;
    for (int i = 0; i < 5; ++i) {
        items.push_back(held.GetItem(i));
        Pass(1000);
    }
    EXPECT_EQ(std::set<Item>(items.begin(), items.end()).size(), 5u);
    for (const Item& item : items) held.RecycleItem(item);
    EXPECT_EQ(Disposed, (Releases{{6, 3}, {7, 4}})); // each with the argument that it was created with
    for (int i = 0; i < 3; ++i) held.GetItem(0);
    EXPECT_EQ(Built, 8);
    EXPECT_TRUE(Log.Errors.empty());
}

TEST_F(LeasedPool, PersistentItemsAreReturnedOnceInAnyOrder) {
    KeyedPool::ItemRef refs[3];
    for (auto& ref : refs) ref = Pool.GetItemRef(0, Persistent);
    Pass(5000);
    Pool.RecycleItem(refs[0], Persistent);
    Pool.RecycleItem(refs[0], Persistent); // a second return is rejected
    EXPECT_EQ(Log.Errors.size(), 1u);
    Pool.RecycleItem(refs[2]->Item, Persistent);
    EXPECT_EQ(Pool.GetItemRef(0, Persistent), refs[2]);
    EXPECT_EQ(Pool.GetItemRef(0, Persistent), refs[0]);
    EXPECT_EQ(Built, 3);
}

TEST_F(LeasedPool, ItemsBeyondTheMaximumAreKeptOrDisposedOf) {
    auto soon = Pool.GetOutOfRangeItem(7, Temporary, ObjectPoolUtil::GetTickCount(30));
    auto late = Pool.GetOutOfRangeItem(8, Temporary, ObjectPoolUtil::GetTickCount(100));
    Pass(30);
    Pool.CheckTemporaryListValid();
    EXPECT_EQ(soon->ItemType(), Temporary); // its lease ended: added to the pool
    EXPECT_EQ(late->ItemType(), OutOfRange);
    EXPECT_EQ(Pool.GetItemRef(0, Temporary), soon);
    Pass(70);
    Pool.CheckTemporaryListValid();
    EXPECT_EQ(Pool.GetItemRef(0, Persistent), late); // added to the emptier of the two lists

    Pool.SetMaxCount(2);
    Pool.GetItemRef(0, Persistent);
    auto beyond = Pool.GetItemRef(9, Persistent);
    Pool.RecycleItem(beyond, 0, Persistent);
    EXPECT_EQ(Disposed, (Releases{{3, 9}}));
    EXPECT_TRUE(KeyedPool::LookupDispose().empty());

    Pool.RecycleItem(std::make_shared<int>(50), 6, Persistent); // an unknown item, while the pool is full
    EXPECT_EQ(Disposed.back(), std::pair(50, 6));
    ASSERT_EQ(Log.Errors.size(), 1u);
    EXPECT_TRUE(Log.Errors[0].starts_with("Recycle out of range item failed! item: "));

    Pool.SetDispose(nullptr);
    auto loose = Pool.GetItemRef(0, Persistent); // not tracked without a dispose delegate
    for (int i = 0; i < 2; ++i) Pool.RecycleItem(loose, 0, Persistent);
    EXPECT_EQ(Log.Errors.size(), 3u);
}

TEST_F(LeasedPool, FailedConstructorsLeaveThePoolUnchanged) {
    Pool.SetCtor([this](int param) {
        if (param < 0) throw DataError("no");
        return std::make_shared<int>(Built++);
    });
    Take();
    EXPECT_THROW(Pool.GetItem(-1), DataError);
    EXPECT_EQ(Take(), 1);

    ObjectPoolInst<Item> plain(-1);
    EXPECT_THROW(plain.GetItem(), ArgumentError); // no constructor
    Item same = std::make_shared<int>(0);
    plain.SetCtor([&] { return same; });
    EXPECT_EQ(plain.GetItem(), same);
    EXPECT_THROW(plain.GetItem(), ArgumentError);
    plain.SetCtor([] { return std::make_shared<int>(1); });
    EXPECT_EQ(*plain.GetItem(), 1);
}

TEST_F(LeasedPool, FreeContinuesAfterExceptions) {
    std::vector<KeyedPool::ItemRef> refs;
    for (int i = 0; i < 3; ++i) refs.push_back(Pool.GetItemRef(0, Temporary));
    Pool.RecycleItem(refs[0]);
    Pool.RecycleItem(refs[2]);
    Pool.GetOutOfRangeItem(4);
    Pool.SetDispose([this](const Item& item, int param) {
        Disposed.emplace_back(*item, param);
        if (*item == 0) throw DataError("stuck");
    });
    Pool.Free(5, true); // items in use are dropped without disposing of them
    EXPECT_EQ(Disposed, (Releases{{3, 5}, {0, 5}, {2, 5}}));
    EXPECT_EQ(Log.Errors, std::vector<std::string>{"stuck"});
    EXPECT_TRUE(KeyedPool::Lookup().empty());
    EXPECT_EQ(Take(), 4);
}

TEST_F(LeasedPool, InvalidatedRecordsGetANewItem) {
    auto ref = Pool.GetItemRef(3, Persistent);
    Pool.RecycleItem(ref, Persistent);
    ref->SetInvalid();
    EXPECT_EQ(Pool.GetItemRef(4, Persistent), ref);
    EXPECT_EQ(*ref->Item, 1);
    EXPECT_EQ(ref->ItemType(), Persistent);
    EXPECT_EQ(Disposed, (Releases{{0, 4}}));
}

TEST_F(LeasedPool, DestroyedItemsAreCreatedAgain) {
    auto ref = Pool.GetItemRef(3, Persistent);
    Pool.RecycleItem(ref, Persistent);
    KeyedPool::Lookup().erase(std::exchange(ref->Item, nullptr)); // like a reference to an object of a closed scene
    const Item item = Pool.GetItemRef(4, Persistent)->Item;
    ASSERT_TRUE(item);
    Pool.RecycleItem(item, 4, Persistent);
    EXPECT_EQ(Pool.GetItemRef(5, Persistent)->Item, item);
    EXPECT_EQ(Built, 2);
}

TEST_F(LeasedPool, AsyncItemsAreCreatedOnce) {
    std::vector<TaskSource<Item>> loads;
    Pool.SetMaxCount(2).SetAsyncCtor([&](int) { return loads.emplace_back().GetTask(); });
    std::vector<Task<KeyedPool::ItemRef>> tasks;
    for (int i = 0; i < 3; ++i) tasks.push_back(Pool.GetItemRefAsync(i, Temporary, 1000)); // the third shares a record
    ASSERT_EQ(loads.size(), 2u);
    loads[0].SetResult(std::make_shared<int>(10));
    loads[1].SetError(std::make_exception_ptr(DataError("no asset")));
    EXPECT_EQ(*tasks[0].Result()->Item, 10);
    EXPECT_EQ(tasks[2].Result(), tasks[0].Result());
    EXPECT_THROW(tasks[1].Result(), DataError);

    Pass(5000);
    auto retry = Pool.GetItemRefAsync(4, Temporary, 1000); // the failed one is created again
    ASSERT_EQ(loads.size(), 3u);
    loads[2].SetResult(std::make_shared<int>(11));
    EXPECT_EQ(*retry.Result()->Item, 11);
    EXPECT_EQ(*Pool.GetItemAsync(4).Result(), 10); // ready at once
    EXPECT_TRUE(Disposed.empty());
    EXPECT_EQ(Built, 0);
}

TEST(PerThreadPools, ArePerThreadAndHoldItems) {
    auto& pool = ListPoolThreadSafe<int>::Instance();
    std::thread([&] { EXPECT_NE(&ListPoolThreadSafe<int>::Instance(), &pool); }).join();
    Clock::Set(0);
    auto first = pool.GetItem();
    first->push_back(1);
    Clock::Set(60'000);
    EXPECT_NE(pool.GetItem(), first);
    pool.RecycleItem(first);
    EXPECT_EQ(pool.GetItemPersistent(false), first);
    EXPECT_EQ(first->size(), 1u);
    pool.RecycleItemPersistent(first);
    {
        Leased lease(pool);
        EXPECT_EQ(*lease, first);
        EXPECT_EQ(lease->size(), 1u);
    }
    EXPECT_EQ(pool.GetItem(), first);
    EXPECT_TRUE(first->empty());
    Clock::Reset();
}

TEST(PoolCollection, LendsPoolsInRotation) {
    using Collection = ObjectPoolCollection<Item>;
    Clock::Set(1000);
    auto first = Collection::GetPool(), second = Collection::GetPool();
    EXPECT_NE(first, second);
    EXPECT_EQ(Collection::GetPool(), first); // a new pool is lent without a lease
    EXPECT_EQ(Collection::GetPool(), second);
    EXPECT_EQ(Collection::GetPool()->Priority(), 2); // both are lent: the registry grows
    Clock::Set(1016);
    EXPECT_EQ(Collection::GetPool(), second);
    for (int outside : {-1, 4}) EXPECT_EQ(Collection::TryGetPool(outside), nullptr);
    Clock::Reset();
}
