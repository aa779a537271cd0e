#include "sim/model/frame_pools.h"

#include <gtest/gtest.h>

#include "tests/sim/model/model_frame.h"

using namespace sim;

// Items taken and returned on a predicted frame have no effect after the rollback.
TEST(FramePools, RollBackWithTheFrame) {
    tests::BareFrame verified, predicted;
    FrameCore &frame = verified.Frame, &preview = predicted.Frame;
    FrameDictionaryRef<int32_t, FixedNum> vars = StateDev::VarDictPool.GetDictPtr(frame);
    frame.Resolve(vars).Set(3, FixedNum(7));
    uint32_t live = frame.Heap().Live();

    for (int i = 0; i < 3; ++i) {
        preview.CopyFrom(frame);
        FrameDictionaryRef<int32_t, FixedNum> lost = vars;
        StateDev::VarDictPool.RecycleItem(lost, preview);
        EXPECT_FALSE(lost);
        auto other = StateDev::VarDictPool.GetDictPtr(preview);
        EXPECT_EQ(preview.Resolve(other).Count(), 0);
        preview.Resolve(other).Set(3, FixedNum(9));
        PhysicsQuerySystem::RayAnglesPool.GetListPtr(preview);
    }
    EXPECT_EQ(frame.Resolve(vars)[3], FixedNum(7));
    EXPECT_EQ(frame.Heap().Live(), live);

    FrameDictionaryRef<int32_t, FixedNum> stale = vars;
    StateDev::VarDictPool.RecycleItem(vars, frame);
    uint32_t empty = frame.Heap().Live();
    StateDev::VarDictPool.RecycleItem(stale, frame); // already freed: no effect
    EXPECT_EQ(frame.Heap().Live(), empty);
    EXPECT_LT(empty, live);
}
