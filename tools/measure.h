#pragma once
#include <algorithm>
#include <chrono>
#include <cstring>
#include <vector>

// Measures times for programs and benchmarks, and a memory copy as their unit: such ratios differ less between
// machines.
namespace tools {

inline double Median(std::vector<double> values) { // 0 without values
    if (values.empty()) return 0;
    std::nth_element(values.begin(), values.begin() + long(values.size() / 2), values.end());
    return values[values.size() / 2];
}
template <class Fn>
double Seconds(const Fn& call) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    call();
    return std::chrono::duration<double>(Clock::now() - start).count();
}
template <class Fn>
double MedianSeconds(const Fn& call, int times = 500) {
    std::vector<double> all;
    for (int i = 0; i < times; ++i) all.push_back(Seconds(call));
    return Median(std::move(all));
}
inline double SecondsOfACopy() { // time to copy 1 MiB
    std::vector<char> from(1 << 20, 1), to(1 << 20);
    return MedianSeconds(
        [&] {
            std::memcpy(to.data(), from.data(), to.size());
            asm volatile("" : : "r"(to.data()) : "memory");
        },
        200);
}

} // namespace tools
