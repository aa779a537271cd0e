#include <gtest/gtest.h>

#include "sim/runtime/simple_frame.h"
#include "tests/sim/battle_fixture.h"

// The poses that the view reads.
namespace sim::tests {
namespace {

struct Snapshots : testing::Test {
    ~Snapshots() override { SimpleFrameUtils::Reset(); }
};

TEST_F(Snapshots, WhatIsTakenDependsOnWhatIsThere) {
    SimpleFrameBuffer ring(20);
    EXPECT_EQ(ring.Tail(), -2); // no slot: readers ask for Count first
    // One after the other: tick, x, from the simulation; then the result, the number of ticks, of verified ones, and
    // whether the slot's snapshot counts as confirmed.
    struct {
        int32_t Tick, X;
        bool Verified;
        int Result, Count, VerifiedCount;
        bool Success;
    } cases[] = {
        {25, 1, true, 1, 1, 1, true},   {45, 1, true, 1, 2, 2, true},  // the next round of the ring
        {25, 1, true, 0, 2, 2, true},                                  // old
        {45, 2, true, 3, 2, 2, true},                                  // simulated again
        {45, 3, false, 0, 2, 2, true},                                 // a guess of what is known
        {46, 1, false, 1, 3, 2, false},                                // a guess
        {66, 1, true, 0, 3, 2, false},                                 // not before the guess is settled
        {46, 1, false, 2, 3, 2, false},                                // the same guess
        {46, 1, true, 2, 3, 3, true},                                  // right
        {47, 1, false, 1, 4, 3, false}, {47, 2, true, 1, 4, 4, false}, // wrong
        {47, 2, true, 3, 4, 4, false},                                 // as it was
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

TEST_F(Snapshots, OnlyWhatIsSeenHasARing) {
    EntityHandle seen{5, 1}, unseen{6, 1};
    SimpleFrameBuffer& ring = SimpleFrameUtils::GetSimpleFrameBuffer(seen, 20);
    SimpleFrameUtils::BeginInputMeasure(30);
    SimpleFrameUtils::BeginInputMeasure(31); // one at a time
    SimpleFrame frame(30, {1, 0, 0}, {}, true, false);
    SimpleFrameUtils::InsertSimpleFrame(unseen, frame); // all the same the simulation has got there
    SimpleFrameUtils::InsertSimpleFrame(seen, frame);
    EXPECT_EQ(ring.Count, 1);
    EXPECT_EQ(SimpleFrameUtils::InputFrame, 30);
    SimpleFrameUtils::EndViewMeasure(29);
    EXPECT_EQ(SimpleFrameUtils::InputFrame, 30);
    SimpleFrameUtils::EndViewMeasure(30);
    EXPECT_EQ(SimpleFrameUtils::InputFrame, 0);

    SimpleFrameUtils::ClearSimpleFrame({5, 2}); // the next entity in that place
    EXPECT_EQ(std::tuple(ring.Index, ring.Count, ring.Capacity()), std::tuple(-1, 0, 20));
    EXPECT_EQ(&SimpleFrameUtils::GetSimpleFrameBuffer({5, 2}, 20), &ring);
}

TEST_F(Snapshots, OnlyVerifiedTicksAreWritten) {
    Battle b;
    const EntityHandle hero = b.Character(0, 1);
    SimpleFrameBuffer& ring = SimpleFrameUtils::GetSimpleFrameBuffer(hero, 20);
    b.Run(3);
    const int last = b.Frame.Number();
    EXPECT_EQ(std::pair(ring.Count, ring[ring.Tail()].Number), std::pair(3, last));
    b.Run(3, true);
    SimpleFrameUtils::ClearPoses(b.Frame, hero);
    EXPECT_EQ(std::pair(ring.Count, ring[ring.Tail()].Number), std::pair(3, last));

    // After a jump of the session the view's old guesses are gone.
    for (int tick = last + 1; tick < last + 30; ++tick) ring.PushSimpleFrame({tick, {}, {}, false, false}, 0, false);
    SimpleFrameUtils::ClearAll();
    b.Run(1);
    EXPECT_EQ(std::pair(ring.Count, ring[ring.Tail()].Number), std::pair(1, b.Frame.Number()));
}

} // namespace
} // namespace sim::tests
