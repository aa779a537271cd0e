#pragma once
#include <exception>
#include <initializer_list>
#include <span>
#include <string_view>

#include "common/enum_names.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "common/record.h"

namespace engine {
class Object;
}
namespace client {

enum class LogLevel : int32_t { Debug, Info, Warn, Error };
ENUM_NAMES(LogLevel, Debug, Info, Warn, Error)

struct AssetLogData { // the levels of a log channel that are written
    bool info = false, warn = false, error = true;
    RECORD(AssetLogData, 0, info, warn, error)
};

} // namespace client
// Log channels, each with a prefix and with level switches in GameAssetConfig: the client's, the bots', the scripts'
// and others. New code logs with common::SimLog; the client's own channel is for lines that testers search by its
// prefix.
namespace client::LoggerManager {

using Pieces = std::span<const common::FormatArg>; // joined by "__" after the channel's prefix

void CommonLog(LogLevel level, std::string_view message); // without a prefix, whatever the switches

// Sends the whole program's log to the Console. Infos without a channel are written if the client channel's are.
void OpenConsole();
void CloseConsole();

// The framework's channel. Messages below this level, which the settings choose, are dropped.
inline LogLevel FrameworkLevel = LogLevel::Debug;
void Log(LogLevel level, const engine::Object* context, std::string_view message);

// The client's channel. The global switches and the test switch of the settings screen enable its levels, too.
void SetULogData(const AssetLogData& data);
inline auto& OpenTest = common::PerGame<bool>(); // the test switch of the settings screen
extern bool IsOpenUInfo, IsOpenUWarm, IsOpenUError;
bool IsLogOpen();
bool IsWarnOpen();
bool IsErrorOpen();
bool IsExnOpen();
void SetIsLogOpen(bool isOpen);
void SetIsWarnOpen(bool isOpen);
void SetIsErrorOpen(bool isOpen);
void SetIsExnOpen(bool isOpen);

void WriteInfo(Pieces pieces);
void WriteWarn(Pieces pieces);
void WriteError(Pieces pieces);
template <class... T>
void UInfo(const T&... pieces) {
    if (IsOpenUInfo || IsLogOpen()) WriteInfo(std::initializer_list<common::FormatArg>{common::FormatArg(pieces)...});
}
template <class... T>
void UWarn(const T&... pieces) {
    if (IsOpenUWarm || IsWarnOpen()) WriteWarn(std::initializer_list<common::FormatArg>{common::FormatArg(pieces)...});
}
template <class... T>
void UError(const T&... pieces) {
    if (IsOpenUError || IsErrorOpen())
        WriteError(std::initializer_list<common::FormatArg>{common::FormatArg(pieces)...});
}
void UExn(const std::exception& error); // always written

// The channels of the simulation and of the bots. Call these only while no simulation runs.
void SetQLogData(const AssetLogData& data, const AssetLogData& aiData);
void InitVorlanLog(); // connects their logs to the channels; disabled levels aren't even formatted

// The scripts' channel.
void SetLuaLogData(const AssetLogData& data);
extern bool IsOpenLuaInfo, IsOpenLuaWarm, IsOpenLuaError;
void LuaInfo(Pieces pieces);
void LuaWarn(Pieces pieces);
void LuaError(Pieces pieces);

} // namespace client::LoggerManager
