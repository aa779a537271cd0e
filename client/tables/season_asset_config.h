#pragma once
#include "client/tables/table.h"

namespace client {

struct SeasonAssetData {
    std::string remark;
    int32_t id = 0;
    int32_t level = 0; // the key
    int32_t freePrizeId = 0, paidPrizeId = 0;
    bool isStage = false;
    int32_t topExp = 0;
    int32_t cost = 0; // of buying the level
    RECORD(SeasonAssetData, 0, remark, id, level, freePrizeId, paidPrizeId, isStage, topExp, cost)
    bool IsNull() const { return id == 0; }
};
struct SeasonBuyAssetData {
    int32_t itemId = 0, value = 0;
    RECORD(SeasonBuyAssetData, 0, itemId, value)
};

// The season's pass.
class SeasonAssetConfig : public ClientTable<SeasonAssetConfig> {
  public:
    int32_t index = 1;
    int32_t startTime = 0, endTime = 0; // Unix seconds; 0: without end
    std::vector<SeasonAssetData> levelList;
    RECORD(SeasonAssetConfig, 0, index, startTime, endTime, levelList)
    static constexpr const char* Path = "Assets/Packages/Configs/SeasonAssetConfig.asset";

    static int32_t MaxLevel();
    static int32_t Index() { return Instance().index; }
    static const SeasonAssetData& GetLevelData(int32_t level); // the empty record on a miss
    static const SeasonAssetData& GetNextStage(int32_t level); // the same
    static const std::vector<SeasonAssetData>& GetLevels() { return Instance().levelList; }
    static bool InSeason();
    static int64_t EndTime() { return Instance().endTime; }
    static int32_t GetToLevelCost(int32_t currLevel, int32_t toLevel);
    // What the levels in between bring, summed by item. The next call fills the same list.
    static const std::vector<SeasonBuyAssetData>& GetFreeBuyLevelList(int32_t currLevel, int32_t toLevel);
    static const std::vector<SeasonBuyAssetData>& GetPaidBuyLevelList(int32_t currLevel, int32_t toLevel, bool isPaid);
};

} // namespace client
