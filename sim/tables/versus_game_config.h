#pragma once
#include "sim/tables/table.h"

// Settings of the versus mode. They are loaded in scenes of that mode only, and stay through others.
namespace sim {

struct VersusPhase {
    int32_t Duration = 0;
    int32_t BanFruitDuration = 0;
    std::vector<int32_t> Score;
    RECORD(VersusPhase, 0, Duration, BanFruitDuration, Score)
};

struct VersusPhaseInternal {
    int32_t Duration = 0;
    std::vector<int32_t> Score;
    int32_t BanFruitDuration = 0;
    int32_t StartFrame = 0; // counted from the game's start
    int32_t EndFrame = 0;   // the first that is no longer in the phase
};

class VersusGameConfig : public SimAsset {
  public:
    int32_t rebirthIntervalConfig = 0;
    int32_t gameDurationConfig = 0;
    int32_t targetScoreConfig = 0;
    std::vector<VersusPhase> VersusPhasesConfig;
    int32_t fruitLimitConfig = 0;
    std::vector<int32_t> fruitIDConfig;
    TABLE(VersusGameConfig, rebirthIntervalConfig, gameDurationConfig, targetScoreConfig, VersusPhasesConfig,
          fruitLimitConfig, fruitIDConfig)

    static inline int32_t RebirthInterval = 0;
    static inline int32_t GameDuration = 0;
    static inline std::vector<VersusPhaseInternal> VersusPhases;
    static inline int32_t FruitLimit = 0;
    static inline std::vector<int32_t> FruitIDList;
    static inline int32_t TargetScore = 0;

    static void InitConfig(FrameCore& f);
};

} // namespace sim
