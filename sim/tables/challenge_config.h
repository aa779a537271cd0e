#pragma once
#include "sim/tables/table.h"

// Settings of the challenge mode. Loaded only in scenes of that mode.
namespace sim {

class ChallengeConfig : public SimAsset {
  public:
    int32_t levelId = 0;
    bool showKillNum = false;
    TABLE(ChallengeConfig, levelId, showKillNum)

    static inline PerScene<int32_t> LevelId;
    static inline PerScene<bool> ShowKillNum;

    static void InitConfig(FrameCore& f);
};

} // namespace sim
