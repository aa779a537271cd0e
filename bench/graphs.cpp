#include <benchmark/benchmark.h>

#include "tests/sim/graphs/graphs_frame.h"

// Benchmark: a tick with 100 entities and three state graphs each. Every tick raises a loop event on each entity.
using namespace sim;
using sim::tests::GraphFrame;

static void LoopEvent(benchmark::State& state, const char* nodes) {
    GraphFrame f({nodes});
    f.To(2);
    for (int i = 0; i < 100; ++i) {
        EntityHandle entity = f.Entity();
        for (int k = 0; k < 3; ++k) f.Add(entity, 1);
    }
    for (auto _ : state) f.To(f.Frame.Number() + 1);
    state.SetItemsProcessed(state.iterations() * 300);
}

BENCHMARK_CAPTURE(LoopEvent, NoListener, R"("a": {"Class": "SdOnMoveEvent"})");
BENCHMARK_CAPTURE(LoopEvent, NoneIsDue, R"("a": {"Class": "SdLoopEvent", "Interval": 1000000000})");
BENCHMARK_CAPTURE(LoopEvent, EachRunsThreeNodes, R"(
    "a": {"Class": "SdLoopEvent", "Next": "b"},
    "b": {"Class": "SdGetVar", "KeyName": "Power", "Default": 1, "Next": "c"},
    "c": {"Class": "SdSetVar", "KeyName": "Steps", "Value": "b.Value", "Next": "d"},
    "d": {"Class": "SdAtomicCount", "KeyName": "Power", "MaxValue": 5})");

BENCHMARK_MAIN();
