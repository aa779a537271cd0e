#pragma once
#include <exception>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

#include "common/format.h"

// The program's log. Four receivers can be installed (by the client, a tool or a test); by default warnings and
// errors go to the error output. Callable from any thread.
namespace common::SimLog {

enum class Level { Info, Warn, Error, Exception };
using Receiver = std::function<void(std::string_view)>;

// An empty receiver drops its lines.
void Init(Receiver info, Receiver warn, Receiver error, Receiver exception);
void Reset(); // back to the default receivers
bool IsOn(Level level);
void Write(Level level, std::string_view line);
// Error and exception lines written since the process began; tools report it, tests compare it.
int64_t ErrorCount();

// The text is filled as Format does; without arguments it is written as it stands. A log line never throws.
void WriteFormat(Level level, std::string_view text, std::span<const FormatArg> args);
std::string Fill(std::string_view text, std::span<const FormatArg> args); // as such a line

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

std::string CallStack(); // of the caller, one call a line; empty where the platform can't tell

} // namespace common::SimLog
