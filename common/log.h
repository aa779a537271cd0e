#pragma once
#include <exception>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

#include "common/format.h"

// The program's log. Four receivers, one per level, can be installed by the client, a tool or a test. By default
// warnings and errors are written to stderr. Thread-safe.
namespace common::SimLog {

enum class Level { Info, Warn, Error, Exception };
using Receiver = std::function<void(std::string_view)>;

// Installs receivers; an empty one drops its lines.
void Init(Receiver info, Receiver warn, Receiver error, Receiver exception);
void Reset(); // back to the default receivers
bool IsOn(Level level);
void Write(Level level, std::string_view line);
// Number of error and exception lines since the process started, for tools and tests.
int64_t ErrorCount();

// Formats the text like Format, but never throws. Without arguments it is written unchanged.
void WriteFormat(Level level, std::string_view text, std::span<const FormatArg> args);
std::string FormatSafely(std::string_view text, std::span<const FormatArg> args); // the text as WriteFormat writes it

template <class... Args>
void Info(std::string_view text, const Args&... args) {
    if (IsOn(Level::Info)) WriteFormat(Level::Info, text, std::initializer_list<FormatArg>{FormatArg(args)...});
}
template <class... Args>
void Warn(std::string_view text, const Args&... args) {
    if (IsOn(Level::Warn)) WriteFormat(Level::Warn, text, std::initializer_list<FormatArg>{FormatArg(args)...});
}
template <class... Args>
void Error(std::string_view text, const Args&... args) {
    WriteFormat(Level::Error, text, std::initializer_list<FormatArg>{FormatArg(args)...});
}
void Exception(const std::exception& error);

std::string CallStack(); // of the caller, one line per call; empty on platforms without support

} // namespace common::SimLog
