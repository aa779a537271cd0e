// Benchmark: looking up a localized text by its key, compared with a std::unordered_map.
#include <benchmark/benchmark.h>

#include <unordered_map>

#include "client/tables/multilingual_asset_config.h"

using client::MultilingualAssetConfig;

static std::vector<std::string> Keys() {
    std::vector<std::string> keys;
    for (const auto& text : MultilingualAssetConfig::Instance().multilingual) keys.push_back(text.key);
    return keys;
}

static void Text(benchmark::State& state) {
    std::vector<std::string> keys = Keys();
    size_t i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(MultilingualAssetConfig::GetContentByKey(keys[++i % keys.size()]));
}
BENCHMARK(Text);

static void HashMap(benchmark::State& state) {
    std::vector<std::string> keys = Keys();
    std::unordered_map<std::string, std::string> texts;
    for (const std::string& key : keys) texts[key] = MultilingualAssetConfig::GetContentByKey(key);
    size_t i = 0;
    for (auto _ : state) {
        std::string text = texts.find(keys[++i % keys.size()])->second;
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(HashMap);

BENCHMARK_MAIN();
