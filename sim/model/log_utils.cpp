#include "sim/model/log_utils.h"

#include <array>
#include <mutex>

namespace sim::LogUtils {
namespace {

struct Channel {
    std::array<Sink, 3> Sinks;
    ExceptionSink Exception;
    std::mutex Lock; // held while a line is written, so that lines don't mix
};
std::array<Channel, 2> g_channels; // 0: game, 1: bots

void Install(Channel& channel, Sink info, Sink warn, Sink error, ExceptionSink exn) {
    channel.Sinks = {std::move(info), std::move(warn), std::move(error)};
    channel.Exception = std::move(exn);
}
void WriteException(Channel& channel, const std::exception& error) {
    if (!channel.Exception) return;
    std::lock_guard lock(channel.Lock);
    channel.Exception(error);
}

} // namespace

std::atomic<bool> EnableInfo{false}, EnableWarn{false}, EnableError{false};

void Init(Sink info, Sink warn, Sink error, ExceptionSink exn) {
    EnableInfo = info != nullptr;
    EnableWarn = warn != nullptr;
    EnableError = error != nullptr;
    Install(g_channels[0], std::move(info), std::move(warn), std::move(error), std::move(exn));
}
void InitAI(Sink info, Sink warn, Sink error, ExceptionSink exn) {
    Install(g_channels[1], std::move(info), std::move(warn), std::move(error), std::move(exn));
}

bool EnableAIInfo() { return g_channels[1].Sinks[0] != nullptr; }

bool IsOn(Line line) {
    if (line == Line::Info && !EnableInfo) return false;
    if (line == Line::Warn && !EnableWarn) return false;
    if (line == Line::Error && !EnableError) return false;
    return g_channels[size_t(line) / 3].Sinks[size_t(line) % 3] != nullptr;
}

void Write(Line line, std::span<const common::FormatArg> values) {
    Channel& channel = g_channels[size_t(line) / 3];
    std::lock_guard lock(channel.Lock);
    channel.Sinks[size_t(line) % 3](values);
}

void Exn(const std::exception& error) { WriteException(g_channels[0], error); }
void AIExn(const std::exception& error) { WriteException(g_channels[1], error); }

std::string Addr(const void* object) { return common::Format("0x{0:X}", uintptr_t(object)); }

} // namespace sim::LogUtils
