#include <gtest/gtest.h>

#include <map>
#include <random>
#include <thread>

#include "lockstep/frame/collections.h"

namespace lockstep {
namespace {

// A heap that owns its memory.
struct Heap : FrameHeap {
    explicit Heap(uint32_t capacity) : Memory(capacity / 16 + 1) {
        Bind(reinterpret_cast<std::byte*>(Memory.data()), capacity, &State);
        Reset();
    }
    struct alignas(16) Unit {
        std::byte Bytes[16];
    };
    std::vector<Unit> Memory;
    FrameHeap::State State;
};

using Dictionary = FrameDictionary<int32_t, int64_t>;

TEST(Heap, BlocksDontOverlapAndAreReused) {
    Heap heap(1 << 20);
    std::mt19937 random(1);
    std::map<uint32_t, std::pair<uint32_t, uint8_t>> blocks; // offset: size, fill
    uint32_t highest = 0;
    for (int i = 0; i < 60000; ++i) {
        if (blocks.size() < 200 && random() % 2) {
            uint32_t size = random() % 3 ? random() % 100 : random() % 3000;
            uint32_t at = heap.Allocate(size);
            ASSERT_TRUE(at > 0 && at % 16 == 0 && at + size <= heap.Used());
            auto next = blocks.lower_bound(at);
            ASSERT_TRUE(next == blocks.end() || at + size <= next->first);
            ASSERT_TRUE(next == blocks.begin() || std::prev(next)->first + std::prev(next)->second.first <= at);
            auto fill = uint8_t(random());
            std::memset(heap.At(at), fill, size);
            blocks[at] = {size, fill};
        } else if (!blocks.empty()) {
            auto block = std::next(blocks.begin(), long(random() % blocks.size()));
            auto [size, fill] = block->second;
            for (uint32_t b = 0; b < size; ++b) ASSERT_EQ(*heap.At<uint8_t>(block->first + b), fill);
            heap.Free(block->first, size);
            blocks.erase(block);
        }
        if (i == 30000) highest = heap.Used();
    }
    EXPECT_LT(heap.Used(), highest * 5 / 4); // freed memory is reused
    for (auto& [at, block] : blocks) heap.Free(at, block.first);
    EXPECT_EQ(heap.Live(), 0u);
}

TEST(Heap, FailedAllocationsChangeNothing) {
    Heap heap(1 << 16);
    auto list = FrameList<int64_t>(&heap, FrameList<int64_t>::Allocate(heap, 1000));
    auto dictionary = Dictionary(&heap, Dictionary::Allocate(heap, 512));
    auto before = heap.State;
    for (size_t size : {size_t(1) << 16, size_t(1) << 31, (size_t(1) << 32) + 16, ~size_t(0)})
        EXPECT_THROW(heap.Allocate(size), std::bad_alloc);
    EXPECT_THROW(list.Reserve(INT32_MAX), std::bad_alloc);
    EXPECT_THROW(dictionary.Reserve(INT32_MAX), std::bad_alloc);
    EXPECT_THROW(Dictionary::Allocate(heap, INT32_MAX), std::bad_alloc);
    EXPECT_EQ(heap.State.Live, before.Live);
    EXPECT_EQ(heap.State.Used, before.Used);
    int added = 0;
    EXPECT_THROW(for (;; ++added) list.Add(added), std::bad_alloc);
    EXPECT_EQ(list.Count(), added);
    for (int i = 0; i < added; ++i) ASSERT_EQ(list[i], i);
}

TEST(Heap, AllocatingIsThreadSafe) {
    Heap heap(8 << 20);
    std::vector<std::thread> threads;
    std::vector<int> sums(4);
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&, t] {
            for (int round = 0; round < 200; ++round) {
                FrameList<int32_t> list(&heap, FrameList<int32_t>::Allocate(heap, 1));
                for (int i = 0; i < 100; ++i) list.Add(t * 1000 + i);
                for (int i = 0; i < 100; ++i) sums[size_t(t)] += list[i] == t * 1000 + i;
            }
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(sums, std::vector<int>(4, 20000));
}

TEST(Heap, ListsBehaveLikeVectors) {
    Heap heap(1 << 20);
    uint32_t ptr = FrameList<int32_t>::Allocate(heap, 0);
    FrameList<int32_t> list(&heap, ptr);
    std::vector<int32_t> model;
    std::mt19937 random(2);
    for (int i = 0; i < 20000; ++i) {
        int at = model.empty() ? 0 : int(random() % model.size()), value = int(random() % 50);
        switch (random() % (model.size() > 300 ? 10 : 6)) {
        case 0:
            list.Insert(at, value);
            model.insert(model.begin() + at, value);
            break;
        case 1:
            // An element of the list itself.
            if (!model.empty()) {
                list.Add(list[at]);
                model.push_back(int32_t(model[size_t(at)]));
            }
            break;
        case 2:
        case 3:
            list.Add(value);
            model.push_back(value);
            break;
        case 4: {
            auto found = std::find(model.begin(), model.end(), value);
            ASSERT_EQ(list.IndexOf(value), found == model.end() ? -1 : found - model.begin());
            ASSERT_EQ(list.Remove(value), found != model.end());
            if (found != model.end()) model.erase(found);
            break;
        }
        case 9:
            list.Clear();
            model.clear();
            break;
        default:
            if (!model.empty()) {
                list.RemoveAt(at);
                model.erase(model.begin() + at);
            }
        }
        ASSERT_TRUE(std::equal(list.begin(), list.end(), model.begin(), model.end()));
    }
    EXPECT_THROW(list[list.Count()], common::IndexOutOfRangeError);
    EXPECT_THROW(list[-1], common::IndexOutOfRangeError);
    EXPECT_THROW(list.Insert(-1, 0), common::IndexOutOfRangeError);
    EXPECT_THROW(list.RemoveAt(list.Count()), common::IndexOutOfRangeError);
    FrameList<int32_t>::Free(heap, ptr);
    EXPECT_EQ(heap.Live(), 0u);
    EXPECT_THROW(FrameList<int32_t>(&heap, ptr), common::InvalidOperationError); // freed
    EXPECT_THROW(FrameList<int32_t>().Add(1), common::InvalidOperationError);
    EXPECT_THROW(Dictionary().Add(1, 1), common::InvalidOperationError);
    EXPECT_EQ(FrameList<int32_t>().Count() + Dictionary().Count(), 0);
    EXPECT_EQ(Dictionary().TryGet(1), nullptr);
    for (auto pair : Dictionary()) FAIL() << pair.Key;
}

// The expected behaviour of a dictionary: slots in order, and a stack of free ones.
struct Model {
    struct Slot {
        int32_t Key;
        int64_t Value;
        bool Used;
    };
    std::vector<Slot> Slots;
    std::vector<size_t> Free;
    Slot* Find(int32_t key) {
        for (Slot& s : Slots)
            if (s.Used && s.Key == key) return &s;
        return nullptr;
    }
    void Add(int32_t key, int64_t value) {
        if (Free.empty()) {
            Free.push_back(Slots.size());
            Slots.push_back({});
        }
        Slots[Free.back()] = {key, value, true};
        Free.pop_back();
    }
    void Remove(int32_t key) {
        Slot* slot = Find(key);
        slot->Used = false;
        Free.push_back(size_t(slot - Slots.data()));
    }
    std::vector<std::pair<int32_t, int64_t>> Walk() const {
        std::vector<std::pair<int32_t, int64_t>> all;
        for (const Slot& s : Slots)
            if (s.Used) all.emplace_back(s.Key, s.Value);
        return all;
    }
};

TEST(Heap, DictionariesKeepTheirSlots) {
    Heap heap(1 << 20);
    uint32_t ptr = Dictionary::Allocate(heap, 0);
    Dictionary dictionary(&heap, ptr);
    Model model;
    std::mt19937 random(3);
    for (int i = 0; i < 40000; ++i) {
        int32_t key = int32_t(random() % 200) - 100;
        int64_t value = int64_t(random());
        Model::Slot* known = model.Find(key);
        ASSERT_EQ(dictionary.Contains(key), known != nullptr);
        switch (random() % 4) {
        case 0:
            if (known) {
                EXPECT_THROW(dictionary.Add(key, value), common::ArgumentError);
            } else {
                ASSERT_EQ(dictionary.Add(key, value), value);
                model.Add(key, value);
            }
            break;
        case 1:
            dictionary.Set(key, value);
            if (known)
                known->Value = value;
            else
                model.Add(key, value);
            break;
        default:
            ASSERT_EQ(dictionary.Remove(key), known != nullptr);
            if (known) model.Remove(key);
        }
        if (random() % 5000 == 0) {
            dictionary.Clear();
            model = {};
        }
        ASSERT_EQ(size_t(dictionary.Count()), model.Slots.size() - model.Free.size());
        if (i % 16) continue;
        std::vector<std::pair<int32_t, int64_t>> walk;
        for (auto [k, v] : dictionary) walk.emplace_back(k, v);
        ASSERT_EQ(walk, model.Walk());
    }
    EXPECT_THROW(dictionary[1000], common::KeyNotFoundError);
    Dictionary::Free(heap, ptr);
    EXPECT_EQ(heap.Live(), 0u);
}

TEST(Heap, DictionariesMayChangeDuringIteration) {
    Heap heap(1 << 20);
    Dictionary dictionary(&heap, Dictionary::Allocate(heap, 4));
    for (int i = 0; i < 6; ++i) dictionary.Add(i, i);
    std::vector<int32_t> seen;
    for (auto [key, value] : dictionary) {
        int32_t k = key;
        seen.push_back(k);
        // Slots before, at and after the current one.
        if (k == 1) {
            dictionary.Remove(0);
            dictionary.Remove(1);
            dictionary.Remove(3);
        }
        if (k == 2) dictionary.Add(100, 0); // takes the slot of 3, still to come
        if (k == 4) dictionary.Add(101, 0); // takes the slot of 1, already passed
        if (k == 5)
            for (int i = 200; i < 220; ++i)
                dictionary.Add(i, 0); // the first takes the slot of 0, the others grow the memory
    }
    std::vector<int32_t> expected{0, 1, 2, 100, 4, 5};
    for (int i = 201; i < 220; ++i) expected.push_back(i);
    EXPECT_EQ(seen, expected);
    for (auto pair : dictionary) dictionary.Remove(int32_t(pair.Key));
    EXPECT_EQ(dictionary.Count(), 0);
}

} // namespace
} // namespace lockstep
