#include <cstdio>
#include <cstdlib>

#include "tests/client/bridge/rough_walk.h"

// Measures the responsiveness of movement on networks from perfect to bad: bench_client_motion [SEED]
// Columns, as seen on the screen:
//     push, turn    time until the player's character moves, and until half of a turn is done
//     jumps         number of steps that are too long, of the player's character and of another one
//     still         distance that the player's character moves while its stick is released
//     error         largest distance from its verified position
//     knocked       longest step when it is knocked back
int main(int count, char** arguments) {
    const int seed = count > 1 ? std::atoi(arguments[1]) : 1;
    std::printf(
        "network ms, jitter, loss | push ms: run tap circle again | turn ms | jumps own, other | still, error | "
        "knocked\n");
    for (const tests::RoughNetwork& network : {tests::RoughNetwork{0, 0, 0},
                                               {60, 0, 0},
                                               {120, 0, 0},
                                               {200, 0, 0},
                                               {120, 20, 5},
                                               {120, 40, 5},
                                               {200, 40, 5}}) {
        tests::RoughWalk walk(network, seed);
        walk.Run(31);
        std::printf("%3d %2d %d |", network.RoundTrip, network.Jitter, network.Loss);
        for (const auto& push : tests::RoughWalk::Pushes) std::printf(" %3.0f", walk.AnswerMs(push.Time));
        std::printf(" |");
        for (const auto& turn : tests::RoughWalk::Turns) std::printf(" %3.0f", walk.TurnMs(turn));
        std::printf(" | %d %d | %.3f %.3f | %.2f\n", walk.Jumps(1.4, 24.9, true), walk.Jumps(2, 30, false),
                    walk.Distance(9.9, 10.4), walk.Error(2, 5.9), walk.LargestStep(walk.KnockStanding, 26));
    }
}
