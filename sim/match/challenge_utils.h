#pragma once
#include "sim/model/core.h"

// Scripted levels. Their graphs move the level from state to state and hear of each change. Nothing in other modes.
namespace sim::ChallengeUtils {

void Start(Frame& frame);
void ChangeState(Frame& frame, int32_t state);

} // namespace sim::ChallengeUtils
