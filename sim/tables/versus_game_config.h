#pragma once
#include "sim/tables/table.h"

// Settings of the versus mode. Loaded only in scenes of that mode.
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
    int32_t StartFrame = 0; // ticks from the start of the game
    int32_t EndFrame = 0;   // exclusive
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

    static inline PerScene<int32_t> RebirthInterval;
    static inline PerScene<int32_t> GameDuration;
    static inline PerScene<std::vector<VersusPhaseInternal>> VersusPhases;
    static inline PerScene<int32_t> FruitLimit;
    static inline PerScene<std::vector<int32_t>> FruitIDList;
    static inline PerScene<int32_t> TargetScore;

    static void InitConfig(FrameCore& f);
};

} // namespace sim
