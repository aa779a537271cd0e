#include "lockstep/physics/physics.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <random>

#include "lockstep/assets/map.h"
#include "lockstep/frame/core_systems.h"

// Benchmarks of physics queries. As machines differ, compare them with the copy of 1 MiB in the same run. Target: a
// line cast with all its hits takes at most 1/50 of it.
namespace {

using namespace lockstep;

class Ground {
  public:
    static constexpr int Side = 200, Boxes = 2000;

    explicit Ground(int movers) : Context(Settings()), Frame(Context) {
        for (int i = 0; i < movers; ++i) {
            EntityHandle e = Frame.Create();
            Frame.Set(e, Pose3D{Place(FixedNum::Half()), Turn()});
            Frame.Set(e, PhysicsCollider3D{
                             i % 2 ? ColliderShape::Sphere : ColliderShape::Capsule, 0, FixedNum(2) / 5, 2, {}, {}});
        }
        Context.Physics().Step(Frame);
        for (int i = 0; i < 4096; ++i) {
            FixedVector3 start = Place(1);
            int length = 5 + Below(35), x = Below(2 * length) - length;
            int z = int(std::sqrt(double(length * length - x * x))) * (Below(2) ? 1 : -1);
            Lines.push_back({start, start + FixedVector3{x, 0, z}});
        }
    }

    FixedVector3 Place(FixedNum height) {
        int64_t x = Below(Side << 16) - (Side << 15), z = Below(Side << 16) - (Side << 15);
        return {FixedNum::FromRaw(x), height, FixedNum::FromRaw(z)};
    }

    int Below(int limit) { return int(m_random() % uint32_t(limit)); }

  private:
    FixedQuaternion Turn() {
        int64_t y = Below(65536), w = Below(65536);
        return {0, FixedNum::FromRaw(y), 0, FixedNum::FromRaw(w)};
    }
    FrameSharedContext::Settings Settings() {
        ComponentRegistry::Initialize(nullptr);
        for (int i = 0; i < Boxes; ++i) {
            StaticCollider3D box;
            int kind = Below(10); // crates, some walls, a few houses
            int long_ = kind < 7   ? 1 + Below(3)
                        : kind < 9 ? 4 + Below(8)
                                   : 6 + Below(6),
                wide = kind < 7   ? 1 + Below(3)
                       : kind < 9 ? 1
                                  : 4 + Below(4);
            box.HalfExtents = {FixedNum(long_) / 4, 1, FixedNum(wide) / 4};
            box.Position = Place(1);
            box.Orientation = Below(2) ? Turn() : FixedQuaternion::Identity();
            Map.StaticColliders.push_back(box);
        }
        Map.Min = {-Side / 2, -8, -Side / 2};
        Map.Max = {Side / 2, 32, Side / 2};
        FrameSharedContext::Settings settings;
        settings.Map = &Map;
        return settings;
    }
    std::mt19937 m_random{7};

  public:
    SimMap Map;
    FrameSharedContext Context;
    FrameCore Frame;
    std::vector<std::pair<FixedVector3, FixedVector3>> Lines;
};

void Copy1MiB(benchmark::State& state) {
    std::vector<char> from(1 << 20, 1), to(1 << 20);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(Copy1MiB);

void LineCast(benchmark::State& state) {
    Ground ground(int(state.range(0)));
    HitList3D hits;
    size_t i = 0, found = 0;
    for (auto _ : state) {
        hits.Reset();
        auto [start, end] = ground.Lines[i++ % ground.Lines.size()];
        ground.Context.Physics().LineCast(ground.Frame, start, end, hits);
        found += size_t(hits.Count());
    }
    state.counters["hits"] = double(found) / double(i);
}
BENCHMARK(LineCast)->Arg(60)->Arg(300);

void LineCastFirst(benchmark::State& state) {
    Ground ground(60);
    HitRecord3D hit;
    size_t i = 0;
    for (auto _ : state) {
        auto [start, end] = ground.Lines[i++ % ground.Lines.size()];
        benchmark::DoNotOptimize(ground.Context.Physics().LineCastFirst(ground.Frame, start, end, hit));
    }
}
BENCHMARK(LineCastFirst);

void SphereOverlap(benchmark::State& state) {
    Ground ground(60);
    HitList3D hits;
    size_t i = 0, found = 0;
    for (auto _ : state) {
        hits.Reset();
        ground.Context.Physics().Overlap(ground.Frame, Shape3D::Sphere(FixedNum(int(state.range(0))) / 10),
                                         ground.Lines[i++ % ground.Lines.size()].first, {}, hits, -1,
                                         QueryHitOptions::All | QueryHitOptions::Detailed);
        found += size_t(hits.Count());
    }
    state.counters["hits"] = double(found) / double(i);
}
BENCHMARK(SphereOverlap)->Arg(4)->Arg(20)->Arg(200);

void Step(benchmark::State& state) {
    Ground ground(int(state.range(0)));
    for (auto _ : state) ground.Context.Physics().Step(ground.Frame);
}
BENCHMARK(Step)->Arg(60)->Arg(300);

} // namespace

BENCHMARK_MAIN();
