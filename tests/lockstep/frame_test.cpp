#include <gtest/gtest.h>

#include "lockstep/assets/map.h"
#include "lockstep/session/raised_events.h"
#include "tests/lockstep/frame_fixture.h"

namespace lockstep {

void PrintTo(EntityHandle e, std::ostream* out) { *out << ToText(e); }

namespace tests {
namespace {

std::vector<std::unique_ptr<SystemBase>> Systems(std::unique_ptr<StepSystem> system) {
    std::vector<std::unique_ptr<SystemBase>> systems;
    systems.push_back(std::move(system));
    return systems;
}

TEST(Frame, EntityIndicesAreReusedWithNewVersions) {
    Session session;
    FrameCore frame(session.Context);
    std::vector<EntityHandle> made;
    for (int i = 0; i < 200; ++i) made.push_back(frame.Create());
    frame.Set(made[70], Health{5, 10});
    for (int index : {70, 3, 130}) frame.Destroy(made[size_t(index)]);
    EXPECT_FALSE(frame.Exists(made[70]));
    EXPECT_FALSE(frame.Has<Health>(made[70]));
    EXPECT_EQ(frame.TryGet<Health>(made[70]), nullptr);
    EXPECT_FALSE(frame.Set(made[70], Health{}));
    EXPECT_EQ(frame.Add<Health>(made[70]), nullptr);
    EXPECT_EQ(frame.CountOf<Health>(), 0);
    for (int index : {3, 70, 130, 200}) EXPECT_EQ(frame.Create().Index, index); // the lowest free index first
    EntityHandle again = frame.EntityAt(70);
    EXPECT_EQ(again.Version, made[70].Version + 1);
    EXPECT_FALSE(frame.Has<Health>(again));
    EXPECT_EQ(frame.Add<Health>(again)->Value, 0); // the old component's values are cleared
    EXPECT_THROW(frame.Get<Link>(again), common::InvalidOperationError);
    for (EntityHandle none : {EntityHandle{}, {-1, 1}, {1 << 30, 1}, {0, 0}}) EXPECT_FALSE(frame.Exists(none));

    int left = frame.EntityCapacity() - 201;
    for (int i = 0; i < left; ++i) frame.Create();
    EXPECT_THROW(frame.Create(), common::InvalidOperationError);
    frame.Destroy(made[5]);
    EXPECT_EQ(frame.Create().Index, 5);
}

TEST(Frame, RemovalHandlersMayDestroyEntities) {
    // Each entity of a ring destroys the next one, so the last handler destroys the first entity again.
    auto system = std::make_unique<StepSystem>();
    std::vector<int> removed;
    int freed = 0;
    system->HandleRemoved<Link>([&](FrameCore& frame, EntityHandle e, Link& link) {
        removed.push_back(e.Index);
        frame.Destroy(link.Other);
        EXPECT_TRUE(frame.Has<Link>(e)); // readable until all handlers have run
        EXPECT_FALSE(frame.Remove<Link>(e));
    });
    system->HandleRemoved<Link>([&](FrameCore&, EntityHandle, Link& link) { freed += link.Other.Version; });
    system->HandleRemoved<Bag>([&](FrameCore& frame, EntityHandle e, Bag& bag) {
        frame.Free(bag.Numbers);
        frame.Add<Health>(e); // to the entity that is being destroyed
    });
    Session session(Systems(std::move(system)));
    FrameCore frame(session.Context);
    std::vector<EntityHandle> ring;
    for (int i = 0; i < 1000; ++i) ring.push_back(frame.Create());
    for (size_t i = 0; i < ring.size(); ++i) {
        frame.Set(ring[i], Link{ring[(i + 1) % ring.size()]});
        Bag bag;
        frame.Allocate(bag.Numbers);
        frame.Set(ring[i], bag);
    }
    EntityHandle bystander = frame.Create();
    frame.Set(bystander, Link{ring[10]});
    frame.Destroy(ring[0]);
    for (EntityHandle e : ring) ASSERT_FALSE(frame.Exists(e));
    EXPECT_EQ(removed.size(), ring.size());
    EXPECT_EQ(freed, int(ring.size()));
    EXPECT_EQ(frame.Heap().Live(), 0u);
    EXPECT_EQ(frame.CountOf<Link>(), 1);
    EXPECT_EQ(frame.CountOf<Health>() + frame.CountOf<Bag>(), 0);

    // A removal handler may destroy its entity, although only the component is removed.
    frame.Set(bystander, Link{bystander});
    EXPECT_TRUE(frame.Remove<Link>(bystander));
    EXPECT_FALSE(frame.Exists(bystander));
    EXPECT_EQ(frame.Store().AliveCount(), 0);
}

TEST(Frame, HandlersOfAddedComponentsSeeTheirValues) {
    auto system = std::make_unique<StepSystem>();
    int added = 0, second = 0;
    system->HandleAdded<Health>([&](FrameCore& frame, EntityHandle e, Health& health) {
        ++added;
        if (health.Value == 13) frame.Destroy(e);
        if (health.Value == 14) throw common::Error("an exception in a handler doesn't stop others");
        health.Max = health.Value * 2;
    });
    system->HandleAdded<Health>([&](FrameCore&, EntityHandle, Health&) { ++second; });
    SystemBase* handler = system.get();
    Session session(Systems(std::move(system)));
    FrameCore frame(session.Context);
    EntityHandle e = frame.Create();
    EXPECT_TRUE(frame.Set(e, Health{4, 0}));
    EXPECT_EQ(frame.Get<Health>(e).Max, 8);
    EXPECT_FALSE(frame.Set(e, Health{5, 0})); // exists already: no handler runs
    EXPECT_EQ(frame.Get<Health>(e).Max, 0);
    EntityHandle gone = frame.Create();
    frame.Set(gone, Health{13, 0});
    EXPECT_FALSE(frame.Exists(gone));
    EXPECT_EQ(second, 1);
    frame.Set(frame.Create(), Health{14, 0});
    EXPECT_EQ(second, 2);
    frame.SystemDisable(*handler);
    frame.Set(frame.Create(), Health{1, 0});
    EXPECT_EQ(added, 3);
}

struct HealthLink {
    EntityHandle Entity;
    Health* Health_;
    Link* Link_;
};

TEST(Frame, IterationAllowsCreatingAndDestroyingEntities) {
    Session session;
    FrameCore frame(session.Context);
    auto fill = [&] {
        for (int i = 0; i < 200; ++i) {
            EntityHandle e = frame.Create();
            if (i % 2 == 0) frame.Set(e, Health{i, 0});
            if (i % 3 == 0) frame.Set(e, Link{});
        }
    };
    // Each visit changes the next two entities; one also creates an entity before and adds components after the current
    // one.
    auto disturb = [&](EntityHandle e) {
        frame.Destroy(frame.EntityAt(e.Index + 6));
        frame.Remove<Health>(frame.EntityAt(e.Index + 12));
        if (e.Index == 72) frame.Destroy(e);
        if (e.Index != 90) return;
        EntityHandle behind = frame.Create();
        EXPECT_EQ(behind.Index, 6);
        frame.Set(behind, Health{-1, 0});
        frame.Set(behind, Link{});
        frame.Set(frame.EntityAt(91), Health{-2, 0});
        frame.Set(frame.EntityAt(91), Link{});
    };
    std::vector<int> expected{0, 18, 36, 54, 72, 90, 91, 108, 126, 144, 162, 180, 198}, walked;
    fill();
    ForEach<HealthLink>(frame, [&](const HealthLink& f) {
        walked.push_back(f.Entity.Index);
        EXPECT_EQ(f.Health_, frame.TryGet<Health>(f.Entity));
        EXPECT_EQ(f.Link_, frame.TryGet<Link>(f.Entity));
        disturb(f.Entity);
    });
    EXPECT_EQ(walked, expected);

    std::vector<int> seen;
    for (auto [entity, health] : frame.All<Health>()) {
        seen.push_back(entity.Index);
        ASSERT_TRUE(frame.Exists(entity) && frame.TryGet<Health>(entity) == health);
        if (entity.Index % 4 == 0) frame.Destroy(entity);
    }
    EXPECT_TRUE(std::is_sorted(seen.begin(), seen.end()));
    EXPECT_GT(seen.size(), 30u);
}

// A random game that uses all features of a frame, controlled by the frame's random generator.
void Play(FrameCore& frame) {
    SessionRandom& random = frame.Rng();
    auto any = [&] { return frame.EntityAt(random.Next(0, 300)); };
    for (int i = 0; i < 12; ++i) {
        EntityHandle e = random.Next(0, 4) == 0 && frame.Store().AliveCount() < 280 ? frame.Create() : any();
        switch (random.Next(0, 9)) {
        case 0:
            frame.Destroy(e);
            break;
        case 1:
            frame.Set(e, Health{random.Next(0, 1000), frame.Number()});
            break;
        case 2:
            frame.Remove<Health>(e);
            break;
        case 3:
            frame.Set(e, Link{any()});
            break;
        case 4:
            frame.Remove<Bag>(e);
            break;
        default: {
            if (!frame.Exists(e)) break;
            if (Bag* bag = frame.Add<Bag>(e); !bag->Numbers) {
                frame.Allocate(bag->Numbers, 1);
                frame.Allocate(bag->Items, 1);
                frame.Allocate(bag->Groups, 1);
            }
            Bag& bag = frame.Get<Bag>(e);
            auto numbers = frame.Resolve(bag.Numbers);
            auto items = frame.Resolve(bag.Items);
            auto groups = frame.Resolve(bag.Groups);
            numbers.Add(random.Next(0, 100));
            if (numbers.Count() > 20) numbers.RemoveAt(random.Next(0, 20));
            for (int n = 0; n < 4; ++n) {
                int key = random.Next(0, 30);
                if (!items.Remove(key)) items.Add(key, Item{key, random.NextUnit()});
            }
            int group = random.Next(0, 5);
            if (!groups.Contains(group)) groups.Add(group, frame.AllocateList<Item>(1));
            frame.Resolve(groups[group]).Add(Item{group, random.NextUnit()});
            if (random.Next(0, 4) == 0) {
                frame.Free(groups[group]);
                groups.Remove(group);
            }
            // The order in the collections affects the game, so that a wrong order changes the checksum.
            for (auto [key, item] : items) random.State += uint64_t(key) * uint64_t(item.Weight.Raw);
        }
        }
    }
    for (auto [entity, health] : frame.All<Health>()) health->Value += int(entity.Index) ^ random.Next(0, 3);
}

std::unique_ptr<StepSystem> Player() {
    auto system = std::make_unique<StepSystem>(Play);
    system->HandleRemoved<Bag>([](FrameCore& frame, EntityHandle, Bag& bag) {
        for (auto [key, list] : frame.Resolve(bag.Groups)) frame.Free(list);
        frame.Free(bag.Groups);
        frame.Free(bag.Items);
        frame.Free(bag.Numbers);
    });
    system->HandleRemoved<Link>([](FrameCore& frame, EntityHandle e, Link& link) {
        if (e.Index % 3 == 0) frame.Destroy(link.Other);
    });
    return system;
}

struct Match {
    Session Shared{Systems(Player())};
    void Run(FrameCore& frame, int ticks, std::vector<uint64_t>* checksums = nullptr, bool predicted = false) {
        for (int i = 0; i < ticks; ++i) {
            TickInputs inputs;
            inputs.Tick = frame.Number() + 1;
            frame.Simulate(inputs, predicted);
            if (checksums) checksums->push_back(frame.Checksum());
        }
    }
};

TEST(Frame, CopiesRollbacksAndSnapshotsContinueAlike) {
    Match match;
    FrameCore frame(match.Shared.Context), kept(match.Shared.Context), other(match.Shared.Context);
    std::vector<uint64_t> first;
    frame.Start();
    for (int stretch = 0; stretch < 6; ++stretch) {
        match.Run(frame, 40);
        kept.CopyFrom(frame);
        ASSERT_EQ(kept.Checksum(), frame.Checksum());
        ASSERT_EQ(kept.FirstDifference(frame), "");
        auto snapshot = frame.Serialize();

        std::vector<uint64_t> straight, again, resumed;
        match.Run(frame, 40, &straight);
        // Rollback: a misprediction from the kept frame, then the right ticks again.
        frame.CopyFrom(kept);
        frame.Rng().Next();
        match.Run(frame, 15, nullptr, true);
        frame.CopyFrom(kept);
        match.Run(frame, 40, &again);
        ASSERT_EQ(again, straight);
        // From the snapshot, loaded into a frame with another state.
        other.Deserialize(snapshot);
        ASSERT_EQ(other.FirstDifference(kept), "");
        ASSERT_EQ(other.Serialize(), snapshot);
        match.Run(other, 40, &resumed);
        ASSERT_EQ(resumed, straight);
        ASSERT_EQ(other.FirstDifference(frame), "");
    }
    EXPECT_GT(frame.CountOf<Bag>(), 20);
    for (int i = 0; i < frame.EntityCapacity(); ++i) frame.Destroy(frame.EntityAt(i));
    EXPECT_EQ(frame.Heap().Live(), 0u);
}

struct BagFilter {
    EntityHandle Entity;
    Bag* Bag_;
    Health* Health_;
};
// Collections grow in parallel slices, so the heap's layout differs between runs.
class Growing : public SlicedFilterSystemOf<FrameCore, BagFilter> {
  public:
    Growing() : SlicedFilterSystemOf("Growing") {}
    void Update(FrameView<FrameCore> frame, BagFilter& f) override {
        auto numbers = frame->Resolve(f.Bag_->Numbers);
        auto items = frame->Resolve(f.Bag_->Items);
        for (int i = 0; i < 10; ++i) numbers.Add(f.Health_->Value += i);
        items.Set(f.Health_->Value % 100, Item{frame->Number(), f.Health_->Value});
        items.Remove(f.Health_->Value % 7);
        if (f.Entity.Index % 50 == frame->Number() % 50) throw common::Error("an exception for one entity");
    }
};

TEST(Frame, ResultsDontDependOnTheNumberOfThreads) {
    std::vector<std::vector<uint64_t>> checksums;
    std::vector<std::byte> snapshots[2];
    for (int threads : {1, 4}) {
        std::vector<std::unique_ptr<SystemBase>> systems;
        systems.push_back(std::make_unique<Growing>());
        Session session(std::move(systems), threads);
        FrameCore frame(session.Context);
        for (int i = 0; i < 100; ++i) {
            EntityHandle e = frame.Create();
            frame.Set(e, Health{i, 0});
            frame.Set(e, Bag{frame.AllocateList<int32_t>(1), frame.AllocateDictionary<int32_t, Item>(1), {}});
        }
        checksums.emplace_back();
        for (int tick = 1; tick <= 50; ++tick) {
            TickInputs inputs;
            inputs.Tick = tick;
            frame.Simulate(inputs, false);
            checksums.back().push_back(frame.Checksum());
        }
        snapshots[threads == 4] = frame.Serialize();
    }
    EXPECT_EQ(checksums[0], checksums[1]);
    EXPECT_EQ(snapshots[0], snapshots[1]);
}

class Adding : public SlicedFilterSystemOf<FrameCore, BagFilter> {
  public:
    Adding() : SlicedFilterSystemOf("Adding") {}
    void Update(FrameView<FrameCore> frame, BagFilter& f) override { frame->Set(f.Entity, Link{}); }
};

TEST(FrameDeathTest, FailedAssertionsAbort) {
#ifndef ASSERTIONS
    GTEST_SKIP() << "release builds have no assertions";
#endif
    std::vector<std::unique_ptr<SystemBase>> systems;
    systems.push_back(std::make_unique<Adding>());
    Session session(std::move(systems));
    FrameCore frame(session.Context);
    const EntityHandle e = frame.Create();
    frame.Set(e, Health{});
    EXPECT_DEATH(frame.Store().Add(ComponentId<Health>, e.Index), "store.cpp:[0-9]+: a component is added twice");
    frame.Set(e, Bag{});
    TickInputs inputs;
    inputs.Tick = 1;
    EXPECT_DEATH(frame.Simulate(inputs, false), "frame.cpp:[0-9]+: a slice adds a component");
}

TEST(Frame, EventsAreQueuedInOrderAndReused) {
    struct Blow : SimEventBase {
        Blow() : SimEventBase(1, SimEventFlags::None) {}
        void OnReleased() override { Power = 0; }
        int Power = 0;
    };
    auto settings = Session::Make({}, 1, 0);
    settings.Events = {
        []() -> std::unique_ptr<SimEventBase> { return std::make_unique<SimEventBase>(0, SimEventFlags::None); },
        []() -> std::unique_ptr<SimEventBase> { return std::make_unique<Blow>(); }};
    FrameSharedContext context(std::move(settings));
    FrameCore frame(context);
    EventQueue& queue = context.Events();
    frame.Core().Number = 9;
    std::vector<SimEventBase*> raised;
    for (int id : {1, 0, 1}) frame.AddEvent(raised.emplace_back(queue.Acquire(id)));
    static_cast<Blow*>(raised[0])->Power = 5;
    std::vector<SimEventBase*> taken;
    for (SimEventBase* event = queue.TakeAll(); event; event = event->Next) {
        EXPECT_EQ(event->Tick, 9);
        taken.push_back(event);
    }
    EXPECT_EQ(taken, raised);
    EXPECT_EQ(queue.TakeAll(), nullptr);
    EXPECT_THROW(taken[1]->Game(), common::InvalidCastError);
    queue.Release(taken[0]);
    SimEventBase* again = queue.Acquire(1);
    EXPECT_EQ(again, taken[0]);
    EXPECT_EQ(static_cast<Blow*>(again)->Power, 0);
    EXPECT_NE(queue.Acquire(1), taken[2]); // still in use

    for (SimEventBase* event : {taken[1], taken[2]}) queue.Raise(event);
    std::vector<SimEventBase*> heard;
    DispatchEvents(queue, [&](SimEventBase& event) {
        heard.push_back(&event);
        if (heard.size() == 1) queue.Raise(again); // stays in the queue
    });
    EXPECT_EQ(heard, (std::vector{taken[1], taken[2]}));
    EXPECT_EQ(queue.Acquire(1), taken[2]);
    EXPECT_EQ(queue.TakeAll(), again);
}

TEST(Frame, ChecksumsAndDumpsShowDifferences) {
    Match match;
    FrameCore a(match.Shared.Context), b(match.Shared.Context);
    a.Start();
    match.Run(a, 50);
    b.CopyFrom(a);
    auto bags = b.All<Bag>();
    auto [entity, bag] = *bags.begin();
    b.Resolve(bag->Items).Add(1000, Item{});
    b.Resolve(bag->Items).Remove(1000); // the same entries, but another free list
    b.Resolve(bag->Numbers).Data()[0] ^= 1;
    EXPECT_NE(a.Checksum(), b.Checksum());
    EXPECT_NE(a.FirstDifference(b).find(ToText(entity) + " Bag.Numbers[0]: "), std::string::npos)
        << a.FirstDifference(b);
}

TEST(Frame, DamagedSnapshotsAreRejected) {
    Match match;
    FrameCore frame(match.Shared.Context), scratch(match.Shared.Context);
    frame.Start();
    match.Run(frame, 60);
    auto snapshot = frame.Serialize();
    uint64_t checksum = frame.Checksum();
    int accepted = 0, refused = 0;
    for (size_t bit = 0; bit < snapshot.size() * 8; bit += bit < 200 ? 1 : 37) {
        auto damaged = snapshot;
        damaged[bit / 8] ^= std::byte(1 << (bit & 7));
        try {
            scratch.Deserialize(damaged);
            ++accepted; // the bit has no effect, such as the time stamp, or refers to equal bytes elsewhere
            ASSERT_EQ(scratch.Checksum(), checksum);
        } catch (const common::DataError&) {
            ++refused;
        }
    }
    EXPECT_GT(refused, 10 * accepted);
    for (size_t size = 0; size < snapshot.size(); size += 101)
        EXPECT_THROW(scratch.Deserialize(std::span(snapshot).first(size)), common::DataError);
    scratch.Deserialize(snapshot); // the frame is still usable
    EXPECT_EQ(scratch.Checksum(), checksum);
}

// Fuzz test of the uncompressed state, without the protection by the compressed file's checksum.
TEST(Frame, DamagedStatesDontCrash) {
    Match match;
    FrameCore frame(match.Shared.Context), scratch(match.Shared.Context);
    frame.Start();
    match.Run(frame, 100);
    BitPacker out;
    StateSerializer writer(out, &frame.Heap());
    frame.Store().Serialize(writer);
    auto data = out.Take();
    SessionRandom random = SessionRandom::FromSeed(5);
    int refused = 0;
    for (int i = 0; i < 1000; ++i) {
        auto damaged = data;
        int32_t evil[] = {-1, INT32_MAX, INT32_MIN, 0, 1, random.Next(-100, 100)};
        auto at = size_t(random.Next(0, int32_t(data.size()) - 4));
        if (i % 2)
            std::memcpy(damaged.data() + at, &evil[random.Next(0, 6)], 4);
        else
            damaged[at] ^= std::byte(1 << random.Next(0, 8));
        scratch.Store().Clear();
        try {
            BitPacker in(damaged);
            StateSerializer reader(in, &scratch.Heap());
            scratch.Store().Serialize(reader);
            // Accepted states must be usable.
            scratch.Checksum();
            for (auto [entity, bag] : scratch.All<Bag>()) {
                for (int key = 0; key < 40; ++key) scratch.Resolve(bag->Items).Set(key, Item{});
                scratch.Resolve(bag->Items).Remove(7);
            }
        } catch (const std::exception&) {
            ++refused;
        }
    }
    EXPECT_GT(refused, 100);
}

} // namespace
} // namespace tests
} // namespace lockstep
