#pragma once
#include <algorithm>
#include <chrono>
#include <cstring>
#include <vector>

// Times of the benchmarks, and the unit in which they are told: machines differ less in ratios.
namespace bench {

inline double Median(std::vector<double> values) {
    std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
    return values[values.size() / 2];
}
template <class Fn>
double MedianSeconds(const Fn& call) {
    using Clock = std::chrono::steady_clock;
    std::vector<double> times;
    for (int i = 0; i < 500; ++i) {
        const Clock::time_point start = Clock::now();
        call();
        times.push_back(std::chrono::duration<double>(Clock::now() - start).count());
    }
    return Median(std::move(times));
}
inline double SecondsOfACopy() { // of 1 MiB
    std::vector<char> from(1 << 20, 1), to(1 << 20);
    return MedianSeconds([&] {
        std::memcpy(to.data(), from.data(), to.size());
        asm volatile("" : : "r"(to.data()) : "memory");
    });
}

} // namespace bench
