#include "common/profiler.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace common::SimProfiler {
namespace {

using Clock = std::chrono::steady_clock;

// A scope in the call tree of a thread. Only that thread writes it; reports read it from other threads.
struct Node {
    std::string_view Name;
    Node* Parent = nullptr;
    std::vector<std::unique_ptr<Node>> Children; // modified under g_mutex
    Clock::time_point Start;
    std::atomic<int64_t> Calls{0}, Total{0}, Inside{0}; // times in nanoseconds; Inside: time in the children

    static void Add(std::atomic<int64_t>& counter, int64_t value) {
        counter.store(counter.load(std::memory_order_relaxed) + value, std::memory_order_relaxed);
    }
    Node* Child(std::string_view name) const {
        for (const auto& child : Children)
            if (child->Name.data() == name.data() || child->Name == name) return child.get();
        return nullptr;
    }
};

std::mutex g_mutex;
std::vector<std::unique_ptr<Node>>& Roots() { // one for each thread that has used the profiler
    static auto& roots = *new std::vector<std::unique_ptr<Node>>;
    return roots;
}
thread_local Node* t_current = nullptr;

struct Sum {
    int64_t Calls = 0, Total = 0, Inside = 0;
};
void Collect(const Node& node, const std::string& path, std::map<std::string, Sum>& sums) {
    for (const auto& child : node.Children) {
        std::string childPath = path.empty() ? std::string(child->Name) : path + " > " + std::string(child->Name);
        if (child->Calls > 0) {
            Sum& sum = sums[childPath];
            sum.Calls += child->Calls;
            sum.Total += child->Total;
            sum.Inside += child->Inside;
        }
        Collect(*child, childPath, sums);
    }
}
void Clear(Node& node) {
    node.Calls = node.Total = node.Inside = 0;
    for (const auto& child : node.Children) Clear(*child);
}

} // namespace

std::atomic<bool> On{false};

void Begin(std::string_view name) {
    if (!t_current) {
        std::lock_guard lock(g_mutex);
        t_current = Roots().emplace_back(std::make_unique<Node>()).get();
    }
    Node* node = t_current->Child(name);
    if (!node) {
        std::lock_guard lock(g_mutex);
        node = t_current->Children.emplace_back(std::make_unique<Node>()).get();
        node->Name = name;
        node->Parent = t_current;
    }
    t_current = node;
    node->Start = Clock::now();
}

void End() {
    Node* node = t_current;
    if (!node || !node->Parent) return; // no open scope
    int64_t spent = std::chrono::nanoseconds(Clock::now() - node->Start).count();
    Node::Add(node->Calls, 1);
    Node::Add(node->Total, spent);
    Node::Add(node->Parent->Inside, spent);
    t_current = node->Parent;
}

std::string Report() {
    std::map<std::string, Sum> sums;
    {
        std::lock_guard lock(g_mutex);
        for (const auto& root : Roots()) Collect(*root, "", sums);
    }
    std::vector<std::pair<std::string, Sum>> lines(sums.begin(), sums.end());
    auto own = [](const Sum& sum) { return sum.Total - sum.Inside; };
    std::stable_sort(lines.begin(), lines.end(),
                     [&](const auto& a, const auto& b) { return own(a.second) > own(b.second); });
    std::string out;
    for (const auto& [path, sum] : lines) {
        char numbers[96];
        std::snprintf(numbers, sizeof numbers, "%10.0f us own %10.0f us total %8lld x  ", double(own(sum)) / 1000,
                      double(sum.Total) / 1000, static_cast<long long>(sum.Calls));
        out.append(numbers).append(path).append("\n");
    }
    return out;
}

void Reset() {
    std::lock_guard lock(g_mutex);
    for (const auto& root : Roots()) Clear(*root);
}

} // namespace common::SimProfiler
