#pragma once
#include "sim/tables/table.h"

// Settings of the challenge mode. They are loaded in scenes of that mode only, and stay through others.
namespace sim {

class ChallengeConfig : public SimAsset {
  public:
    int32_t levelId = 0;
    bool showKillNum = false;
    TABLE(ChallengeConfig, levelId, showKillNum)

    static inline int32_t LevelId = 0;
    static inline bool ShowKillNum = false;

    static void InitConfig(FrameCore& f);
};

} // namespace sim
