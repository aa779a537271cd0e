#pragma once
#include <map>

#include "client/tables/enums.h"
#include "client/tables/prize_config.h"
#include "client/tables/table.h"
#include "common/task.h"

namespace client {

struct MasteryData {
    int32_t id = 0; // mastery level
    int32_t score = 0;
    std::string prizeStr; // reward by hero id, as {"1001": 5}
    std::map<int32_t, int32_t> AvatarPrizeDict;
    RECORD(MasteryData, 0, id, score, prizeStr)
};
struct MilestonesData {
    std::string notes;
    int32_t id = 0;
    int32_t totalNum = 0; // required number of stars
    int32_t prizeId = 0;
    int32_t moduleId = 0; // lobby module that it unlocks
    RECORD(MilestonesData, 0, notes, id, totalNum, prizeId, moduleId)
    bool IsNull() const { return id == 0; }
    bool HasModule() const { return moduleId != 0; }
    bool HasPrize() const { return !HasModule() && prizeId != 0; }
};
struct ModuleData {
    std::string notes;
    int32_t id = 0;
    SpriteAsset sprite;
    ModuleType type{};
    std::string nameKey;
    RECORD(ModuleData, 0, notes, id, sprite, type, nameKey)
};
struct AchievementData {
    int32_t id = 0;
    int32_t type = 0; // group of achievements
    int32_t level = 0;
    int32_t total = 0;
    std::string descKey;
    int32_t point = 0;
    SpriteAsset baseSprite, sprite; // before and after it is achieved
    std::string typeDescKey;
    int32_t testVal = 0, testTime = 0;
    RECORD(AchievementData, 0, id, type, level, total, descKey, point, baseSprite, sprite, typeDescKey, testVal,
           testTime)
};
struct AchievementRateData {
    int32_t id = 0;
    int32_t total = 0;
    std::string titleKey, descKey;
    int32_t prizeId = 0;
    RECORD(AchievementRateData, 0, id, total, titleKey, descKey, prizeId)
    bool IsNull() const { return id == 0; }
};

// Progress of the player: mastery of heroes, milestones, achievements, daily sign-in.
class LobbyAssetConfig : public ClientTable<LobbyAssetConfig> {
  public:
    std::vector<MasteryData> masteryList;
    std::vector<MilestonesData> milestonesList, seasonMilestonesList;
    std::vector<ModuleData> moduleList;
    float seasonMCoinRatio = 1.1f;
    std::vector<AchievementData> achievementList;
    std::vector<AchievementRateData> achievementRateList;
    int32_t refreshRankHour = 0;                                 // hour in UTC
    std::vector<int32_t> sevenList;                              // rewards by day of the sign-in
    std::string evaluateUrl, evaluateIosUrl;                     // pages in the app stores
    int64_t evaluateStartTime = 0, evaluateEndTime = 1893427200; // Unix time in seconds
    int32_t evaluateGameCount = 5, evaluateRank = 3;
    int32_t evaluateShieldTime = 10800; // in seconds
    RECORD(LobbyAssetConfig, 0, masteryList, milestonesList, seasonMilestonesList, moduleList, seasonMCoinRatio,
           achievementList, achievementRateList, refreshRankHour, sevenList, evaluateUrl, evaluateIosUrl,
           evaluateStartTime, evaluateEndTime, evaluateGameCount, evaluateRank, evaluateShieldTime)
    static constexpr const char* Path = "Assets/Packages/Configs/LobbyAssetConfig.asset";

    // Mastery.
    static const MasteryData& GetMasteryData(int32_t id); // throws if the id is unknown
    static const PrizeData& GetMasteryPrizeData(int32_t id, int32_t avatarId);
    static const std::vector<MasteryData>& GetMasteryList();
    static int32_t TotalLevel();
    static int32_t GetLevel(int32_t score); // 0: no level yet
    static int32_t GetLevelScore(int32_t level);
    static std::vector<int32_t> GetMasteryGiftIds(int32_t score, int32_t avatarId);

    // Milestones of the career (isBase) or of the season, and the lobby modules that they unlock.
    static const std::vector<MilestonesData>& GetMilestonesList();
    static const MilestonesData& GetMilestonesData(int32_t id, bool isBase); // throws if the id is unknown
    static const std::vector<int32_t>& GetMilestonesIds(bool isBase);
    static int32_t GetLastMilestonesTotalNum(int32_t id, bool isBase);
    static int32_t GetNextMilestonesTotalNum(int32_t id, bool isBase);
    static std::vector<int32_t> GetStarList(int32_t starCount, bool isBase);
    static const ModuleData& GetModuleData(int32_t id); // throws if the id is unknown
    static int32_t MilestonesTotalNum();
    static int32_t GetMilestonesSeasonMCoin(int32_t val);
    static bool CheckModuleIsOpen(int32_t num, ModuleType type); // num: the player's stars
    static const MilestonesData& GetFirstModuleData(ModuleType type);

    // Achievements.
    static int32_t TotalAchievementCount();
    static std::map<int32_t, std::vector<AchievementData>> GetSameTypeAchievementDict();
    static const AchievementData& GetAchievementData(int32_t id);             // throws if the id is unknown
    static std::vector<AchievementData> GetSameAchievementList(int32_t type); // throws if the type is unknown
    static const std::vector<AchievementData>& AllAchievementList();
    static const AchievementRateData& GetAchievementRateData(int32_t id); // throws if the id is unknown
    // The first rate in the table with a total below the points.
    static const AchievementRateData& GetLastAchievementRateData(int32_t points);
    static const AchievementRateData& GetNextAchievementRateData(int32_t points);
    static const std::vector<AchievementRateData>& AllAchievementRates();
    static bool IsEndAchievementRateData(int32_t id);

    // Sign-in; days are counted from 1.
    static const std::vector<int32_t>& SevenList();
    static int32_t GetSevenPrizeId(int32_t id);
    static const std::string& EvaluateUrl();

    static const engine::Sprite* GetSprite(const SpriteAsset& sprite); // null: none
    static common::Task<engine::Object*> GetAssetRef(ModelAsset assetRef, engine::Object* modelContent);
};

} // namespace client
