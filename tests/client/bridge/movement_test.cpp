#include <gtest/gtest.h>

#include "tests/client/bridge/rough_walk.h"

namespace tests {

// How movement must look under any network conditions.
TEST(Movement, OwnCharacterRespondsAtOnceAndAllMoveEvenly) {
    constexpr int Walks = 6; // packet loss and jitter are random
    const RoughNetwork networks[] = {{0, 0, 0}, {120, 20, 5}, {200, 40, 5}};
    for (const RoughNetwork& network : networks) {
        SCOPED_TRACE(network.RoundTrip);
        int ownJumps = 0, otherJumps = 0;
        for (int seed = 1; seed <= Walks; ++seed) {
            RoughWalk walk(network, seed);
            walk.Run(24);
            ASSERT_GT(walk.Frames.size(), 900u);
            double answers = 0;
            for (double push : {1.5, 10.5, 12.5}) answers += walk.AnswerMs(push) / 3;
            EXPECT_LE(answers, 25);                  // ms: in the next frame
            ownJumps += walk.Jumps(1.4, 23.9, true); // also when exhausted, and along a wall
            otherJumps += walk.Jumps(2, 23.9, false);
            EXPECT_LT(walk.Distance(9.9, 10.4), 0.01f); // stands still
            EXPECT_LT(walk.Error(2, 5.9), 0.1f);
            EXPECT_GT(walk.Distance(2, 5.9), 15);
        }
        EXPECT_LE(ownJumps, Walks);
        EXPECT_LE(otherJumps, 2);
    }
}

} // namespace tests
