#pragma once
#include "client/tables/table.h"
#include "wire/season.h"

namespace client {

struct SeasonAssetData {
    std::string remark;
    int32_t id = 0;
    int32_t level = 0; // key
    int32_t freePrizeId = 0, paidPrizeId = 0;
    bool isStage = false;
    int32_t topExp = 0;
    int32_t cost = 0; // price of the level
    RECORD(SeasonAssetData, 0, remark, id, level, freePrizeId, paidPrizeId, isStage, topExp, cost)
    bool IsNull() const { return id == 0; }
};
struct SeasonBuyAssetData {
    int32_t itemId = 0, value = 0;
    RECORD(SeasonBuyAssetData, 0, itemId, value)
};

// The season pass. startTime and endTime are those of season `index`, see wire::Season for the next ones.
class SeasonAssetConfig : public ClientTable<SeasonAssetConfig> {
  public:
    int32_t index = 1;
    int32_t startTime = 0, endTime = 0; // Unix time in seconds; 0: no end
    std::vector<SeasonAssetData> levelList;
    RECORD(SeasonAssetConfig, 0, index, startTime, endTime, levelList)
    static constexpr const char* Path = "Assets/Packages/Configs/SeasonAssetConfig.asset";

    static int32_t MaxLevel();
    static wire::Season Running();
    static int32_t Index() { return Running().Index; }
    static const SeasonAssetData& GetLevelData(int32_t level); // returns an empty record if not found
    static const SeasonAssetData& GetNextStage(int32_t level); // returns an empty record if not found
    static const std::vector<SeasonAssetData>& GetLevels() { return Instance().levelList; }
    static bool InSeason();
    static int64_t EndTime() { return Running().End; }
    static int32_t GetToLevelCost(int32_t currLevel, int32_t toLevel);
    // Rewards of the levels in between, summed by item. The result is valid until the next call.
    static const std::vector<SeasonBuyAssetData>& GetFreeBuyLevelList(int32_t currLevel, int32_t toLevel);
    static const std::vector<SeasonBuyAssetData>& GetPaidBuyLevelList(int32_t currLevel, int32_t toLevel, bool isPaid);
};

} // namespace client
