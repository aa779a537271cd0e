#pragma once
#include "sim/model/record.h"

namespace sim {

// State of the reward mode; a component of the poison-circle entity.
struct RewardInfo {
    int32_t FirstScore = 0;
    int32_t RewardIndex = 0; // index of the next bounty level
    int32_t SecondScore = 0;
    int32_t TargetScore = 0; // score that wins the match
    Bool32 InEnd;            // the time is up: the match ends as soon as there is no tie
    RECORD(RewardInfo, 1039, FirstScore, RewardIndex, SecondScore, TargetScore, InEnd)
};

} // namespace sim
