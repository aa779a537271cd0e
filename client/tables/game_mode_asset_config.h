#pragma once
#include <utility>

#include "client/tables/enums.h"
#include "client/tables/table.h"
#include "wire/battle_score.h"

namespace client {

struct GameModeData {
    std::string name;
    bool isLock = false; // not available in the lobby, but found by id
    int32_t id = 0;
    std::string nameKey;
    SpriteAsset titleSprite, sprite;
    std::string mapNameKey;
    SpriteAsset mapSprite;
    std::string detailTitleKey, detailDescKey;
    int32_t playerCount = 0; // players per battle
    int32_t teamSize = 0;
    int32_t roomSize = 0; // players per team room; from 2 on, the mode has team rooms
    std::string queueName;
    int32_t minRoomSize = 0; // unused
    std::string mapName;     // map of the battle
    int32_t ruleId = 0;
    std::vector<int32_t> masteryConfigs;
    std::string logKey;
    ModuleType moduleType{};
    int32_t victoryRank = 0;
    RECORD(GameModeData, 0, name, isLock, id, nameKey, titleSprite, sprite, mapNameKey, mapSprite, detailTitleKey,
           detailDescKey, playerCount, teamSize, roomSize, queueName, minRoomSize, mapName, ruleId, masteryConfigs,
           logKey, moduleType, victoryRank)
    bool IsNull() const { return id == 0; }
};
struct ModeRuleItemAssetData { // one page of the rules
    std::string key;
    SpriteAsset sprite;
    RECORD(ModeRuleItemAssetData, 0, key, sprite)
};
struct ModeRuleAssetData {
    std::string notes;
    int32_t id = 0;
    std::vector<ModeRuleItemAssetData> items;
    RECORD(ModeRuleAssetData, 0, notes, id, items)
    bool IsNull() const { return id == 0; }
};

// The game modes of the lobby, their rules, and the calculation of scores.
class GameModeAssetConfig : public ClientTable<GameModeAssetConfig> {
  public:
    std::vector<GameModeData> modes;
    std::vector<ModeRuleAssetData> rules;
    std::vector<wire::ModelBattleData> scoreList;
    RECORD(GameModeAssetConfig, 0, modes, rules, scoreList)
    static constexpr const char* Path = "Assets/Packages/Configs/GameModeAssetConfig.asset";

    // Return an empty record if not found.
    static const GameModeData& GetModeData(int32_t id);
    static const GameModeData& GetModeDataByQueueName(std::string_view queueName); // only available modes
    static const std::vector<GameModeData>& Models();                              // available modes
    static const std::vector<GameModeData>& RecruitModels();                       // available modes with team rooms
    static const ModeRuleAssetData& GetRuleData(int32_t id);
    // Returns the score and the change of mastery. time: in ticks; rank: 1 is the best.
    static std::pair<int32_t, int32_t> GetScore(int32_t id, int32_t mScore, int32_t kill, int32_t time, int32_t rank);
};

} // namespace client
