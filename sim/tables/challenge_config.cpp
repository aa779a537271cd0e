#include "sim/tables/challenge_config.h"

#include "sim/tables/birth_config.h"
#include "sim/tables/table_load.h"

namespace sim {

TABLE_ASSET(ChallengeConfig)

void ChallengeConfig::InitConfig(FrameCore& f) {
    if (BirthConfig::GameModel1 != GameModel::Challenge) return;
    auto table = FindRulesTable<ChallengeConfig>(f);
    LevelId = table->levelId;
    ShowKillNum = table->showKillNum;
}

} // namespace sim
