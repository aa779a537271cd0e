#include <benchmark/benchmark.h>

#include "tests/lockstep/nav_grid.h"

// Benchmarks of navigation queries on a mesh of 160 x 160 units with some 250 polygons: more walls than a usual map
// has.
namespace {

using namespace lockstep;

struct Ground {
    Ground() {
        const tests::NavGrid grid = tests::NavGrid::Random(4, 80, 140);
        grid.Build(Mesh, 2);
        SessionRandom random = SessionRandom::FromSeed(1);
        const FixedVector3 middle{80, 0, 80};
        for (FixedVector3& place : Places) Mesh.FindRandomPoint(middle, 120, random, NavRegionMask::Default(), &place);
    }
    NavigationMesh Mesh;
    FixedVector3 Places[256];
};
const Ground& TheGround() {
    static const Ground ground;
    return ground;
}

void FindPath(benchmark::State& state) {
    const Ground& ground = TheGround();
    std::vector<FixedVector3> corners;
    uint8_t i = 0;
    for (auto _ : state) {
        const FixedVector3 from = ground.Places[i++], to = ground.Places[i++];
        ground.Mesh.FindPath(from, to, NavRegionMask::Default(), corners, 33);
        benchmark::DoNotOptimize(corners.data());
    }
}
BENCHMARK(FindPath);

void FindRandomPoint(benchmark::State& state) {
    const Ground& ground = TheGround();
    SessionRandom random = SessionRandom::FromSeed(2);
    uint8_t i = 0;
    for (auto _ : state) {
        FixedVector3 point;
        benchmark::DoNotOptimize(ground.Mesh.FindRandomPoint(ground.Places[i++], int32_t(state.range(0)), random,
                                                             NavRegionMask::Default(), &point));
    }
}
BENCHMARK(FindRandomPoint)->Arg(2)->Arg(15);

void Contains(benchmark::State& state) {
    const Ground& ground = TheGround();
    uint8_t i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(ground.Mesh.Contains(ground.Places[i++]));
}
BENCHMARK(Contains);

} // namespace

BENCHMARK_MAIN();
