#include <gtest/gtest.h>

#include "client/bridge/smooth_util.h"
#include "engine/scene/scene.h"

namespace client {

using lockstep::FixedNum, lockstep::FixedQuaternion, lockstep::FixedVector3;
using sim::SimpleFrame, sim::SimpleFrameBuffer;

// A ring of verified poses from tick 100 on; each lies `step` further along X.
static SimpleFrameBuffer Ring(int count, FixedNum step) {
    SimpleFrameBuffer ring(20);
    for (int i = 0; i < count; ++i)
        ring.PushSimpleFrame({100 + i, {step * i, 1, 0}, FixedQuaternion::Identity(), true, false}, 1, false);
    return ring;
}

struct Shown {
    bool IsShown, IsHardSync;
    int Tick;
    int Left; // poses in the ring
    bool operator==(const Shown&) const = default;
};

static Shown Show(SimpleFrameBuffer& ring, SmoothParam& param) {
    engine::Scene::Step(1 / 30.f); // a frame as long as a tick
    SimpleFrame shown;
    SmoothUtil::ViewRules rules;
    rules.HasPredictions = true;
    const bool isShown = SmoothUtil::SmoothView(shown, ring, param, rules, {1, 1}, nullptr);
    return {isShown, shown.IsHardSync, shown.Number, ring.Count};
}

TEST(Smoothing, ShowsWhatTheRingAllows) {
    struct Case {
        const char* What;
        int Count;
        FixedNum Step;
        Shown Expected;
    };
    const FixedNum walk = FixedNum(1) / 8;
    const Case cases[] = {
        {"too few poses", 2, walk, {false, false, 0, 2}},
        {"one tick later each time", 5, walk, {true, false, 101, 4}},
        {"a standing entity is shown at its position at once", 5, 0, {true, true, 102, 1}},
        {"a long step is a jump", 5, FixedNum(5) / 2, {true, true, 102, 1}},
        {"a full ring is emptied at once", 20, walk, {true, true, 102, 1}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.What);
        SimpleFrameBuffer ring = Ring(each.Count, each.Step);
        SmoothParam param;
        param.LastSmoothCount = 2;
        EXPECT_EQ(Show(ring, param), each.Expected);
        EXPECT_FLOAT_EQ(param.Factor, 0);
    }
}

TEST(Smoothing, MovesEvenlyWhileTicksArrive) {
    SimpleFrameBuffer ring = Ring(4, FixedNum(1) / 8);
    SmoothParam param;
    Show(ring, param);
    for (int tick = 104; tick < 200; ++tick) {
        ring.PushSimpleFrame({tick, {FixedNum(tick - 100) / 8, 1, 0}, FixedQuaternion::Identity(), true, false}, 1,
                             false);
        EXPECT_EQ(Show(ring, param).Tick, tick - 2);
    }
}

} // namespace client
