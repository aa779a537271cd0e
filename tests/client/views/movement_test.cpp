#include <gtest/gtest.h>

#include "tests/client/views/rough_walk.h"

namespace tests {

// What movement must feel like, whatever the network does.
TEST(Movement, OwnHeroAnswersAtOnceAndEverybodyMovesEvenly) {
    const RoughNetwork networks[] = {{0, 0, 0}, {120, 20, 5}, {200, 0, 0}};
    for (const RoughNetwork& network : networks) {
        SCOPED_TRACE(network.RoundTrip);
        RoughWalk walk(network);
        walk.Run(18);
        ASSERT_GT(walk.Frames.size(), 900u);
        double answers = 0;
        for (double push : {1.5, 10.5, 12.5}) answers += walk.AnswerMs(push) / 3;
        EXPECT_LE(answers, 55);
        EXPECT_LE(walk.Jumps(1.4, 17.9, true), 4); // where a stick keeps turning, guesses are off by some centimetres
        EXPECT_LE(walk.Jumps(2, 17.9, false), 2);
        EXPECT_LT(walk.Way(9.9, 10.4), 0.01f); // stands still
        EXPECT_LT(walk.Error(2, 5.9), 0.1f);
        EXPECT_GT(walk.Way(2, 5.9), 15);
    }
}

} // namespace tests
