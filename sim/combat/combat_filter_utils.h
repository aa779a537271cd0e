#pragma once
#include "sim/model/core.h"

// The one formula of all modifiers: max(0, corrected + (value + fixed) * (1000 + ratio) / 1000). Without any of them
// the value itself, whatever its sign.
namespace sim::CombatFilterUtils {

// isVague: ratio / 1000 first, which rounds elsewhere; the form of state-graph variables.
FixedNum GetValueByFormula(FixedNum value, FixedNum fixedValue, FixedNum ratio, FixedNum correctedValue,
                           bool isVague = false);
int32_t GetValueByFormula(int32_t value, FixedNum fixedValue, FixedNum ratio, FixedNum correctedValue,
                          bool isVague = false);

} // namespace sim::CombatFilterUtils
