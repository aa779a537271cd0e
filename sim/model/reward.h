#pragma once
#include "sim/model/record.h"

namespace sim {

// The bounty mode, on the poison-circle entity.
struct RewardInfo {
    int32_t FirstScore = 0;
    int32_t RewardIndex = 0; // next bounty level
    int32_t SecondScore = 0;
    int32_t TargetScore = 0; // wins the match
    Bool32 InEnd;            // the time is up: a tie goes on, else the match ends
    RECORD(RewardInfo, 1039, FirstScore, RewardIndex, SecondScore, TargetScore, InEnd)
};

} // namespace sim
