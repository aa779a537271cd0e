#include "client/framework/logger_manager.h"

#include "common/log.h"

namespace client::LoggerManager {

bool IsOpenUInfo = false, IsOpenUWarm = false, IsOpenUError = false;

static std::string Join(std::string_view mark, std::initializer_list<common::FormatArg> pieces) {
    std::string line(mark);
    for (const common::FormatArg& piece : pieces) {
        line += "__";
        piece.AppendTo(line, {});
    }
    return line;
}

void WriteInfo(std::initializer_list<common::FormatArg> pieces) {
    common::SimLog::Write(common::SimLog::Level::Info, Join("Vesko_Info==>: ", pieces));
}
void WriteWarn(std::initializer_list<common::FormatArg> pieces) {
    common::SimLog::Write(common::SimLog::Level::Warn, Join("Vesko_Warn==>: ", pieces));
}
void WriteError(std::initializer_list<common::FormatArg> pieces) {
    common::SimLog::Write(common::SimLog::Level::Error, Join("Vesko_Error==>: ", pieces));
}

} // namespace client::LoggerManager
