#include <benchmark/benchmark.h>

#include <atomic>
#include <cstring>
#include <glm/gtc/matrix_transform.hpp>
#include <new>

#include "common/content.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"
#include "tests/content_folder.h"

// Benchmark: collecting a battle's render items and recording the draw commands, relative to copies of 1 MiB. Target:
// less than 8 of them for 22 characters, 300 moving and 3,000 static objects, and no allocation.

static std::atomic<int64_t> g_allocations{0};

// Not inlined, or the compiler warns about mismatched malloc and delete.
[[gnu::noinline]] void* operator new(size_t size) {
    g_allocations.fetch_add(1, std::memory_order_relaxed);
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {
using namespace engine;

void CopyOneMebibyte(benchmark::State& state) {
    static std::vector<char> from(1 << 20, 'a'), to(1 << 20);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CopyOneMebibyte);

void ListAndRecordABattle(benchmark::State& state) {
    common::SetContentFolder(TestContentFolder);
    Pipeline pipeline(GraphicsDevice::Null());
    NewObject("Camera").Add<Camera>().LookAt({0, 12.5f, -9.5f}, {0, 0, 0});
    auto place = [](int i, int row) { return glm::vec3(i % row - row / 2, 0, i / row - row / 2) * 3.f; };
    for (int i = 0; i < 322; ++i) {
        Object& object = NewObject("Thing");
        object.Position = place(i, 18);
        if (i < 22)
            object.Add<CharacterModel>().model = "Figure";
        else
            object.Add<ModelRenderer>().model = i % 2 ? "Box" : "Ball";
    }
    Surroundings around;
    pipeline.Show(&around);
    const Mesh &box = pipeline.GetMesh("Box"), &ball = pipeline.GetMesh("Ball");
    static const Material look("Lit");
    for (int i = 0; i < 3000; ++i)
        around.Static.Add(i % 3 ? box : ball, look, InstanceData::At(glm::translate(glm::mat4(1), place(i, 55))));
    auto draw = [&] {
        pipeline.Collect();
        pipeline.Record(0);
    };
    for (int i = 0; i < 10; ++i) draw();
    const int64_t before = g_allocations;
    for (auto _ : state) draw();
    state.counters["allocations"] = double(g_allocations - before);
    state.counters["draws"] = pipeline.Commands().Count().Draws;
}
BENCHMARK(ListAndRecordABattle);

} // namespace

BENCHMARK_MAIN();
