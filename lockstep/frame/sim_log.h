#pragma once
#include <initializer_list>

#include "common/log.h"

// The simulation framework's log. Lines go to the program's log unless receivers are installed. Thread-safe.
namespace lockstep::SimLog {

using common::SimLog::Level, common::SimLog::Receiver;

void Init(Receiver info, Receiver warn, Receiver error, Receiver exception); // an empty receiver drops its lines
void Reset();
bool IsOn(Level level);
void Write(Level level, std::string_view line);
void WriteFormat(Level level, std::string_view text, std::span<const common::FormatArg> args);

template <class... Args>
void Info(std::string_view text, const Args&... args) {
    if (SimLog::IsOn(Level::Info))
        SimLog::WriteFormat(Level::Info, text, std::initializer_list<common::FormatArg>{common::FormatArg(args)...});
}
template <class... Args>
void Warn(std::string_view text, const Args&... args) {
    SimLog::WriteFormat(Level::Warn, text, std::initializer_list<common::FormatArg>{common::FormatArg(args)...});
}
template <class... Args>
void Error(std::string_view text, const Args&... args) {
    SimLog::WriteFormat(Level::Error, text, std::initializer_list<common::FormatArg>{common::FormatArg(args)...});
}
void Exception(const std::exception& error);

} // namespace lockstep::SimLog
