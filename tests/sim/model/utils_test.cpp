#include <gtest/gtest.h>

#include <thread>

#include "common/log.h"
#include "sim/model/collection_extensions.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/log_utils.h"
#include "sim/model/qrandom.h"
#include "sim/model/random_weight_util.h"
#include "sim/model/sort_util.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/model/model_frame.h"

// General helper functions of the simulation.
namespace sim::tests {
namespace {

struct Item {
    int32_t Key;
    char Name;
};

TEST(SortUtil, OrderOfEqualElementsIsDeterministic) {
    BareFrame bare;
    for (auto [before, after] : {std::pair("2a 1b 2c 1d 2e", "1d 1b 2c 2a 2e"),
                                 {"2a 2b 1c", "1c 2b 2a"},
                                 {"1a 1b 1c", "1a 1b 1c"},
                                 {"3a", "3a"},
                                 {"", ""}}) {
        auto list = bare.Frame.Resolve(bare.Frame.AllocateList<Item>());
        for (const char* c = before; *c; c += c[2] ? 3 : 2) list.Add({c[0] - '0', c[1]});
        SortUtil::Sort(list, [](const Item& a, const Item& b) { return a.Key - b.Key; });
        std::string text;
        for (const Item& item : list) text += (text.empty() ? "" : " ") + std::to_string(item.Key) + item.Name;
        EXPECT_EQ(text, after);
    }
    // Sorted input must not cause deep recursion.
    auto numbers = bare.Frame.Resolve(bare.Frame.AllocateList<int32_t>());
    for (int32_t i = 0; i < 5000; ++i) numbers.Add(i);
    SortUtil::Sort(numbers);
    EXPECT_TRUE(std::is_sorted(numbers.begin(), numbers.end()));
    EXPECT_TRUE(CollectionExtensions::IsContained(numbers, 4999));
    EXPECT_FALSE(CollectionExtensions::IsContained(numbers, 5000));
}

TEST(SortUtil, NearerEntitiesComeFirst) {
    Battle b{&NoSystem};
    HitList3D hits;
    hits.Add().StaticIndex = 4;
    for (int32_t x : {3, 1, 2}) {
        HitRecord3D& hit = hits.Add();
        hit.StaticIndex = -1;
        hit.Entity = b.Frame.Create();
        b.Frame.Set(hit.Entity, Pose3D{{x, 0, 0}, {}});
    }
    SortUtil::SortHitCollection3D(hits, b.Frame, {});
    std::vector<int32_t> order;
    for (const HitRecord3D& hit : hits) order.push_back(hit.Entity ? hit.Entity.Index : -1);
    EXPECT_EQ(order, (std::vector<int32_t>{-1, 1, 2, 0}));
}

TEST(ArrayExtensions, GrowsOnce) {
    for (auto [size, max, length, isShort] :
         {std::tuple(5, 6, 6, true), {5, 100, 8, true}, {4, 100, 4, false}, {20, 100, 8, true}, {5, 2, 4, true}}) {
        std::vector<int> array(4, 1);
        EXPECT_EQ(ArrayExtensions::CheckArraySize(array, size_t(size), size_t(max)), isShort);
        EXPECT_EQ(array.size(), size_t(length));
    }
}

TEST(MultiSetComparer, ComparesElementCounts) {
    using Comparer = MultiSetComparer<int>;
    const std::vector<int> a{1, 2, 2}, b{2, 1, 2}, c{1, 1, 2}, d{1, 2};
    EXPECT_TRUE(Comparer::Equals(&a, &b));
    EXPECT_EQ(Comparer::GetHashCode(&a), Comparer::GetHashCode(&b));
    EXPECT_FALSE(Comparer::Equals(&a, &c));
    EXPECT_FALSE(Comparer::Equals(&a, &d));
    EXPECT_FALSE(Comparer::Equals(&a, nullptr));
    EXPECT_TRUE(Comparer::Equals(nullptr, nullptr));
    EXPECT_THROW(Comparer::GetHashCode(nullptr), common::ArgumentNullError);
}

TEST(QRandom, SequenceIsFixed) {
    QRandom seeded{SessionRandom::FromSeed(0)}, temp = QRandom::CreateTemp(0);
    EXPECT_EQ(seeded.RNG.State, 0xE220A8397B1DCDAFu);
    EXPECT_EQ(seeded.RNG.Increment, 0x6E789E6AA1B965F4u);
    EXPECT_EQ(seeded.Next(), FixedNum::FromRaw(16673));
    EXPECT_EQ(seeded.RNG.State, 0xA45329C4B9DB5EB8u);
    EXPECT_EQ(seeded.RNG.State, temp.RNG.State); // CreateTemp discards one number
    for (int32_t expected : {34, 86, 99}) EXPECT_EQ(temp.Next(0, 100), expected);
    const uint64_t state = temp.RNG.State;
    EXPECT_EQ(temp.Next(5, 5), 5);
    EXPECT_EQ(temp.RNG.State, state);
    EXPECT_EQ(temp.Next(FixedNum(5), FixedNum(5)), 5);
    EXPECT_NE(temp.RNG.State, state);
    EXPECT_EQ(QRandom::Create(EntityHandle{7, 1}).RNG.State, QRandom::Create(EntityHandle{7, 9}).RNG.State);
    for (int i = 0; i < 100; ++i) {
        EXPECT_LE(Abs(temp.InsideUnitCircle().Length() - 1), FixedNum::FromRaw(8));
        EXPECT_LE(Abs(temp.InsideUnitSphere().Length() - 1), FixedNum::FromRaw(8));
        FixedVector2 point = temp.InsideUnitCircleSkipNormalize();
        EXPECT_TRUE(point.X >= -1 && point.X < 1 && point.Y >= -1 && point.Y < 1);
    }
}

TEST(QRandom, EveryEntityHasItsOwnGenerator) {
    Battle b{&NoSystem}, c{&NoSystem};
    EntityHandle first = b.Frame.Create(), second = b.Frame.Create();
    QRandom* random = nullptr;
    EXPECT_TRUE(QRandom::Check(b.Frame, first, random));
    EXPECT_NE(random->RNG.State, b.Frame.Get<QRandom>(second).RNG.State);
    EXPECT_EQ(random->RNG.State, c.Frame.Get<QRandom>(c.Frame.Create()).RNG.State); // the same on every peer
    const uint64_t global = b.Frame.RNG()->State;
    random->Next();
    QRandom* again = nullptr;
    QRandom::Check(b.Frame, first, again);
    EXPECT_EQ(again, random);
    EXPECT_EQ(b.Frame.RNG()->State, global);

    common::SimLog::Init({}, {}, {}, {});
    b.Frame.Remove<QRandom>(first);
    EXPECT_THROW(QRandom::Check(ThreadFrameView(b.Frame, 1), first, random), common::InvalidOperationError);
    EXPECT_FALSE(QRandom::Check(b.Frame, first, random));
    EXPECT_EQ(random, b.Frame.TryGet<QRandom>(first));
    EXPECT_FALSE(QRandom::Check(b.Frame, {99, 99}, random));
    EXPECT_EQ(random, nullptr);
    common::SimLog::Reset();
}

TEST(RandomWeightUtil, DrawsByWeight) {
    Battle b{&NoSystem};
    EntityHandle entity = b.Frame.Create();
    QRandom& random = b.Frame.Get<QRandom>(entity);
    auto draw = [&](std::span<RandomWeight> weights, bool independent) {
        return RandomWeightUtil::GetRandomWeightValue(b.Frame, entity, weights, independent);
    };
    for (int i = 0; i < 50; ++i) {
        QRandom before = random;
        RandomWeight weights[] = {{10, 5}, {20, 0}, {30, 5}};
        EXPECT_EQ(draw(weights, true), before.Next(0, 10) < 5 ? 10 : 30);
        EXPECT_EQ(random.RNG.State, before.RNG.State); // exactly one number was drawn
    }
    RandomWeight once[] = {{1, 1}, {2, 1}, {4, 1}};
    EXPECT_EQ(draw(once, false) + draw(once, false) + draw(once, false), 7);
    const uint64_t state = random.RNG.State;
    EXPECT_EQ(draw(once, false), -1);
    EXPECT_EQ(draw({}, true), -1);
    EXPECT_EQ(random.RNG.State, state);
    EXPECT_GT(draw(once, true), 0);

    SessionRandom global = *b.Frame.RNG();
    RandomWeight two[] = {{1, 1}, {2, 1}};
    EXPECT_EQ(RandomWeightUtil::GetRandomWeightValue(b.Frame, {}, two, true), global.Next(0, 2) + 1);
    EXPECT_EQ(b.Frame.RNG()->State, global.State);
}

TEST(HitListPools, LeaseListsInStackOrder) {
    std::vector<std::string> infos, errors;
    common::SimLog::Init([&](std::string_view line) { infos.emplace_back(line); }, {},
                         [&](std::string_view line) { errors.emplace_back(line); }, {});
    {
        HitListPools pools(2);
        std::vector<HitList3D*> lists;
        for (int i = 0; i < 11; ++i) {
            lists.push_back(pools.Take(1));
            lists.back()->Add();
        }
        EXPECT_EQ(std::set(lists.begin(), lists.end()).size(), 11u);
        EXPECT_NE(pools.Take(0), lists[0]);
        for (int i = 0; i < 11; ++i) pools.Return(1);
        EXPECT_EQ(errors.size(), 1u); // the eleventh list was freed
        for (int i = 0; i < 10; ++i) {
            EXPECT_EQ(pools.Take(1), lists[size_t(i)]);
            EXPECT_EQ(lists[size_t(i)]->Count(), 0);
        }
        EXPECT_EQ(pools.Taken(1), 10);
    }
    common::SimLog::Reset();
    EXPECT_EQ(infos.size(), 11u);
    EXPECT_TRUE(errors[0].starts_with("[Thread1] FreePersistentHitCollection3D->")) << errors[0];
}

TEST(LogUtils, WritesToTheInstalledSinks) {
    std::vector<std::string> lines;
    auto to = [&](std::string name) {
        return [&lines, name](std::span<const common::FormatArg> values) {
            std::string line = name;
            for (const auto& value : values) line += common::FormatList("__{0}", std::span(&value, 1));
            lines.push_back(line);
        };
    };
    auto seen = [&] { return std::exchange(lines, {}); };
    using Lines = std::vector<std::string>;
    LogUtils::Info("no sink");
    LogUtils::Init(to("info"), {}, to("error"), [&](const std::exception& e) { lines.push_back(e.what()); });
    LogUtils::Info("a", 3);
    LogUtils::Warn("a");
    LogUtils::AIInfo("a");
    LogUtils::Error(FixedVector2{1, 2});
    LogUtils::Exn(common::Error("x"));
    EXPECT_EQ(seen(), (Lines{"info__a__3", "error__(1, 2)", "x"}));
    EXPECT_FALSE(LogUtils::EnableWarn);
    LogUtils::EnableInfo = false;
    LogUtils::EnableWarn = true;
    LogUtils::Info("a");
    LogUtils::Warn("a");
    LogUtils::InitAI(to("ai"), {}, {}, {});
    EXPECT_TRUE(LogUtils::EnableAIInfo());
    LogUtils::AIInfo("b"); // the bots' channel has no switch
    EXPECT_EQ(seen(), Lines{"ai__b"});

    // Lines from several threads don't mix, and an exception in a sink doesn't block later lines.
    auto fail = [&](auto) {
        lines.push_back("!");
        throw common::Error("full");
    };
    LogUtils::InitAI(fail, {}, {}, {});
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([] {
            for (int i = 0; i < 100; ++i) EXPECT_THROW(LogUtils::AIInfo(i), common::Error);
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(seen().size(), 400u);
    LogUtils::Init({}, {}, {}, {});
    LogUtils::InitAI({}, {}, {}, {});
}

} // namespace
} // namespace sim::tests
