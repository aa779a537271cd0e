#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/json_record.h"

namespace server {

// Changes how something is answered, so that tests can see what the game makes of it.
struct FaultRule {
    std::string On;    // the beginning of a path; "match 1", "team 5": a packet's type; "match key", "team key", "echo"
    std::string Do;    // refuse, silence, delay, rubbish, empty, cut; packets also double
    int32_t User = 0;  // 0: everybody
    int32_t Skip = 0;  // so many are left alone first
    int32_t Times = 1; // 0: until cleared
    int32_t Code = 1;  // of a refusal
    std::string Text;
    int32_t Http = 200;
    int32_t Ms = 0; // of a delay
    RECORD(FaultRule, 0, On, Do, User, Skip, Times, Code, Text, Http, Ms)
};

struct Faults {
    std::vector<FaultRule> Rules;
    std::optional<FaultRule> Take(std::string_view what, int32_t user); // the rule that holds, which counts it
};

} // namespace server
