#include "common/log.h"

#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <mutex>

#include "common/errors.h"

#if __has_include(<execinfo.h>)
#include <execinfo.h>
#endif

namespace common::SimLog {
namespace {

std::recursive_mutex g_mutex; // recursive: a receiver may log
std::atomic<int64_t> g_errors{0};

void ToErrorOutput(std::string_view line) { std::fprintf(stderr, "%.*s\n", int(line.size()), line.data()); }
std::array<Receiver, 4> Defaults() { return {Receiver(), ToErrorOutput, ToErrorOutput, ToErrorOutput}; }
std::array<Receiver, 4>& Receivers() {
    // Never destroyed, as the destructors of static objects may log.
    static auto& receivers = *new std::array<Receiver, 4>(Defaults());
    return receivers;
}
// A bit for each level with a receiver, which IsOn reads without the lock.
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
    if (Receiver receiver = Receivers()[size_t(level)]) receiver(line);
}

std::string FormatSafely(std::string_view text, std::span<const FormatArg> args) {
    try {
        if (!args.empty()) return FormatList(text, args);
    } catch (const FormatError&) { // an invalid format is logged unformatted
    }
    return std::string(text);
}
void WriteFormat(Level level, std::string_view text, std::span<const FormatArg> args) {
    Write(level, FormatSafely(text, args));
}

int64_t ErrorCount() { return g_errors; }
void Exception(const std::exception& error) { Write(Level::Exception, error.what()); }

std::string CallStack() {
    std::string text;
#if __has_include(<execinfo.h>)
    void* calls[32];
    int count = backtrace(calls, 32);
    if (char** names = backtrace_symbols(calls, count)) {
        for (int i = 1; i < count; ++i) text.append("\n").append(names[i]);
        std::free(names);
    }
#endif
    return text;
}

} // namespace common::SimLog
