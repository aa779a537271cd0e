#pragma once
#include "sim/graphs/sd_core.h"

// Profiler scopes of the event dispatch, named by the event's number of parameters.
namespace sim::sd {
std::string_view ExecuteEventScope(const SdNodeClass& event);
std::string_view ExecuteSdNodeScope(bool hasValue);
} // namespace sim::sd
