#pragma once
#include <exception>
#include <initializer_list>
#include <span>
#include <string_view>

#include "common/enum_names.h"
#include "common/format.h"
#include "common/lasting.h"
#include "common/record.h"

namespace engine {
class Object;
}
namespace client {

enum class LogLevel : int32_t { Debug, Info, Warn, Error };
ENUM_NAMES(LogLevel, Debug, Info, Warn, Error)

struct AssetLogData { // which lines of a log channel are written
    bool info = false, warn = false, error = true;
    RECORD(AssetLogData, 0, info, warn, error)
};

} // namespace client
// Lines in channels, each with a mark and with switches in GameAssetConfig: the client's, the bots', the scripts' ....
// New code writes with common::SimLog; the client's own channel is for lines that testers look for by its mark.
namespace client::LoggerManager {

using Pieces = std::span<const common::FormatArg>; // joined by "__" behind the mark

void CommonLog(LogLevel level, std::string_view message); // as it stands, always

// Leads the program's whole log to the Console. Infos of who writes in no channel go with the client's own.
void OpenConsole();
void CloseConsole();

// The framework's: below the level that the settings name nothing is written.
inline LogLevel FrameworkLevel = LogLevel::Debug;
void Log(LogLevel level, const engine::Object* context, std::string_view message);

// The client's own. The global switches open them, too, and so does the test switch of the settings screen.
void SetULogData(const AssetLogData& data);
inline auto& OpenTest = common::PerGame<bool>(); // that switch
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
void UExn(const std::exception& error); // always

// The simulation's and the bots'. Only while no simulation runs.
void SetQLogData(const AssetLogData& data, const AssetLogData& aiData);
void InitVorlanLog(); // leads their logs here; a level that is off isn't even formatted

// The scripts'.
void SetLuaLogData(const AssetLogData& data);
extern bool IsOpenLuaInfo, IsOpenLuaWarm, IsOpenLuaError;
void LuaInfo(Pieces pieces);
void LuaWarn(Pieces pieces);
void LuaError(Pieces pieces);

} // namespace client::LoggerManager
