#include <benchmark/benchmark.h>

#include <chrono>

#include "lockstep/assets/map.h"
#include "lockstep/assets/value_template.h"
#include "lockstep/frame/system.h"
#include "tools/measure.h"

// Benchmarks of simulation frames: copy, iteration and rollback. Absolute times mean little on a shared machine, so
// each is compared with a reference in the same run.
namespace lockstep {
namespace {

constexpr int Types = 84;
constexpr size_t SizeOf(int type) {
    return type == 20 ? 1024 : type == 42 ? 512 : type == 67 ? 256 : size_t(16 + type * 37 % 23 * 16);
}

// Stands for a battle's components: many are small, few are large.
template <int Type>
struct Part {
    std::array<int64_t, SizeOf(Type) / 8> Values{};
    RECORD(Part, Type, Values)
};
using Clock = std::chrono::steady_clock;

} // namespace

template <int Type>
inline constexpr int ComponentId<Part<Type>> = FirstGameComponent + Type;

namespace {

struct Battle {
    Battle() : Context(Settings()), Frame(Context), Other(Context) {
        auto add = [this](int count, int first, int last) {
            for (int i = 0; i < count; ++i) {
                EntityHandle e = Frame.Create();
                Frame.Set(e, Pose3D{});
                for (int type = first; type < last; ++type) Frame.SetComponent(FirstGameComponent + type, e, nullptr);
            }
        };
        add(22, 0, 40);   // players
        add(100, 10, 32); // monsters
        add(400, 28, 34); // bullets, crates
        std::vector<FrameListRef<int64_t>> lists;
        while (Frame.Heap().Used() < 1 << 20) Frame.AllocateList<int64_t>(100);
        Frame.Core().Number = 1;
    }
    static FrameSharedContext::Settings Settings() {
        ComponentRegistry::Initialize([](ComponentRegistry& r) {
            [&]<int... Type>(std::integer_sequence<int, Type...>) {
                (r.Add<Part<Type>>(), ...);
            }(std::make_integer_sequence<int, Types>());
        });
        return {};
    }
    FrameSharedContext Context;
    FrameCore Frame, Other;
};

// Compared with a plain memcpy of the bytes in use.
void Copy(benchmark::State& state) {
    Battle battle;
    size_t bytes = battle.Frame.Store().BytesInUse();
    std::vector<char> from(bytes, 1), to(bytes, 1);
    std::vector<double> copies, plain;
    for (auto _ : state) {
        auto start = Clock::now();
        battle.Other.CopyFrom(battle.Frame);
        auto middle = Clock::now();
        std::memcpy(to.data(), from.data(), bytes);
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
        auto end = Clock::now();
        copies.push_back(std::chrono::duration<double>(middle - start).count());
        plain.push_back(std::chrono::duration<double>(end - middle).count());
        state.SetIterationTime(copies.back());
    }
    state.counters["megabytes"] = double(bytes) / 1e6;
    state.counters["x memcpy"] = tools::Median(copies) / tools::Median(plain);
}
BENCHMARK(Copy)->UseManualTime()->Unit(benchmark::kMicrosecond);

struct Four {
    EntityHandle Entity;
    Part<10>* A;
    Part<12>* B;
    Part<20>* C;
    Part<30>* D;
};

void Filter(benchmark::State& state) {
    Battle battle;
    int64_t sum = 0, entities = 0;
    for (auto _ : state) {
        ForEach<Four>(battle.Frame, [&](const Four& f) {
            sum += f.A->Values[0] + f.B->Values[0] + f.C->Values[0] + f.D->Values[0];
            ++entities;
        });
        benchmark::DoNotOptimize(sum);
    }
    state.counters["per entity"] =
        benchmark::Counter(double(entities), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(Filter)->Unit(benchmark::kNanosecond);

// Rolls back ten ticks and simulates them again, keeping a copy of each.
void Rollback(benchmark::State& state) {
    Battle battle;
    std::vector<std::unique_ptr<FrameCore>> kept;
    for (int i = 0; i < 10; ++i) kept.emplace_back(std::make_unique<FrameCore>(battle.Context))->CopyFrom(battle.Frame);
    std::vector<double> rollbacks, copies;
    TickInputs inputs;
    for (auto _ : state) {
        auto start = Clock::now();
        battle.Frame.CopyFrom(*kept[0]);
        for (int i = 0; i < 10; ++i) {
            inputs.Tick = i + 2;
            battle.Frame.Simulate(inputs, true);
            kept[size_t(i)]->CopyFrom(battle.Frame);
        }
        auto middle = Clock::now();
        battle.Other.CopyFrom(battle.Frame);
        auto end = Clock::now();
        rollbacks.push_back(std::chrono::duration<double>(middle - start).count());
        copies.push_back(std::chrono::duration<double>(end - middle).count());
        state.SetIterationTime(rollbacks.back());
    }
    state.counters["x copy"] = tools::Median(rollbacks) / tools::Median(copies);
}
BENCHMARK(Rollback)->UseManualTime()->Unit(benchmark::kMicrosecond);

} // namespace
} // namespace lockstep

BENCHMARK_MAIN();
