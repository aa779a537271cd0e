#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>

#include "lockstep/session/raised_events.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/events.h"
#include "sim/model/systems.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "tests/sim/battle_fixture.h"

// Benchmarks of operations that systems do hundreds of times per tick. Target: no allocation after the warm-up.
using namespace sim;
using namespace sim::tests;

static std::atomic<int64_t> s_allocations{0};
[[gnu::noinline]] void* operator new(size_t size) {
    s_allocations.fetch_add(1, std::memory_order_relaxed);
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

// Runs the benchmark within a tick, as commands can only be read there.
class Measuring : public MainThreadSystem {
  public:
    Measuring() : MainThreadSystem("Measuring") {}
    void Update(sim::Frame& frame) override { Work(frame); }
    static std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<Measuring>(); }
    static inline std::function<void(sim::Frame&)> Work;
};

template <class Prepare, class Work>
void Measure(benchmark::State& state, Prepare prepare, Work work) {
    Battle battle{&Measuring::Create};
    EntityHandle entity = battle.Character(0, 1);
    prepare(battle);
    Measuring::Work = [&](sim::Frame& frame) {
        for (int i = 0; i < 1000; ++i) work(frame, entity);
        int64_t before = s_allocations;
        for (auto _ : state) work(frame, entity);
        state.counters["allocations"] = double(s_allocations - before);
    };
    battle.Run();
}
constexpr auto Nothing = [](Battle&) {};

// Queues, raises and releases the events of a tick with a hundred shots.
void PushAndRaise100Bullets(benchmark::State& state) {
    Measure(state, Nothing, [](sim::Frame& frame, EntityHandle entity) {
        using namespace EntityCommandBufferSystem;
        static const Bullet bullet{};
        for (int i = 0; i < 100; ++i)
            PushEvent<EventBulletEvent>(frame, entity, true, bullet, entity, entity, FixedVector3());
        ExecuteEntityEventCommandBuffers(frame);
        DropEvents(frame.Context().Events());
    });
}
BENCHMARK(PushAndRaise100Bullets);

void CheckWithoutCommand(benchmark::State& state) {
    Measure(state, Nothing, [](sim::Frame& frame, EntityHandle entity) {
        benchmark::DoNotOptimize(CommandAttack::Check(frame, entity));
    });
}
BENCHMARK(CheckWithoutCommand);

void CheckWithCommand(benchmark::State& state) {
    Measure(
        state, [](Battle& battle) { battle.Send<CommandAttack>(0); },
        [](sim::Frame& frame, EntityHandle entity) { benchmark::DoNotOptimize(CommandAttack::Check(frame, entity)); });
}
BENCHMARK(CheckWithCommand);

void ReadComponent(benchmark::State& state) {
    Measure(state, Nothing,
            [](sim::Frame& frame, EntityHandle entity) { benchmark::DoNotOptimize(frame.TryGet<CombatFsm>(entity)); });
}
BENCHMARK(ReadComponent);

// Takes a runnable copy of a state graph from its pool and returns it.
void LeaseGraph(benchmark::State& state) {
    Measure(state, Nothing, [](sim::Frame&, EntityHandle) {
        SdGraph::Lease copy(SdGraphConfig::GetSdGraph(1));
        benchmark::DoNotOptimize(&*copy);
    });
}
BENCHMARK(LeaseGraph);

} // namespace

BENCHMARK_MAIN();
