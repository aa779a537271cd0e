#pragma once
#include <map>

#include "client/tables/enums.h"
#include "client/tables/prize_config.h"
#include "client/tables/table.h"
#include "common/task.h"

namespace client {

struct MasteryData {
    int32_t id = 0; // the level
    int32_t score = 0;
    std::string prizeStr; // {"1001": 5}: the prize for each hero
    std::map<int32_t, int32_t> AvatarPrizeDict;
    RECORD(MasteryData, 0, id, score, prizeStr)
};
struct MilestonesData {
    std::string notes;
    int32_t id = 0;
    int32_t totalNum = 0; // stars
    int32_t prizeId = 0;
    int32_t moduleId = 0; // of the lobby, that it opens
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
    int32_t type = 0; // its group
    int32_t level = 0;
    int32_t total = 0;
    std::string descKey;
    int32_t point = 0;
    SpriteAsset baseSprite, sprite; // before and after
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

// How the player gets on: mastery of heroes, milestones in stars, achievements, daily sign-ins.
class LobbyAssetConfig : public ClientTable<LobbyAssetConfig> {
  public:
    std::vector<MasteryData> masteryList;
    std::vector<MilestonesData> milestonesList, seasonMilestonesList;
    std::vector<ModuleData> moduleList;
    float seasonMCoinRatio = 1.1f;
    std::vector<AchievementData> achievementList;
    std::vector<AchievementRateData> achievementRateList;
    int32_t refreshRankHour = 0;             // UTC
    std::vector<int32_t> sevenList;          // prizes of the sign-in's days
    std::string evaluateUrl, evaluateIosUrl; // the store's page
    int64_t evaluateStartTime = 0, evaluateEndTime = 1893427200;
    int32_t evaluateGameCount = 5, evaluateRank = 3;
    int32_t evaluateShieldTime = 10800; // s
    RECORD(LobbyAssetConfig, 0, masteryList, milestonesList, seasonMilestonesList, moduleList, seasonMCoinRatio,
           achievementList, achievementRateList, refreshRankHour, sevenList, evaluateUrl, evaluateIosUrl,
           evaluateStartTime, evaluateEndTime, evaluateGameCount, evaluateRank, evaluateShieldTime)
    static constexpr const char* Path = "Assets/Packages/Configs/LobbyAssetConfig.asset";

    // Mastery
    static const MasteryData& GetMasteryData(int32_t id); // fails for an unknown one
    static const PrizeData& GetMasteryPrizeData(int32_t id, int32_t avatarId);
    static const std::vector<MasteryData>& GetMasteryList();
    static int32_t TotalLevel();
    static int32_t GetLevel(int32_t score); // 0: none yet
    static int32_t GetLevelScore(int32_t level);
    static std::vector<int32_t> GetMasteryGiftIds(int32_t score, int32_t avatarId);

    // Milestones of the career (isBase) or of the season, and the parts of the lobby that they open
    static const std::vector<MilestonesData>& GetMilestonesList();
    static const MilestonesData& GetMilestonesData(int32_t id, bool isBase); // fails for an unknown one
    static const std::vector<int32_t>& GetMilestonesIds(bool isBase);
    static int32_t GetLastMilestonesTotalNum(int32_t id, bool isBase);
    static int32_t GetNextMilestonesTotalNum(int32_t id, bool isBase);
    static std::vector<int32_t> GetStarList(int32_t starCount, bool isBase);
    static const ModuleData& GetModuleData(int32_t id); // fails for an unknown one
    static int32_t MilestonesTotalNum();
    static int32_t GetMilestonesSeasonMCoin(int32_t val);
    static bool CheckModuleIsOpen(int32_t num, ModuleType type); // with that many stars
    static const MilestonesData& GetFirstModuleData(ModuleType type);

    // Achievements
    static int32_t TotalAchievementCount();
    static std::map<int32_t, std::vector<AchievementData>> GetSameTypeAchievementDict();
    static const AchievementData& GetAchievementData(int32_t id);             // fails for an unknown one
    static std::vector<AchievementData> GetSameAchievementList(int32_t type); // the same
    static const std::vector<AchievementData>& AllAchievementList();
    static const AchievementRateData& GetAchievementRateData(int32_t id); // fails for an unknown one
    static const AchievementRateData& GetLastAchievementRateData(int32_t points);
    static const AchievementRateData& GetNextAchievementRateData(int32_t points);
    static const std::vector<AchievementRateData>& AllAchievementRates();
    static bool IsEndAchievementRateData(int32_t id);

    // Sign-in; the first day is 1
    static const std::vector<int32_t>& SevenList();
    static int32_t GetSevenPrizeId(int32_t id);
    static const std::string& EvaluateUrl();

    static const engine::Sprite* GetSprite(const SpriteAsset& sprite); // null: none
    static common::Task<engine::Object*> GetAssetRef(ModelAsset assetRef, engine::Object* modelContent);
};

} // namespace client
