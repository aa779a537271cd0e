#include <gtest/gtest.h>

#include "tests/client/bridge/rough_walk.h"

namespace tests {

// What movement must feel like, whatever the network does.
TEST(Movement, OwnHeroAnswersAtOnceAndEverybodyMovesEvenly) {
    const RoughNetwork networks[] = {{0, 0, 0}, {120, 20, 5}, {200, 40, 5}};
    for (const RoughNetwork& network : networks) {
        SCOPED_TRACE(network.RoundTrip);
        RoughWalk walk(network);
        walk.Run(24);
        ASSERT_GT(walk.Frames.size(), 900u);
        double answers = 0;
        for (double push : {1.5, 10.5, 12.5}) answers += walk.AnswerMs(push) / 3;
        EXPECT_LE(answers, 25);                    // in the next picture
        EXPECT_LE(walk.Jumps(1.4, 23.9, true), 1); // also out of breath, and along a wall
        EXPECT_LE(walk.Jumps(2, 23.9, false), 2);
        EXPECT_LT(walk.Way(9.9, 10.4), 0.01f); // stands still
        EXPECT_LT(walk.Error(2, 5.9), 0.1f);
        EXPECT_GT(walk.Way(2, 5.9), 15);
    }
}

} // namespace tests
