#include "common/ordered_map.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <random>

using namespace common;

namespace {

std::string Keys(const OrderedMap<std::string, int>& map) {
    std::string keys;
    for (auto [key, value] : map) keys += key;
    return keys;
}

} // namespace

TEST(OrderedMap, IteratesInOrderOfSlots) {
    OrderedMap<std::string, int> map{{"a", 1}, {"b", 2}, {"c", 3}, {"d", 4}};
    EXPECT_TRUE(map.Remove("a"));
    EXPECT_TRUE(map.Remove("c"));
    EXPECT_FALSE(map.Remove("c"));
    EXPECT_EQ(Keys(map), "bd");
    for (const char* key : {"e", "f", "g"}) map.Add(key, 0); // the slot freed last is taken first
    EXPECT_EQ(Keys(map), "fbedg");

    OrderedMap<std::string, int> copy = map, moved = std::move(map);
    EXPECT_EQ(Keys(copy), Keys(moved));
    map.Set("x", 1);
    EXPECT_EQ(Keys(map), "x");
    copy.Clear();
    EXPECT_EQ(Keys(copy), "");
    EXPECT_EQ(copy.TryGet("b"), nullptr);
}

TEST(OrderedMap, ThrowsForDuplicateAndMissingKeys) {
    OrderedMap<int, int> map{{1, 10}};
    EXPECT_THROW(map.Add(1, 11), ArgumentError);
    EXPECT_THROW(map[2], KeyNotFoundError);
    map.Set(1, 12);
    EXPECT_EQ(map[1], 12);
    EXPECT_EQ(map.GetOrAdd(2), 0);
}

TEST(OrderedMap, AgreesWithStdMapOverManyChanges) {
    OrderedMap<int, std::shared_ptr<int>> map;
    std::map<int, int> expected;
    std::mt19937 random(7);
    for (int i = 0; i < 20000; ++i) {
        int key = int(random() % 500) - 250;
        if (random() % 2) {
            map.Set(key, std::make_shared<int>(i));
            expected[key] = i;
            continue;
        }
        std::weak_ptr<int> removed;
        if (map.Contains(key)) removed = map[key];
        ASSERT_EQ(map.Remove(key), expected.erase(key) == 1);
        ASSERT_TRUE(removed.expired()); // a free slot keeps nothing alive
    }
    ASSERT_EQ(map.Count(), int(expected.size()));
    for (auto [key, value] : map) EXPECT_EQ(*value, expected.at(key));
}
