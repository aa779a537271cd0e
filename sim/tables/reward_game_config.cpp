#include "sim/tables/reward_game_config.h"

#include "sim/tables/birth_config.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

PerScene<std::vector<int32_t>> s_bountyTargetScores;

} // namespace

TABLE_ASSET(RewardGameConfig)

void RewardGameConfig::InitConfig(FrameCore& f) {
    if (BirthConfig::GameModel1 != GameModel::Reward) return;
    auto table = FindSceneTable<RewardGameConfig>(f);
    RewardGameScore = table->rewardGameScoreData;
    BountyScoreCfg = table->bountyScore;
    GameDuration = table->gameDuration;
    TargetScore = table->targetScore;
    s_bountyTargetScores = table->bountyTargetScores;
}

int32_t RewardGameConfig::GetBountyTargetScore(int32_t index) {
    return index < 0 || index >= int32_t(s_bountyTargetScores->size()) ? 0 : (*s_bountyTargetScores)[size_t(index)];
}

} // namespace sim
