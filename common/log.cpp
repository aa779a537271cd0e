#include "common/log.h"

#include <array>
#include <atomic>
#include <cstdio>
#include <memory>
#include <mutex>

namespace common::SimLog {
namespace {

std::mutex g_mutex;
std::atomic<int64_t> g_errors{0};

void ToErrorOutput(std::string_view line) { std::fprintf(stderr, "%.*s\n", int(line.size()), line.data()); }
std::array<Receiver, 4> Defaults() { return {Receiver(), ToErrorOutput, ToErrorOutput, ToErrorOutput}; }
std::array<Receiver, 4>& Receivers() {
    static std::array<Receiver, 4> receivers = Defaults();
    return receivers;
}
// Read without the lock by callers that only want to know whether a line would go anywhere.
std::atomic<uint32_t> g_on{0b1110};

void Install(std::array<Receiver, 4> receivers) {
    std::lock_guard lock(g_mutex);
    Receivers() = std::move(receivers);
    uint32_t on = 0;
    for (size_t i = 0; i < 4; ++i) on |= uint32_t(Receivers()[i] != nullptr) << i;
    g_on = on;
}

} // namespace

void Init(Receiver info, Receiver warn, Receiver error, Receiver exception) {
    Install({std::move(info), std::move(warn), std::move(error), std::move(exception)});
}
void Reset() { Install(Defaults()); }
bool IsOn(Level level) { return g_on.load(std::memory_order_relaxed) >> int(level) & 1; }

void Write(Level level, std::string_view line) {
    if (level >= Level::Error) ++g_errors;
    std::lock_guard lock(g_mutex);
    if (const Receiver& receiver = Receivers()[size_t(level)]) receiver(line);
}

int64_t ErrorCount() { return g_errors; }
void Exception(const std::exception& error) { Write(Level::Exception, error.what()); }

} // namespace common::SimLog
