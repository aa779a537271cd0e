#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <new>

#include "common/pools/per_thread_pools.h"
#include "common/pools/typed_pools.h"

// Benchmark: a temporary list from a warm pool, compared with the minimum for a shared pool: popping a pointer off a
// stack and pushing it back, each under a mutex. Target: at most 3 times that, and no allocation.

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

using namespace common;

// Measures the work after a warm-up, and counts its allocations.
template <class Work>
void Measure(benchmark::State& state, Work work) {
    for (int i = 0; i < 100; ++i) work();
    int64_t before = g_allocations;
    for (auto _ : state) work();
    state.counters["allocations"] = double(g_allocations - before);
}

void MutexPushAndPop(benchmark::State& state) {
    std::mutex mutex;
    std::vector<void*> stack{&state};
    Measure(state, [&] {
        void* item;
        {
            std::lock_guard lock(mutex);
            item = stack.back();
            stack.pop_back();
        }
        benchmark::DoNotOptimize(item);
        std::lock_guard lock(mutex);
        stack.push_back(item);
    });
}
BENCHMARK(MutexPushAndPop);

void PooledListOfOne(benchmark::State& state) {
    Measure(state, [] {
        PooledList<int> list;
        list.push_back(1);
        benchmark::DoNotOptimize(list.data());
    });
}
BENCHMARK(PooledListOfOne);

void PerThreadListOfOne(benchmark::State& state) {
    Measure(state, [] {
        Leased list(ListPoolThreadSafe<int>::Instance());
        list->clear();
        list->push_back(1);
        benchmark::DoNotOptimize(list->data());
    });
}
BENCHMARK(PerThreadListOfOne);

} // namespace

BENCHMARK_MAIN();
