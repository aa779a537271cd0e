#pragma once
#include "sim/model/core.h"

// State of scripted levels. The graphs of a level change its state and are notified of each change. No effect in other
// modes.
namespace sim::ChallengeUtils {

void Start(Frame& frame);
void ChangeState(Frame& frame, int32_t state);

} // namespace sim::ChallengeUtils
