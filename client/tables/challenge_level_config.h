#pragma once
#include "client/tables/table.h"

namespace client {

struct ChallengeLevelData {
    int32_t heroID = 0;
    int32_t levelID = 0;
    std::string comment, name;
    std::vector<int32_t> reward;
    std::vector<int32_t> requiredLevel, requiredCultivate; // unused
    std::string winCondition, loseCondition, inGameDescription;
    SpriteAsset imageOutside, imageInside;
    int32_t modelID = 0;
    std::string map; // scene of the battle, without "Game"
    RECORD(ChallengeLevelData, 0, heroID, levelID, comment, name, reward, requiredLevel, requiredCultivate,
           winCondition, loseCondition, inGameDescription, imageOutside, imageInside, modelID, map)
};

// The challenges: those of all heroes (heroID 0) and those of single ones.
class ChallengeLevelConfig : public ClientTable<ChallengeLevelConfig> {
  public:
    std::vector<ChallengeLevelData> levels;
    RECORD(ChallengeLevelConfig, 0, levels)
    static constexpr const char* Path = "Assets/Packages/Configs/ChallengeLevelConfig.asset";

    // Texts are in the current language.
    std::vector<ChallengeLevelData> GetChallengeLevelData(int32_t heroId) const;
    ChallengeLevelData GetChallengeLevelByLevelID(int32_t id) const; // returns an empty record if not found
    ChallengeLevelData GetChallengeLevelByModelID(int32_t id) const; // returns an empty record if not found
};

} // namespace client
