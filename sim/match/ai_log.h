#pragma once
#include <string_view>

#include "common/format.h"
#include "sim/model/log_utils.h"

namespace sim {

// Writes to the bots' log. Formats nothing while that channel is off.
template <class... Values>
void LogAI(bool isShowLog, std::string_view text, const Values&... values) {
    if (isShowLog && LogUtils::IsOn(LogUtils::Line::AIInfo)) LogUtils::AIInfo(common::Format(text, values...));
}

} // namespace sim
