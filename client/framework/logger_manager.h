#pragma once
#include <initializer_list>
#include <string>
#include <string_view>

#include "common/format.h"

// The client's own log lines. Their pieces are joined by "__" behind the channel's mark, and each level can be switched
// on by itself.
namespace client::LoggerManager {

extern bool IsOpenUInfo, IsOpenUWarm, IsOpenUError;

void WriteInfo(std::initializer_list<common::FormatArg> pieces);
void WriteWarn(std::initializer_list<common::FormatArg> pieces);
void WriteError(std::initializer_list<common::FormatArg> pieces);

template <class... T>
void UInfo(const T&... pieces) {
    if (IsOpenUInfo) WriteInfo({common::FormatArg(pieces)...});
}
template <class... T>
void UWarn(const T&... pieces) {
    if (IsOpenUWarm) WriteWarn({common::FormatArg(pieces)...});
}
template <class... T>
void UError(const T&... pieces) {
    if (IsOpenUError) WriteError({common::FormatArg(pieces)...});
}

} // namespace client::LoggerManager
