/*
 * Checks the functions of ParamUtils that change and read values in an entity's ParamContainer and
 * NodeContainer. The countdown test needs graphs that react to events, so it uses a GraphFrame and
 * runs a ParamSystem by hand after the ticks. The other two call the functions on a Battle and
 * compare results, stored values and raised events. Each test also calls them before the container
 * exists, when they return a default and store nothing.
 */
#include <gtest/gtest.h>

#include "sim/graphs/param_utils.h"
#include "sim/model/events.h"
#include "sim/model/param_container.h"
#include "sim/setup/system_makers.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/graphs/graphs_frame.h"

// Parameters that state graphs set for other code to read.
namespace sim {
namespace tests {
namespace {

using namespace ParamUtils;

TEST(Params, TheCountdownEndsOnce) {
    GraphFrame f({R"(
        "end": {"Class": "SdOnParamTimeEnd", "Next": "note"}, "note": {"Class": "TestStep", "Text": "end"},
        "in": {"Class": "SdInPeculiarStateEvent", "Next": "inside"}, "inside": {"Class": "TestStep", "Text": "in"},
        "out": {"Class": "SdOutPeculiarStateEvent", "Next": "outside"}, "outside": {"Class": "TestStep", "Text": "out"})"});
    // GraphFrame has only the systems of the graphs, so this one is created here and run by the
    // lambda below.
    auto system = ParamSystem::Create();
    EntityHandle entity = f.Entity();
    f.To(500);
    f.Add(entity, 1);
    int32_t total, val;
    EXPECT_FALSE(SetTime(f.Frame, entity, 100, false)); // without a ParamContainer
    EXPECT_FALSE(GetTime(f.Frame, entity, total, val));
    EXPECT_EQ(AddTime(f.Frame, entity, 5), 0);

    const ParamContainer& params = *f.Frame.Add<ParamContainer>(entity);
    // Starts at tick 500 with a total of 100, so the end is at 600.
    SetTime(f.Frame, entity, 100, true);
    // Has no effect: the countdown is reset afterwards.
    TestStep::Does["end"] = [&](const SdContext& c) { SetTime(c.F, c.Entity, 50, false); };
    // The system runs once, after the last tick, however many ticks were simulated. Hence the
    // separate steps to 579 and 580.
    auto to = [&](int32_t tick) {
        f.To(tick);
        system->Run(f.Frame);
    };
    to(520);
    // 80 ticks are left of 100, so only 20 of the 30 fit and the end moves to 620. The result is
    // the change that was made.
    EXPECT_EQ(AddTime(f.Frame, entity, 30), 20); // limited to the total
    to(550);
    // Moves the end from 620 to 580. That leaves 30 of 100 ticks, so 70 count as passed.
    EXPECT_EQ(AddTime(f.Frame, entity, -40), -40);
    EXPECT_TRUE(GetTime(f.Frame, entity, total, val));
    EXPECT_EQ(std::pair(total, val), std::pair(100, 70)); // ticks passed, since isTimeGrow is set
    to(579);
    EXPECT_EQ(f.Seen(), std::vector<std::string>());
    to(580);
    EXPECT_EQ(f.Seen(), std::vector<std::string>{"end"});
    // The total and the direction are cleared while the end stays at 580. GetTime then reports
    // that no countdown is running.
    EXPECT_EQ(std::tuple(params.TimeTotal, params.TimeEnd, bool(params.TimeGrow)), std::tuple(0, 580, false));
    EXPECT_FALSE(GetTime(f.Frame, entity, total, val));

    // Graphs get the event before the peculiar state changes; GetPeculiarState follows with the next update.
    TestStep::Does["in"] = [&](const SdContext&) { EXPECT_FALSE(params.InPeculiarState); };
    EXPECT_TRUE(ChangePeculiarState(f.Frame, entity, true, "Power"));
    EXPECT_EQ(params.PeculiarEventKey, 1);
    // The state was already requested, so no second "in" is recorded below.
    EXPECT_FALSE(ChangePeculiarState(f.Frame, entity, true, ""));
    EXPECT_FALSE(GetPeculiarState(f.Frame, entity));
    to(581);
    EXPECT_TRUE(GetPeculiarState(f.Frame, entity));
    // Returns false although the event is raised, as "out" shows, and resets the key to -1.
    EXPECT_FALSE(ChangePeculiarState(f.Frame, entity, false, ""));
    EXPECT_EQ(params.PeculiarEventKey, -1);
    EXPECT_EQ(f.Seen(), (std::vector<std::string>{"in", "out"}));
}

TEST(Params, StayInTheirRange) {
    Battle b{&ParamSystem::Create};
    EntityHandle without = b.Frame.Create(), entity = b.Frame.Create();
    // Without the container, numbers read as 0 and both flags as true. The change that follows
    // returns this default, not the value passed.
    EXPECT_EQ(ChangeWallPenetrateBullet(b.Frame, without, 5, false), 0);
    EXPECT_TRUE(GetIsModelShow(b.Frame, without) && GetCanStillness(b.Frame, without));
    EXPECT_TRUE(ChangeCanStillness(b.Frame, without, false));
    b.Frame.Add<ParamContainer>(entity);
    EXPECT_TRUE(GetIsModelShow(b.Frame, entity) && GetCanStillness(b.Frame, entity));

    EXPECT_EQ(ChangeWallPenetrateBullet(b.Frame, entity, 3, true), 3);
    // 3 - 5 would be -2, but the number of penetrations stops at 0, whether it is added to or set.
    // The shape state stops at -9, while the Ac state keeps -20.
    EXPECT_EQ(ChangeWallPenetrateBullet(b.Frame, entity, -5, true), 0);
    EXPECT_EQ(ChangePlayerPenetrateBullet(b.Frame, entity, -5, false), 0);
    EXPECT_EQ(ChangeShapeState(b.Frame, entity, -20, false), -9);
    EXPECT_EQ(ChangeAcState(b.Frame, entity, -20), -20);
    EXPECT_FALSE(ChangeIsModelShow(b.Frame, entity, false)); // returns the new value
    EXPECT_FALSE(GetIsModelShow(b.Frame, entity));
    EXPECT_TRUE(ChangeIsModelShow(b.Frame, entity, true));
    EXPECT_FALSE(ChangeIsModelShow(b.Frame, entity, true)); // nothing changed
}

TEST(Params, NumbersByVariable) {
    Battle b{&ParamSystem::Create};
    EntityHandle entity = b.Frame.Create();
    EXPECT_EQ(ChangeNodeValue(b.Frame, entity, 7, 1, false), 0);
    // Taken before the container is added, to show at the end that removing it gives back all
    // memory that its values took.
    const uint32_t live = b.Frame.Heap().Live();
    b.Frame.Add<NodeContainer>(entity);
    const FixedNum step = FixedNum(5) / 2;
    EXPECT_EQ(ChangeNodeValue(b.Frame, entity, 7, step, true), step);
    EXPECT_EQ(ChangeNodeValue(b.Frame, entity, 7, step, true), 5);
    EXPECT_EQ(ChangeNodeValue(b.Frame, entity, 7, 5, false), 5); // sends an event although nothing changes
    // Key 0 is refused, and so are an unknown name and a missing frame below. All give 0.
    EXPECT_EQ(ChangeNodeValue(b.Frame, entity, 0, 5, false), 0);
    EXPECT_EQ(GetNodeValue(b.Frame, entity, 7), 5);
    EXPECT_EQ(GetNodeValue(b.Frame, entity, 8), 0);
    EXPECT_EQ(ChangeNodeValue(&b.Frame, entity, "NoSuchName", 5, false), 0);
    EXPECT_EQ(GetNodeValue(nullptr, entity, "Power"), 0);
    // With no start tick the match isn't under way, and changes are refused.
    b.Frame.Global()->GameInitTick = 0;
    EXPECT_EQ(ChangeNodeValue(b.Frame, entity, 7, 9, false), 0);
    std::string told;
    for (const EventNodeValueChanged* e : b.Raised<EventNodeValueChanged>())
        told += common::Format("{0}={1}{2} ", e->Key, e->Value, e->isAdd ? "+" : "");
    // Just the three accepted changes have raised events; the refused ones left no trace.
    EXPECT_EQ(told, "7=2.5+ 7=5+ 7=5 ");
    b.Frame.Remove<NodeContainer>(entity);
    EXPECT_EQ(b.Frame.Heap().Live(), live);
}

} // namespace
} // namespace tests
} // namespace sim
