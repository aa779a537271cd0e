#pragma once
#include "sim/graphs/sd_core.h"

// The profiler's names for the ways an event takes, told by the number of values it brings.
namespace sim::sd {
std::string_view ExecuteEventScope(const SdNodeClass& event);
std::string_view ExecuteSdNodeScope(bool hasValue);
} // namespace sim::sd
