#include "sim/tables/versus_game_config.h"

#include "sim/tables/birth_config.h"
#include "sim/tables/table_load.h"

namespace sim {

TABLE_ASSET(VersusGameConfig)

void VersusGameConfig::InitConfig(FrameCore& f) {
    if (BirthConfig::GameModel1 != GameModel::Versus) return;
    auto table = FindSceneTable<VersusGameConfig>(f);
    RebirthInterval = table->rebirthIntervalConfig;
    GameDuration = table->gameDurationConfig;
    FruitLimit = table->fruitLimitConfig;
    FruitIDList = table->fruitIDConfig;
    TargetScore = table->targetScoreConfig;
    VersusPhases->clear();
    int32_t start = 0;
    for (const VersusPhase& phase : table->VersusPhasesConfig) {
        VersusPhases->push_back({phase.Duration, phase.Score, phase.BanFruitDuration, start, start + phase.Duration});
        start += phase.Duration;
    }
}

} // namespace sim
