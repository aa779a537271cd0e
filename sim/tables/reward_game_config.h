#pragma once
#include "sim/tables/table.h"

// Settings of the reward mode. Loaded only in scenes of that mode.
namespace sim {

struct RewardScore {
    int32_t DeltaScore = 0; // difference to the leading score
    int32_t Score = 0;      // score for a kill at that difference
    RECORD(RewardScore, 0, DeltaScore, Score)
};

class RewardGameConfig : public SimAsset {
  public:
    std::vector<RewardScore> rewardGameScoreData; // in ascending order of DeltaScore
    int32_t bountyScore = 0;
    int32_t targetScore = 0;
    std::vector<int32_t> bountyTargetScores;
    int32_t gameDuration = 0;
    TABLE(RewardGameConfig, rewardGameScoreData, bountyScore, targetScore, bountyTargetScores, gameDuration)

    static inline PerScene<std::vector<RewardScore>> RewardGameScore;
    static inline PerScene<int32_t> BountyScoreCfg;
    static inline PerScene<int32_t> GameDuration;
    static inline PerScene<int32_t> TargetScore;

    static void InitConfig(FrameCore& f);
    static int32_t GetBountyTargetScore(int32_t index); // 0 if index is out of range
};

} // namespace sim
