#include <benchmark/benchmark.h>

#include <cstdlib>

#include "lockstep/frame/core_systems.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/env_info_system.h"
#include "sim/match/env_query_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/physics_query_system.h"
#include "tests/sim/battle_fixture.h"

// Benchmark: the queries of 22 characters per tick, on the harbour map with 500 piles of props: three for enemies and
// two for props each, including the physics step.
using namespace sim;
using namespace sim::tests;

static std::atomic<int64_t> s_allocations;
[[gnu::noinline]] void* operator new(size_t size) {
    s_allocations.fetch_add(1, std::memory_order_relaxed);
    void* memory = std::malloc(size ? size : 1);
    if (!memory) throw std::bad_alloc();
    return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

// crowd: distance between the characters.
void LookAround(benchmark::State& state, int32_t crowd, int threads) {
    SetContentFolder(SourceContentFolder);
    ComponentRegistry::Initialize(&RegisterComponents);
    AssetRegistry assets;
    SimMap map = *assets.Find<SimMap>("Maps/Harbour");
    map.SceneName = "Small"; // the scene whose tables are used
    Battle battle(
        {&EnvQuerySystem::Create, &PhysicsQuerySystem::Create, &CreatePhysicsSystem3D, &EnvInfoSystem::Create}, threads,
        &map);
    sim::Frame& frame = battle.Frame;
    FrameExtensions::InitProp(frame);
    FrameExtensions::InitPropBox(frame);
    for (int32_t i = 0; i < 500; ++i)
        FrameExtensions::AddPropNode(frame, {i % 25 * 8 - 96, i / 25 * 10 - 95}, PropInst{0, 0, 3001, 0, 5});
    std::vector<EntityHandle> bots;
    for (int32_t i = 0; i < 22; ++i) {
        bots.push_back(battle.Character(-1, i + 1, {i % 5 * crowd - 2 * crowd, 0, i / 5 * crowd - 2 * crowd}));
        frame.Get<Obstacle>(bots.back()) = {i + 1, ObstacleType::Role};
        frame.Add<EnvInfo>(bots.back());
        frame.Add<PhysicsQuery>(bots.back());
        WeaponUtils::InitDefaultWeapon(frame, bots.back(), 1011, 0, -1);
    }
    auto tick = [&] {
        for (EntityHandle bot : bots) {
            for (StealthType stealth : {StealthType::Default, StealthType::Avatar, StealthType::All})
                CommonEx::GetNearestTarget(frame, bot, bot, SearchType::All, 15, stealth, PeculiarType::Ignore, 0,
                                           false);
            PooledList<int32_t> props;
            for (int32_t range : {10, 20})
                CommonEx::GetRangeProps(frame, bot, bot, range, props, nullptr, nullptr, PropBoxState::All,
                                        ECollectPropType::All, false, true);
        }
        ++frame.Core().Number;
        for (const auto& system : frame.Context().Systems()) system->Run(frame);
    };
    for (int i = 0; i < 100; ++i) tick();
    int64_t before = s_allocations;
    for (auto _ : state) tick();
    state.counters["allocations"] = double(s_allocations - before);
}
BENCHMARK_CAPTURE(LookAround, Crowded, 4, 1)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(LookAround, Spread, 35, 1)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(LookAround, CrowdedFourThreads, 4, 4)->Unit(benchmark::kMicrosecond)->UseRealTime();

} // namespace

BENCHMARK_MAIN();
