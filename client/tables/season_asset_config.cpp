#include "client/tables/season_asset_config.h"

#include <algorithm>

#include "client/framework/time_utils.h"
#include "client/tables/prize_config.h"
#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(SeasonAssetConfig)

namespace {

struct SeasonLevels {
    RowIndex<int32_t, SeasonAssetData> ByLevel;
    int32_t Max = 0;
    void Build(SeasonAssetConfig& table) {
        for (const SeasonAssetData& row : table.levelList) {
            ByLevel.Add(row.level, row, "SeasonAssetConfig.levelList.level");
            Max = std::max(Max, row.level);
        }
    }
};
const SeasonLevels& AllSeasonLevels() { return IndexOf<SeasonLevels, SeasonAssetConfig>(); }

void Sum(std::vector<SeasonBuyAssetData>& sums, int32_t after, int32_t until, int32_t SeasonAssetData::* prizeId) {
    sums.clear();
    for (const SeasonAssetData& row : SeasonAssetConfig::GetLevels()) {
        if (row.level <= after || row.level > until) continue;
        const PrizeData& prize = PrizeConfig::GetData(row.*prizeId);
        auto known = std::ranges::find(sums, prize.itemId, &SeasonBuyAssetData::itemId);
        if (known == sums.end())
            sums.push_back({prize.itemId, prize.num});
        else
            known->value += prize.num;
    }
}

} // namespace

int32_t SeasonAssetConfig::MaxLevel() { return AllSeasonLevels().Max; }
const SeasonAssetData& SeasonAssetConfig::GetLevelData(int32_t level) {
    return AllSeasonLevels().ByLevel.GetOrEmpty(level);
}
const SeasonAssetData& SeasonAssetConfig::GetNextStage(int32_t level) {
    for (const SeasonAssetData& row : GetLevels())
        if (row.isStage && row.level > level) return row;
    return EmptyRow<SeasonAssetData>();
}
wire::Season SeasonAssetConfig::Running() {
    const SeasonAssetConfig& first = Instance();
    return wire::Season{first.index, first.startTime, first.endTime}.At(TimeUtils::NowTimeStamp());
}
bool SeasonAssetConfig::InSeason() {
    const wire::Season season = Running();
    const int64_t now = TimeUtils::NowTimeStamp();
    return season.End == 0 || (season.Start < now && now < season.End);
}
int32_t SeasonAssetConfig::GetToLevelCost(int32_t currLevel, int32_t toLevel) {
    int32_t cost = 0;
    for (const SeasonAssetData& row : GetLevels())
        if (row.level > currLevel && row.level <= toLevel) cost += row.cost;
    return cost;
}
const std::vector<SeasonBuyAssetData>& SeasonAssetConfig::GetFreeBuyLevelList(int32_t currLevel, int32_t toLevel) {
    static std::vector<SeasonBuyAssetData> sums;
    Sum(sums, currLevel, toLevel, &SeasonAssetData::freePrizeId);
    return sums;
}
const std::vector<SeasonBuyAssetData>& SeasonAssetConfig::GetPaidBuyLevelList(int32_t currLevel, int32_t toLevel,
                                                                              bool isPaid) {
    static std::vector<SeasonBuyAssetData> sums;
    // A new pass includes the rewards of all earlier levels.
    Sum(sums, isPaid ? currLevel : INT32_MIN, toLevel, &SeasonAssetData::paidPrizeId);
    return sums;
}

} // namespace client
