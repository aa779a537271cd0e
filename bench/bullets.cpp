#include <benchmark/benchmark.h>

#include "lockstep/frame/core_systems.h"
#include "sim/combat/bullet_main_system.h"
#include "sim/combat/weapon_shots.h"
#include "sim/runtime/entity_command_buffer_system.h"

#define TEST_CONTENT_DIR SOURCE_CONTENT_DIR "/../tests/content"
#include "sim/setup/system_makers.h"
#include "tests/sim/battle_fixture.h"

// Benchmark: a tick with flying bullets among 22 characters, including the physics step.
using namespace sim;
using namespace sim::tests;

namespace {

void Fly(benchmark::State& state) {
    Battle battle({BulletRaycastQuerySystem::Create, lockstep::CreatePhysicsSystem3D, BulletThreadSystem::Create,
                   BulletMainSystem::Create, EntityCommandBufferSystem::Create});
    for (int i = 0; i < 22; ++i) battle.Character(-1, i, {i % 6 * 4 - 10, 0, i / 6 * 6 - 12});
    BulletRequest shot;
    shot.Shooter = battle.Character(-1, 30);
    shot.BulletId = 1;
    shot.Range = 100000; // long enough to outlast the benchmark
    shot.Width = FixedNum::Half();
    shot.Speed = FixedNum::FromRaw(8);
    for (int i = 0; i < state.range(0); ++i) {
        shot.StartPoint = {i % 20 - 10, 2, i / 20 - 10};
        shot.Direction = {i % 7 - 3, 1};
        WeaponShots::GenerateBullet(battle.Frame, shot);
    }
    for (auto _ : state) battle.Run();
}
BENCHMARK(Fly)->Arg(0)->Arg(20)->Arg(200);

} // namespace

BENCHMARK_MAIN();
