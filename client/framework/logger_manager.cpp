#include "client/framework/logger_manager.h"

#include <atomic>
#include <string>

#include "client/framework/console.h"
#include "client/framework/game_event.h"
#include "common/log.h"
#include "engine/scene/object.h"
#include "lockstep/frame/sim_log.h"
#include "sim/model/log_utils.h"

namespace client::LoggerManager {

using common::FormatArg;
using sim::LogUtils::ExceptionSink, sim::LogUtils::Sink;

using Entry = common::SimLog::Level;
static std::atomic<bool> s_hasConsole{false};

// Infos go straight to the console: SimLog would drop them while the client channel's infos are disabled.
void CommonLog(LogLevel level, std::string_view message) {
    if (level <= LogLevel::Info && s_hasConsole) return Console::Write(Entry::Info, message);
    common::SimLog::Write(level <= LogLevel::Info    ? Entry::Info
                          : level == LogLevel::Warn  ? Entry::Warn
                          : level == LogLevel::Error ? Entry::Error
                                                     : Entry::Exception,
                          message);
}

static common::SimLog::Receiver ToConsole(Entry entry) {
    return [entry](std::string_view line) { Console::Write(entry, line); };
}
static void UpdateConsole() { // without a receiver, infos aren't even formatted
    if (!s_hasConsole) return;
    const bool hasInfo = IsOpenUInfo || IsLogOpen();
    common::SimLog::Init(hasInfo ? ToConsole(Entry::Info) : nullptr, ToConsole(Entry::Warn), ToConsole(Entry::Error),
                         ToConsole(Entry::Exception));
}
void OpenConsole() {
    if (!s_hasConsole.exchange(true))
        GameEvent::RegEvent("Reporter_Test", &s_hasConsole, [](const GameEvent::Args&) { UpdateConsole(); });
    UpdateConsole();
}
void CloseConsole() {
    if (!s_hasConsole.exchange(false)) return;
    GameEvent::UnRegAllEvent(&s_hasConsole);
    common::SimLog::Reset();
}

static void Join(LogLevel level, const char* mark, Pieces pieces) {
    std::string line(mark);
    for (const FormatArg& piece : pieces) {
        line += "__";
        piece.AppendTo(line, {});
    }
    CommonLog(level, line);
}

// --- The framework

void Log(LogLevel level, const engine::Object* context, std::string_view message) {
    if (level < FrameworkLevel) return;
    std::string line = "DUV_Framework_Log==>: " + std::string(message);
    if (context) line += " (" + context->Path() + ")";
    CommonLog(level, line);
}

// --- The client

bool IsOpenUInfo = false, IsOpenUWarm = false, IsOpenUError = false;
static bool s_isLogOpen = false, s_isWarnOpen = false, s_isErrorOpen = false, s_isExnOpen = false;

bool IsLogOpen() { return s_isLogOpen || OpenTest; }
bool IsWarnOpen() { return s_isWarnOpen || OpenTest; }
bool IsErrorOpen() { return s_isErrorOpen || OpenTest; }
bool IsExnOpen() { return s_isExnOpen || OpenTest; }
void SetIsLogOpen(bool isOpen) {
    s_isLogOpen = isOpen;
    UpdateConsole();
}
void SetIsWarnOpen(bool isOpen) { s_isWarnOpen = isOpen; }
void SetIsErrorOpen(bool isOpen) { s_isErrorOpen = isOpen; }
void SetIsExnOpen(bool isOpen) { s_isExnOpen = isOpen; }

void SetULogData(const AssetLogData& data) {
    IsOpenUInfo = data.info;
    IsOpenUWarm = data.warn;
    IsOpenUError = data.error;
    UpdateConsole();
}
void WriteInfo(Pieces pieces) { Join(LogLevel::Info, "Vesko_Info==>: ", pieces); }
void WriteWarn(Pieces pieces) { Join(LogLevel::Warn, "Vesko_Warn==>: ", pieces); }
void WriteError(Pieces pieces) { Join(LogLevel::Error, "Vesko_Error==>: ", pieces); }
void UExn(const std::exception& error) { CommonLog(LogLevel::Error, std::string("Vesko_Exn==>: ") + error.what()); }

// --- The simulation and the bots. Their receivers check the switches for each message, on any thread.

namespace {

struct Switches {
    std::atomic<bool> Info{false}, Warn{false}, Error{true};
    void Set(const AssetLogData& data) {
        Info = data.info;
        Warn = data.warn;
        Error = data.error;
    }
};
Switches s_qLog, s_qaiLog;

common::SimLog::Receiver BaseReceiver(const std::atomic<bool>& isOn, LogLevel level, const char* mark) {
    return [&isOn, level, mark](std::string_view message) {
        if (isOn) CommonLog(level, mark + std::string(message));
    };
}
Sink SinkFor(const std::atomic<bool>& isOn, LogLevel level, const char* mark) {
    if (!isOn) return nullptr;
    return [&isOn, level, mark](Pieces pieces) {
        if (isOn) Join(level, mark, pieces);
    };
}
ExceptionSink ExceptionsTo(const char* mark) {
    return [mark](const std::exception& error) { CommonLog(LogLevel::Error, mark + std::string(error.what())); };
}

} // namespace

void SetQLogData(const AssetLogData& data, const AssetLogData& aiData) {
    s_qLog.Set(data);
    s_qaiLog.Set(aiData);
    InitVorlanLog();
}
void InitVorlanLog() {
    lockstep::SimLog::Init(
        BaseReceiver(s_qLog.Info, LogLevel::Info, "VelmarBase_Info==>: "),
        BaseReceiver(s_qLog.Warn, LogLevel::Warn, "VelmarBase_Warn==>: "),
        BaseReceiver(s_qLog.Error, LogLevel::Error, "VelmarBase_Error==>: "),
        [](std::string_view error) { CommonLog(LogLevel::Error, "VelmarBase_Exn==>: " + std::string(error)); });
    sim::LogUtils::Init(SinkFor(s_qLog.Info, LogLevel::Info, "Velmar_Info==>: "),
                        SinkFor(s_qLog.Warn, LogLevel::Warn, "Velmar_Warn==>: "),
                        SinkFor(s_qLog.Error, LogLevel::Error, "Velmar_Error==>: "), ExceptionsTo("Velmar_Exn==>: "));
    sim::LogUtils::InitAI(SinkFor(s_qaiLog.Info, LogLevel::Info, "Velmar_AIInfo==>: "),
                          SinkFor(s_qaiLog.Warn, LogLevel::Warn, "Velmar_AIWarn==>: "),
                          SinkFor(s_qaiLog.Error, LogLevel::Error, "Velmar_AIError==>: "),
                          ExceptionsTo("Velmar_AIExn==>: "));
}

// --- The scripts

bool IsOpenLuaInfo = false, IsOpenLuaWarm = false, IsOpenLuaError = false;

void SetLuaLogData(const AssetLogData& data) {
    IsOpenLuaInfo = data.info;
    IsOpenLuaWarm = data.warn;
    IsOpenLuaError = data.error;
}
void LuaInfo(Pieces pieces) {
    if (IsOpenLuaInfo) Join(LogLevel::Info, "Lua_Info==>: ", pieces);
}
void LuaWarn(Pieces pieces) {
    if (IsOpenLuaWarm) Join(LogLevel::Warn, "Lua_Warn==>: ", pieces);
}
void LuaError(Pieces pieces) {
    if (IsOpenLuaError) Join(LogLevel::Error, "Lua_Error==>: ", pieces);
}

} // namespace client::LoggerManager
