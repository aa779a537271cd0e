#pragma once
#include <atomic>
#include <functional>
#include <span>
#include <string>

#include "common/format.h"

// The game's log, with one channel for the game and one for the bots. The client installs the sinks; without them,
// nothing is formatted or written. Can be called from worker slices.
namespace sim::LogUtils {

using Sink = std::function<void(std::span<const common::FormatArg>)>;
using ExceptionSink = std::function<void(const std::exception&)>;

// Installs the sinks; each can be empty. Must not be called while a simulation runs.
void Init(Sink info, Sink warn, Sink error, ExceptionSink exn);
void InitAI(Sink info, Sink warn, Sink error, ExceptionSink exn);

extern std::atomic<bool> EnableInfo, EnableWarn, EnableError;
bool EnableAIInfo();

enum class Line { Info, Warn, Error, AIInfo, AIWarn, AIError };
void Write(Line line, std::span<const common::FormatArg> values);
void Exn(const std::exception& error);
void AIExn(const std::exception& error);
bool IsOn(Line line);

template <Line L, class... Values>
void WriteValues(const Values&... values) {
    if (!IsOn(L)) return;
    const common::FormatArg list[] = {common::FormatArg(values)..., common::FormatArg(0)};
    Write(L, std::span(list, sizeof...(values)));
}
template <class... Values>
void Info(const Values&... values) {
    WriteValues<Line::Info>(values...);
}
template <class... Values>
void Warn(const Values&... values) {
    WriteValues<Line::Warn>(values...);
}
template <class... Values>
void Error(const Values&... values) {
    WriteValues<Line::Error>(values...);
}
template <class... Values>
void AIInfo(const Values&... values) {
    WriteValues<Line::AIInfo>(values...);
}
template <class... Values>
void AIWarn(const Values&... values) {
    WriteValues<Line::AIWarn>(values...);
}
template <class... Values>
void AIError(const Values&... values) {
    WriteValues<Line::AIError>(values...);
}

std::string Addr(const void* object); // formats an address, as in "0x7F001234"

} // namespace sim::LogUtils
