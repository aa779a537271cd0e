#include <gtest/gtest.h>

#include <thread>

#include "common/pools/typed_pools.h"
#include "tests/common/log_capture.h"

using namespace common;

using IntPool = ObjectPool<std::unique_ptr<int>>;

TEST(ObjectPool, KeepsItemsUpToItsMaximum) {
    int built = 0;
    std::vector<int> disposed;
    IntPool pool(
        2, [&] { return std::make_unique<int>(built++); },
        [&](std::unique_ptr<int> item) { disposed.push_back(*item); });
    auto a = pool.Get(), b = pool.Get(), c = pool.Get();
    EXPECT_EQ(pool.Count(), 2); // the third is beyond the maximum
    EXPECT_EQ(pool.UsedCount(), 3);
    pool.Recycle(std::move(b));
    pool.Recycle(std::move(a));
    pool.Recycle(std::move(c));
    EXPECT_EQ(disposed, std::vector<int>{1});
    EXPECT_TRUE(pool.IsGetValid());
    EXPECT_EQ(*pool.Get(), 2);
    EXPECT_EQ(built, 3);
    pool.Purge();
    pool.Recycle(pool.Get());
    EXPECT_EQ(disposed, (std::vector<int>{1, 0, 3}));
}

TEST(ObjectPool, UsesPreloadedItems) {
    IntPool pool(8, [] { return std::make_unique<int>(-1); });
    for (int i = 0; i < 3; ++i) pool.Recycle(std::make_unique<int>(i), 1);
    EXPECT_EQ(pool.Count(1), 3);
    for (int i : {0, 1, 2, -1}) EXPECT_EQ(*pool.Get(1), i);
    EXPECT_THROW(pool.Get(4), IndexOutOfRangeError);
    EXPECT_THROW(pool.Recycle(nullptr, -1), IndexOutOfRangeError);
}

TEST(ObjectPool, SupportsAsyncConstructors) {
    LogCapture log;
    std::vector<TaskSource<std::unique_ptr<int>>> loads;
    ObjectPool<std::unique_ptr<int>, int> pool(1, [&](int) { return loads.emplace_back().GetTask(); });
    auto first = pool.GetAsync(5), second = pool.GetAsync(6);
    EXPECT_EQ(pool.Count(), 1);
    loads[1].SetError(std::make_exception_ptr(DataError("no asset")));
    EXPECT_THROW(second.Result(), DataError);
    EXPECT_FALSE(first.IsDone());
    loads[0].SetResult(std::make_unique<int>(5));
    // The failed one still counts as in use, so this one is beyond the maximum and dropped.
    pool.Recycle(std::move(first.Result()));
    EXPECT_EQ(log.Errors.size(), 1u);
    pool.Recycle(std::make_unique<int>(7));
    EXPECT_EQ(*pool.GetAsync(8).Result(), 7);
    EXPECT_THROW(pool.GetAsync(8, 9).Result(), IndexOutOfRangeError);
}

// All threads use the same indices, like callers that don't pass one.
TEST(ObjectPool, NeverLendsOneItemTwice) {
    IntPool pool(8, [] { return std::make_unique<int>(0); });
    std::atomic<int> clashes{0};
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&] {
            for (int i = 0; i < 20000; ++i) {
                std::unique_ptr<int> items[3];
                for (auto& item : items) {
                    item = pool.Get(i & 1);
                    if (++*item != 1) ++clashes;
                }
                for (auto& item : items) {
                    --*item;
                    pool.Recycle(std::move(item), i & 1);
                }
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(clashes, 0);
    EXPECT_EQ(pool.UsedCount(), 0);
}

// Scripts share items, and may return one that its owner has returned already.
TEST(ObjectPool, IgnoresASecondReturn) {
    ObjectPool<std::shared_ptr<int>> pool(8, 1, [] { return std::make_shared<int>(0); });
    const std::shared_ptr<int> item = pool.Get(), other = pool.Get();
    pool.Recycle(item);
    pool.Recycle(item);
    EXPECT_EQ(pool.UsedCount(), 1);
    EXPECT_NE(pool.Get(), pool.Get());
}

TEST(PooledList, IsReturnedOnExceptionsAndAfterMoves) {
    const std::string* memory = nullptr;
    try {
        PooledList<std::string> list;
        list.assign(100, "x");
        memory = list.data();
        PooledList<std::string> moved = std::move(list);
        throw FormatError();
    } catch (const FormatError&) {
    }
    EXPECT_EQ(ListPool<std::string>::Instance().UsedCount(), 0);
    PooledList<std::string> again, other;
    EXPECT_TRUE(again.empty());
    again.push_back("y");
    EXPECT_EQ(again.data(), memory);
    EXPECT_EQ(ListPool<std::string>::Instance().UsedCount(), 2);
}

TEST(ArrayPool, KeepsArraysByLengthAndClearsThem) {
    ArrayPool<int>& pool = ArrayPool<int>::Instance();
    auto array = pool.Get(4);
    std::vector<int>* first = array.get();
    (*array)[2] = 9;
    pool.Recycle(std::move(array));
    EXPECT_NE(pool.Get(4, 1).get(), first);
    array = pool.Get(4);
    EXPECT_EQ(array.get(), first);
    EXPECT_EQ(*array, std::vector<int>(4));
    EXPECT_THROW(pool.Recycle(nullptr), ArgumentNullError);
    EXPECT_THROW(pool.Get(-1), ArgumentError);
}
