#pragma once
#include "sim/model/core.h"

// The formula of all modifiers (filters): max(0, corrected + (value + fixed) * (1000 + ratio) / 1000). If all three are
// 0, the value itself, even a negative one.
namespace sim::CombatFilterUtils {

// isVague: divides ratio by 1000 first, which rounds differently; used for state-graph variables.
FixedNum GetValueByFormula(FixedNum value, FixedNum fixedValue, FixedNum ratio, FixedNum correctedValue,
                           bool isVague = false);
int32_t GetValueByFormula(int32_t value, FixedNum fixedValue, FixedNum ratio, FixedNum correctedValue,
                          bool isVague = false);

} // namespace sim::CombatFilterUtils
