#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/json_record.h"

namespace server {

// Fault injection for tests: changes how the server answers matching requests.
struct FaultRule {
    std::string On;     // a path prefix, or a packet type ("match 1", "team 5"), or "match key", "team key", "echo"
    std::string Do;     // refuse, silence, delay, rubbish, empty, cut; for packets also double
    int32_t User = 0;   // 0: all users
    int32_t Skip = 0;   // matching requests to leave alone first
    int32_t Times = 1;  // requests that it applies to; 0: until cleared
    int32_t Code = 1;   // error code of "refuse"
    std::string Text;   // message of "refuse", or body of "rubbish"
    int32_t Http = 200; // HTTP status of "refuse"
    int32_t Ms = 0;     // duration of "delay"
    RECORD(FaultRule, 0, On, Do, User, Skip, Times, Code, Text, Http, Ms)
};

struct Faults {
    std::vector<FaultRule> Rules;
    // The first matching rule. Updates its counters.
    std::optional<FaultRule> Match(std::string_view what, int32_t user);
};

} // namespace server
