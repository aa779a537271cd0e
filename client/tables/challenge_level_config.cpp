#include "client/tables/challenge_level_config.h"

#include "client/tables/multilingual_asset_config.h"
#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(ChallengeLevelConfig)

static ChallengeLevelData Translated(ChallengeLevelData level) {
    for (auto text : {&ChallengeLevelData::name, &ChallengeLevelData::winCondition, &ChallengeLevelData::loseCondition,
                      &ChallengeLevelData::inGameDescription})
        level.*text = MultilingualAssetConfig::GetContentByKey(level.*text);
    return level;
}

std::vector<ChallengeLevelData> ChallengeLevelConfig::GetChallengeLevelData(int32_t heroId) const {
    std::vector<ChallengeLevelData> found;
    for (const ChallengeLevelData& level : levels)
        if (level.heroID == heroId) found.push_back(Translated(level));
    return found;
}
ChallengeLevelData ChallengeLevelConfig::GetChallengeLevelByLevelID(int32_t id) const {
    return Translated(FirstOrEmpty(levels, id, &ChallengeLevelData::levelID));
}
ChallengeLevelData ChallengeLevelConfig::GetChallengeLevelByModelID(int32_t id) const {
    return Translated(FirstOrEmpty(levels, id, &ChallengeLevelData::modelID));
}

} // namespace client
