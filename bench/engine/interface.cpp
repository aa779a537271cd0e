#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <cstring>

#include "common/content.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

// Benchmark: layout and drawing of the battle's HUD. Target: at most 2 copies of 1 MiB per frame, and no allocation.

static std::atomic<long> s_allocations;
[[gnu::noinline]] void* operator new(size_t size) {
    ++s_allocations;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace engine {
namespace {

void Copy1MiB(benchmark::State& state) {
    std::vector<char> from(1 << 20, 'x'), to(1 << 20);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(Copy1MiB)->Unit(benchmark::kMicrosecond);

// Weapons, orbs, teammates, kill messages, and a health bar with a name for each of 22 heroes.
std::string BattleDisplay() {
    std::string children;
    auto add = [&](const char* part, int count) {
        for (int i = 0; i < count; ++i)
            children += std::string(children.empty() ? "" : ", ") + R"({"Template": "UI/Kit|)" + part +
                        R"(", "Rect": ["Center", )" + std::to_string(i * 50 - 500) + ", " +
                        std::to_string(i * 20 - 200) + ", 200, 50]}";
    };
    add("Weapon", 2);
    add("Orb", 6);
    add("Mate", 22 + 3);
    add("Kill", 4);
    add("Signal", 3);
    return R"({"Rect": ["Fill", 0, 0, 0, 0], "Children": [)" + children + "]}";
}

void LayOutAndListADisplay(benchmark::State& state) {
    common::SetContentFolder(SourceContentFolder);
    Object& root = NewObject("Interface");
    root.Add<Canvas>();
    std::unique_ptr<Object> display(&ReadTemplate(BattleDisplay(), "display"));
    Instantiate(*display, &root);
    for (int i = 0; i < 3; ++i) Interface::Step(0.016f);
    const long before = s_allocations;
    for (auto _ : state) Interface::Step(0.016f);
    state.counters["allocations"] = double(s_allocations - before) / double(state.iterations());
    state.counters["quads"] = double(Interface::Picture().Quads().size());
    state.counters["draws"] = double(Interface::Picture().Batches().size());
    root.Destroy();
    Scene::Step(0);
}
BENCHMARK(LayOutAndListADisplay)->Unit(benchmark::kMicrosecond);

} // namespace
} // namespace engine

BENCHMARK_MAIN();
