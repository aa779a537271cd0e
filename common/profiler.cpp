#include "common/profiler.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <mutex>
#include <vector>

namespace common::SimProfiler {
namespace {

using Clock = std::chrono::steady_clock;

struct Node {
    int64_t Calls = 0;
    Clock::duration Total{}, Inside{};
};
struct Open {
    std::string Path;
    Clock::time_point Start;
    Clock::duration Inside{};
};

std::mutex g_mutex;
std::map<std::string, Node> g_nodes;
thread_local std::vector<Open> t_open;

} // namespace

std::atomic<bool> On{false};

void Begin(std::string_view name) {
    std::string path = t_open.empty() ? std::string(name) : t_open.back().Path + " > " + std::string(name);
    t_open.push_back({std::move(path), Clock::now()});
}

void End() {
    if (t_open.empty()) return;
    Open open = std::move(t_open.back());
    t_open.pop_back();
    Clock::duration spent = Clock::now() - open.Start;
    if (!t_open.empty()) t_open.back().Inside += spent;
    std::lock_guard lock(g_mutex);
    Node& node = g_nodes[open.Path];
    ++node.Calls;
    node.Total += spent;
    node.Inside += open.Inside;
}

std::string Report() {
    std::lock_guard lock(g_mutex);
    auto micros = [](Clock::duration d) { return std::chrono::duration<double, std::micro>(d).count(); };
    std::vector<std::pair<std::string, Node>> nodes(g_nodes.begin(), g_nodes.end());
    std::sort(nodes.begin(), nodes.end(), [](const auto& a, const auto& b) {
        return a.second.Total - a.second.Inside > b.second.Total - b.second.Inside;
    });
    std::string out;
    for (const auto& [path, node] : nodes) {
        char numbers[96];
        std::snprintf(numbers, sizeof numbers, "%10.0f us own %10.0f us total %8lld x  ",
                      micros(node.Total - node.Inside), micros(node.Total), static_cast<long long>(node.Calls));
        out.append(numbers).append(path).append("\n");
    }
    return out;
}

void Reset() {
    std::lock_guard lock(g_mutex);
    g_nodes.clear();
}

} // namespace common::SimProfiler
