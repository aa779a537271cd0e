/*
 * Checks the way of an event from PushEvent to the list that a tick hands out. Pushes are stored
 * in the frame, possibly by several threads, and EntityCommandBufferSystem turns them into event
 * objects during the tick. EventFrame sets up a small frame with that system, and its Tick
 * simulates once and collects what was raised. The tests cover order, removed entities, failing
 * factories, random numbers and the effect helper that pushes through the same buffer.
 */
#include "sim/model/events.h"

#include <gtest/gtest.h>

#include "common/log.h"
#include "sim/model/common_container.h"
#include "sim/model/qrandom.h"
#include "sim/model/systems.h"
#include "sim/runtime/effect_util.h"
#include "sim/runtime/entity_command_buffer_system.h"

// The event buffer, through which view events leave the simulation.
namespace sim::tests {
namespace {

using EntityCommandBufferSystem::PushEvent;

// Pushes events in worker slices: five numbers for each entity, each followed by a bullet.
struct Pushing {
    EntityHandle Entity;
    CommonContainer* Common;
};
// Each update pushes ten events for one entity, alternating between the two types. The step number
// goes into PropId or WeaponId and the entity index into Count or Range, so the test can work out
// from the payload alone where an event belongs. The bullet is reused for all five steps, so an
// event has to hold the values it had when it was pushed.
class PushingSystem : public SlicedFilterSystem<Pushing> {
  public:
    PushingSystem() : SlicedFilterSystem<Pushing>("PushingSystem") {}
    void Update(ThreadFrameView frame, Pushing& each) override {
        Bullet bullet{};
        for (int32_t i = 0; i < 5; ++i) {
            PushEvent<EventSelectProp>(frame, each.Entity, i, each.Entity.Index);
            bullet.WeaponId = i;
            bullet.Range = each.Entity.Index;
            PushEvent<EventBulletEvent>(frame, each.Entity, true, bullet, EntityHandle{}, EntityHandle{},
                                        FixedVector3{1, 2, 3});
        }
    }
};

struct EventFrame {
    FrameContextUser Context;
    // Built from Context, so it has to be declared after it.
    sim::Frame Frame;

