#include <benchmark/benchmark.h>

#include <random>

#include "lockstep/physics/physics.h"
#include "sim/actors/avatar_controller_utils.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/box_map.h"

// Benchmark: the movement of one character in a tick, on a map with 2,000 boxes and 60 characters.
using namespace sim;
using namespace sim::tests;

namespace {

constexpr int Side = 200;

SimMap Town() {
    std::mt19937 random(7);
    auto part = [&](double limit) { return double(random()) / 4294967296.0 * limit; };
    std::vector<GroundBox> boxes;
    for (int i = 0; i < 2000; ++i) {
        const double x = part(Side) - Side / 2, z = part(Side) - Side / 2, wide = 0.3 + part(1.5);
        boxes.push_back({x, z, wide, 0.3 + part(0.5), i % 2 ? part(360) : 0});
    }
    return BoxMap(boxes, Side / 2);
}

// isPressed: characters have walked straight on for a while, so most are pressed against an obstacle.
void Step(benchmark::State& state, bool isPressed) {
    const SimMap map = Town();
    Battle battle({}, 1, &map);
    std::vector<EntityHandle> people;
    std::vector<FixedVector3> directions;
    for (int i = 0; i < 60; ++i) {
        people.push_back(battle.Character(-1, 1, {i % 8 * 20 - 70, 0, i / 8 * 20 - 70}));
        directions.push_back(FixedVector3{i % 7 - 3, 0, i % 5 - 2}.Normalized());
        Pose3D& pose = battle.Frame.Get<Pose3D>(people.back());
        Movable& movable = battle.Frame.Get<Movable>(people.back());
        battle.Context.Physics().Step(battle.Frame);
        for (int k = 0; isPressed && k < 300; ++k)
            AvatarControllerUtils::GeneralMove(battle.Frame, people.back(), movable, pose.Position, 4,
                                               directions.back());
    }
    battle.Context.Physics().Step(battle.Frame);
    size_t i = 0;
    for (auto _ : state) {
        const EntityHandle entity = people[i % 60];
        FixedVector3 position = battle.Frame.Get<Pose3D>(entity).Position;
        benchmark::DoNotOptimize(AvatarControllerUtils::GeneralMove(
            battle.Frame, entity, battle.Frame.Get<Movable>(entity), position, 4, directions[i++ % 60]));
    }
}
BENCHMARK_CAPTURE(Step, Free, false);
BENCHMARK_CAPTURE(Step, Pressed, true);

} // namespace

BENCHMARK_MAIN();
