#include <gtest/gtest.h>

#include "sim/runtime/simple_frame.h"
#include "tests/sim/battle_fixture.h"

// Ring buffers of poses, which the view reads.
namespace sim::tests {
namespace {

struct PoseBuffers : testing::Test {
    ~PoseBuffers() override { SimpleFrameUtils::Reset(); }
};

TEST_F(PoseBuffers, PushResultDependsOnStoredPoses) {
    SimpleFrameBuffer ring(20);
    EXPECT_EQ(ring.Tail(), -2); // empty: readers must check Count first
    // Consecutive pushes: tick, x, and whether the pose is verified. Then the expected result, the number of stored
    // poses, the number of verified ones, and whether the pose in the slot is confirmed.
    struct {
        int32_t Tick, X;
        bool Verified;
        int Result, Count, VerifiedCount;
        bool Success;
    } cases[] = {
        {25, 1, true, 1, 1, 1, true},   {45, 1, true, 1, 2, 2, true},  // the next round of the ring buffer
        {25, 1, true, 0, 2, 2, true},                                  // outdated
        {45, 2, true, 3, 2, 2, true},                                  // simulated again
        {45, 3, false, 0, 2, 2, true},                                 // prediction for a verified tick
        {46, 1, false, 1, 3, 2, false},                                // prediction
        {66, 1, true, 0, 3, 2, false},                                 // refused until the prediction is verified
        {46, 1, false, 2, 3, 2, false},                                // the same prediction again
        {46, 1, true, 2, 3, 3, true},                                  // prediction confirmed
        {47, 1, false, 1, 4, 3, false}, {47, 2, true, 1, 4, 4, false}, // prediction was wrong
        {47, 2, true, 3, 4, 4, false},                                 // simulated again, unchanged
        {66, 1, true, 1, 5, 5, true},
    };
    for (const auto& c : cases) {
        SimpleFrame frame(c.Tick, {c.X, 0, 0}, FixedQuaternion::Identity(), c.Verified, false);
        EXPECT_EQ(ring.PushSimpleFrame(frame, 1, false), c.Result) << c.Tick << " " << c.X;
        EXPECT_EQ(std::tuple(ring.Count, ring.Verified, ring[c.Tick % 20].Success),
                  std::tuple(c.Count, c.VerifiedCount, c.Success))
            << c.Tick << " " << c.X;
    }
    EXPECT_EQ(ring.Index, 5);

    SimpleFrameBuffer copy = ring.Clone();
    EXPECT_EQ(copy.RemoveSimpleFrame(0), 0);
    EXPECT_EQ(copy.RemoveSimpleFrame(3), 3);
    SimpleFrame last;
    EXPECT_TRUE(copy.PopSimpleFrame(last));
    EXPECT_EQ(std::tuple(copy.Index, copy.Count, copy.Verified), std::tuple(9, 1, 5)); // slot 8 was never written
    EXPECT_EQ(last, SimpleFrame());
    copy.Reset();
    EXPECT_FALSE(copy.PopSimpleFrame(last));
    EXPECT_EQ(copy.Capacity(), 20);
    EXPECT_EQ(ring.Count, 5);
}

TEST_F(PoseBuffers, OnlyEntitiesWithViewsHaveRingBuffers) {
    EntityHandle seen{5, 1}, unseen{6, 1};
    SimpleFrameBuffer& ring = SimpleFrameUtils::GetSimpleFrameBuffer(seen, 20);
    SimpleFrameUtils::BeginInputMeasure(30);
    SimpleFrameUtils::BeginInputMeasure(31); // ignored: only one measurement runs at a time
    SimpleFrame frame(30, {1, 0, 0}, {}, true, false);
    SimpleFrameUtils::InsertSimpleFrame(unseen, frame); // not stored, but ends the measurement of the simulation
    SimpleFrameUtils::InsertSimpleFrame(seen, frame);
    EXPECT_EQ(ring.Count, 1);
    EXPECT_EQ(SimpleFrameUtils::InputFrame, 30);
    SimpleFrameUtils::EndViewMeasure(29);
    EXPECT_EQ(SimpleFrameUtils::InputFrame, 30);
    SimpleFrameUtils::EndViewMeasure(30);
    EXPECT_EQ(SimpleFrameUtils::InputFrame, 0);

    SimpleFrameUtils::ClearSimpleFrame({5, 2}); // a new entity with the same index
    EXPECT_EQ(std::tuple(ring.Index, ring.Count, ring.Capacity()), std::tuple(-1, 0, 20));
    EXPECT_EQ(&SimpleFrameUtils::GetSimpleFrameBuffer({5, 2}, 20), &ring);
}

TEST_F(PoseBuffers, PredictedTicksWriteNoPoses) {
    Battle b;
    const EntityHandle hero = b.Character(0, 1);
    SimpleFrameBuffer& ring = SimpleFrameUtils::GetSimpleFrameBuffer(hero, 20);
    b.Run(3);
    const int last = b.Frame.Number();
    EXPECT_EQ(std::pair(ring.Count, ring[ring.Tail()].Number), std::pair(3, last));
    b.Run(3, true);
    SimpleFrameUtils::ClearPoses(b.Frame, hero);
    EXPECT_EQ(std::pair(ring.Count, ring[ring.Tail()].Number), std::pair(3, last));

    // A resync clears the view's old predictions.
    for (int tick = last + 1; tick < last + 30; ++tick) ring.PushSimpleFrame({tick, {}, {}, false, false}, 0, false);
    SimpleFrameUtils::ClearAll();
    b.Run(1);
    EXPECT_EQ(std::pair(ring.Count, ring[ring.Tail()].Number), std::pair(1, b.Frame.Number()));
}

} // namespace
} // namespace sim::tests