    explicit EventFrame(bool pushes = false) : Context(Settings(pushes)), Frame(Context) { Frame.Start(); }
    static std::unique_ptr<SimEventBase> Fail() { throw common::Error("no room"); }
    static FrameSharedContext::Settings Settings(bool pushes) {
        FrameSharedContext::Settings settings;
        // The pushing system goes before the command buffer system, so that its events are raised
        // in the same tick.
        if (pushes) settings.Systems.push_back(std::make_unique<PushingSystem>());
        settings.Systems.push_back(EntityCommandBufferSystem::Create());
        // Four threads make 0 to 3 the valid thread numbers for ThreadFrameView in the tests
        // below.
        settings.Session.Threads = 4;
        settings.Session.MinParallelMicros = 0;
        settings.Events = FrameEvents::Factories();
        // Factories are found by event id. This one throws, so creating an EventConsumeBullet
        // fails.
        settings.Events[size_t(EventConsumeBullet::ID)] = &Fail;
        return settings;
    }
    // Simulates the next tick and empties the event list, so each event is returned once. The list
    // is linked through Next and ends with null.
    std::vector<SimEventBase*> Tick(bool predicted = false) {
        TickInputs inputs;
        inputs.Tick = Frame.Number() + 1;
        Frame.Simulate(inputs, predicted);
        std::vector<SimEventBase*> raised;
        for (SimEventBase* e = Context.Events().TakeAll(); e; e = e->Next) raised.push_back(e);
        return raised;
    }
    // Runs a tick, so a second call shows the events of the following tick. The first five
    // letters, "Event", are cut off: EventOnAttack becomes OnAttack.
    std::string Names() {
        std::string names;
        for (const SimEventBase* e : Tick())
            names += (names.empty() ? "" : " ") + std::string(FrameEvents::GetEventType(e->Id).Name.substr(5));
        return names;
    }
};

TEST(EventBuffer, KeepsTheOrderOfPushes) {
    EventFrame f(true);
    std::map<int32_t, int> next; // by entity
    for (int i = 0; i < 300; ++i) f.Frame.Add<CommonContainer>(f.Frame.Create());
    for (int tick = 0; tick < 3; ++tick) {
        std::vector<SimEventBase*> events = f.Tick();
        ASSERT_EQ(events.size(), 3000u);
        for (const SimEventBase* e : events) {
            if (e->Id == EventSelectProp::ID) {
                const auto& number = static_cast<const EventSelectProp&>(*e);
                EXPECT_EQ(number.Count, number.Entity.Index);
                // Counts the events seen for this entity, ten in each tick. In tick 1, step 3 has
                // to be number 10 + 3 * 2 = 16, and its bullet number 17. The order between
                // different entities isn't checked.
                EXPECT_EQ(next[number.Count]++, tick * 10 + number.PropId * 2);
            } else {
                const auto& shot = static_cast<const EventBulletEvent&>(*e);
                EXPECT_TRUE(shot.IsAdd);
                EXPECT_EQ(shot.Bullet.Range, shot.Entity.Index);
                EXPECT_EQ(shot.Position, (FixedVector3{1, 2, 3}));
                EXPECT_EQ(next[shot.Entity.Index]++, tick * 10 + shot.Bullet.WeaponId * 2 + 1);
            }
        }
    }

    // The order of the pushes counts across threads, too.
    EventFrame g;
    EntityHandle entity = g.Frame.Create();
    PushEvent<EventShowBattle>(ThreadFrameView(g.Frame, 3), entity);
    PushEvent<EventOnAttack>(ThreadFrameView(g.Frame, 0), entity);
    PushEvent<EventTriggerAttack>(ThreadFrameView(g.Frame, 2), entity, 5);
    // Thread number 4 is out of range with four threads. The refused push leaves nothing behind,
    // as OnAttack appears once below.
    EXPECT_THROW(PushEvent<EventOnAttack>(ThreadFrameView(g.Frame, 4), entity), std::exception);
    PushEvent<EventTriggerThrow>(ThreadFrameView(g.Frame, 0), entity, 5, 2);
    EXPECT_EQ(g.Names(), "ShowBattle OnAttack TriggerAttack TriggerThrow");
    EXPECT_EQ(g.Names(), "");
}

TEST(EventBuffer, DropsEventsOfRemovedEntities) {
    EventFrame f;
    EntityHandle gone = f.Frame.Create(), here = f.Frame.Create();
    PushEvent<EventShowBattle>(f.Frame, gone);
    PushEvent<EventOnNewbieLog>(f.Frame, gone, 7); // has no entity in its payload, but is dropped with it
    PushEvent<EventOnNewbieLog>(f.Frame, here, 8);
    // An empty entity handle doesn't count as a removed entity, so these three events stay.
    PushEvent<EventOnTeleportTrigger>(f.Frame, {}, 1);
    PushEvent<EventOnMachineTrigger>(f.Frame, {}, 2);
    PushEvent<EventOnBoxOpen>(f.Frame, {}, 3);
    // The new entity gets the same index, so a check by index alone would keep the events of the
    // removed one.
    f.Frame.Destroy(gone);
    f.Frame.Create(); // reuses the entity index
    EXPECT_EQ(f.Names(), "OnNewbieLog OnTeleportTrigger OnMachineTrigger OnBoxOpen");
}

TEST(EventBuffer, AnErrorDropsOnlyOneEvent) {
    common::SimLog::Init({}, {}, {}, {});
    EventFrame f;
    EntityHandle entity = f.Frame.Create();
    PushEvent<EventShowBattle>(f.Frame, entity);
    // The push itself succeeds. The factory throws during the tick, which goes on with the next
    // event and doesn't try this one again later.
    PushEvent<EventConsumeBullet>(f.Frame, entity);
    PushEvent<EventOnAttack>(f.Frame, entity);
    EXPECT_EQ(f.Names(), "ShowBattle OnAttack");
    EXPECT_EQ(f.Names(), "");
    common::SimLog::Reset();
}

TEST(EventBuffer, OffsetsOfHarmNumbersUseTheSourcesGenerator) {
    EventFrame f;
    EntityHandle source = f.Frame.Create(), target = f.Frame.Create();
    // A copy, so drawing from it leaves the frame's generator alone. It predicts the numbers as
    // long as it draws once for each hit.
    QRandom expected = f.Frame.Get<QRandom>(source);
    auto hit = [&](int32_t val) {
        PushEvent<EventAvatarPropertyChange>(f.Frame, source, target, RecoverType::Armor, val, true, HarmSource::Npc,
                                             RecoverSource::Any);
    };
    hit(-5);
    hit(-6);
    std::vector<SimEventBase*> events = f.Tick();
    ASSERT_EQ(events.size(), 2u);
    for (int32_t i = 0; i < 2; ++i) {
        const auto& e = static_cast<const EventAvatarPropertyChange&>(*events[size_t(i)]);
        EXPECT_EQ(e.Random, expected.Next());
        EXPECT_EQ(std::tuple(e.Source, e.Target, e.Type, e.Val, bool(e.IsExtra), e.HarmSource),
                  std::tuple(source, target, RecoverType::Armor, -5 - i, true, HarmSource::Npc));
    }
    hit(-7); // a predicted tick raises no event, but draws the same numbers as the verified one
    EXPECT_TRUE(f.Tick(true).empty());
    expected.Next();
    EXPECT_EQ(f.Frame.Get<QRandom>(source).RNG.State, expected.RNG.State);
}

TEST(EffectUtil, EffectsDefaultToTheEntityPosition) {
    EventFrame f;
    EntityHandle entity = f.Frame.Create();
    auto show = [&](int32_t id, FixedVector3 at) {
        EffectUtil::DispatchEvent(f.Frame, entity, id, 2, EffectEventType::Add, 3, -1, EffectVisibleType::Self,
                                  {0, 0, 1}, at, {});
    };
    EXPECT_THROW(show(9, {}), common::InvalidOperationError); // the entity has no position
    // With a pose, an empty position means the entity's own, (1, 2, 3). Any other is used as given
    // and not added to it: (0, 5, 0) stays (0, 5, 0). An effect id of 0 is refused even so.
    f.Frame.Set(entity, Pose3D{{1, 2, 3}, FixedQuaternion::Identity()});
    EXPECT_THROW(show(0, {}), common::Error);
    show(9, {});
    show(9, {0, 5, 0});
    // The list's first number is the effect id, with its fraction cut off: 7 / 2 = 3.5 becomes 3.
    // The skin is then 0.
    const FixedNum list[] = {FixedNum(7) / 2};
    EffectUtil::DispatchEvent(f.Frame, entity, list, EffectEventType::Auto, 3, 1, {}, {}, {});
    std::string text;
    for (const SimEventBase* e : f.Tick()) {
        const EffectInst& effect = static_cast<const EventEffectEvent&>(*e).EffectInst;
        text += common::Format("{0} {1} {2} {3}; ", effect.EffectId, effect.SkinId, effect.SrcInstId, effect.Position);
    }
    EXPECT_EQ(text, "9 2 3 (1, 2, 3); 9 2 3 (0, 5, 0); 3 0 3 (1, 2, 3); ");
}

} // namespace
} // namespace sim::tests
