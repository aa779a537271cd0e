#include "client/tables/lobby_asset_config.h"

#include <algorithm>
#include <cmath>

#include "client/tables/table_load.h"
#include "common/json_record.h"

namespace client {
CLIENT_TABLE(LobbyAssetConfig)

namespace {

struct Mastery {
    RowIndex<int32_t, MasteryData> ById;
    void Build(LobbyAssetConfig& table) {
        for (MasteryData& level : table.masteryList) {
            if (!level.prizeStr.empty())
                level.AvatarPrizeDict = common::FromJson<std::map<int32_t, int32_t>>(level.prizeStr);
            ById.Add(level.id, level, "LobbyAssetConfig.masteryList.id");
        }
    }
};
const Mastery& AllMastery() { return IndexOf<Mastery, LobbyAssetConfig>(); }

struct Stars {
    RowIndex<int32_t, MilestonesData> ById;
    std::vector<int32_t> Ids;
    void Fill(const std::vector<MilestonesData>& list, const char* field) {
        for (const MilestonesData& each : list) {
            ById.Add(each.id, each, field);
            Ids.push_back(each.id);
        }
    }
};
struct Milestones {
    Stars Career, Season;
    RowIndex<int32_t, ModuleData> Modules;
    void Build(LobbyAssetConfig& table) {
        Career.Fill(table.milestonesList, "LobbyAssetConfig.milestonesList.id");
        Season.Fill(table.seasonMilestonesList, "LobbyAssetConfig.seasonMilestonesList.id");
        Modules.Fill(table.moduleList, &ModuleData::id, "LobbyAssetConfig.moduleList.id");
    }
};
const Milestones& AllMilestones() { return IndexOf<Milestones, LobbyAssetConfig>(); }
const Stars& StarsOf(bool isBase) { return isBase ? AllMilestones().Career : AllMilestones().Season; }

struct Achievements {
    RowIndex<int32_t, AchievementData> ById;
    std::map<int32_t, std::vector<AchievementData>> Groups;
    void Build(LobbyAssetConfig& table) {
        for (const AchievementData& each : table.achievementList) {
            ById.Add(each.id, each, "LobbyAssetConfig.achievementList.id");
            Groups[each.type].push_back(each);
        }
    }
};
const Achievements& AllAchievements() { return IndexOf<Achievements, LobbyAssetConfig>(); }

struct Rates {
    RowIndex<int32_t, AchievementRateData> ById;
    void Build(LobbyAssetConfig& table) {
        ById.Fill(table.achievementRateList, &AchievementRateData::id, "LobbyAssetConfig.achievementRateList.id");
    }
};
const Rates& AllRates() { return IndexOf<Rates, LobbyAssetConfig>(); }

} // namespace

const MasteryData& LobbyAssetConfig::GetMasteryData(int32_t id) { return AllMastery().ById.Get(id); }
const PrizeData& LobbyAssetConfig::GetMasteryPrizeData(int32_t id, int32_t avatarId) {
    const auto& prizes = GetMasteryData(id).AvatarPrizeDict;
    auto prize = prizes.find(avatarId);
    return prize == prizes.end() ? EmptyRow<PrizeData>() : PrizeConfig::GetData(prize->second);
}
const std::vector<MasteryData>& LobbyAssetConfig::GetMasteryList() {
    AllMastery();
    return Instance().masteryList;
}
int32_t LobbyAssetConfig::TotalLevel() { return AllMastery().ById.Count(); }
int32_t LobbyAssetConfig::GetLevel(int32_t score) {
    const std::vector<MasteryData>& levels = GetMasteryList();
    for (size_t i = levels.size(); i > 0; --i)
        if (levels[i - 1].score <= score) return levels[i - 1].id;
    return 0;
}
int32_t LobbyAssetConfig::GetLevelScore(int32_t level) { return AllMastery().ById.GetOrEmpty(level).score; }
std::vector<int32_t> LobbyAssetConfig::GetMasteryGiftIds(int32_t score, int32_t avatarId) {
    std::vector<int32_t> gifts;
    for (const MasteryData& level : GetMasteryList())
        if (auto prize = level.AvatarPrizeDict.find(avatarId);
            level.score <= score && prize != level.AvatarPrizeDict.end())
            gifts.push_back(prize->second);
    return gifts;
}

const std::vector<MilestonesData>& LobbyAssetConfig::GetMilestonesList() { return Instance().milestonesList; }
const MilestonesData& LobbyAssetConfig::GetMilestonesData(int32_t id, bool isBase) {
    return StarsOf(isBase).ById.Get(id);
}
const std::vector<int32_t>& LobbyAssetConfig::GetMilestonesIds(bool isBase) { return StarsOf(isBase).Ids; }
int32_t LobbyAssetConfig::GetLastMilestonesTotalNum(int32_t id, bool isBase) {
    return StarsOf(isBase).ById.GetOrEmpty(id - 1).totalNum;
}
int32_t LobbyAssetConfig::GetNextMilestonesTotalNum(int32_t id, bool isBase) {
    return StarsOf(isBase).ById.GetOrEmpty(id + 1).totalNum;
}
std::vector<int32_t> LobbyAssetConfig::GetStarList(int32_t starCount, bool isBase) {
    std::vector<int32_t> reached;
    for (auto [id, milestone] : StarsOf(isBase).ById)
        if (milestone->totalNum <= starCount) reached.push_back(id);
    return reached;
}
const ModuleData& LobbyAssetConfig::GetModuleData(int32_t id) { return AllMilestones().Modules.Get(id); }
int32_t LobbyAssetConfig::MilestonesTotalNum() {
    AllMilestones();
    const auto& list = GetMilestonesList();
    return list.empty() ? 0 : list.back().totalNum;
}
int32_t LobbyAssetConfig::GetMilestonesSeasonMCoin(int32_t val) {
    return int32_t(std::nearbyint(Instance().seasonMCoinRatio * float(val))); // rounds halves to even
}
bool LobbyAssetConfig::CheckModuleIsOpen(int32_t num, ModuleType type) {
    bool isOpen = true;
    for (auto [id, milestone] : AllMilestones().Career.ById) {
        if (!milestone->HasModule() || GetModuleData(milestone->moduleId).type != type) continue;
        isOpen = num >= milestone->totalNum;
        if (isOpen) break;
    }
    return isOpen;
}
const MilestonesData& LobbyAssetConfig::GetFirstModuleData(ModuleType type) {
    for (auto [id, milestone] : AllMilestones().Career.ById)
        if (milestone->HasModule() && GetModuleData(milestone->moduleId).type == type) return *milestone;
    return EmptyRow<MilestonesData>();
}

int32_t LobbyAssetConfig::TotalAchievementCount() { return AllAchievements().ById.Count(); }
std::map<int32_t, std::vector<AchievementData>> LobbyAssetConfig::GetSameTypeAchievementDict() {
    auto groups = AllAchievements().Groups;
    for (auto& [type, group] : groups) std::ranges::stable_sort(group, {}, &AchievementData::id);
    return groups;
}
const AchievementData& LobbyAssetConfig::GetAchievementData(int32_t id) { return AllAchievements().ById.Get(id); }
std::vector<AchievementData> LobbyAssetConfig::GetSameAchievementList(int32_t type) {
    auto found = AllAchievements().Groups.find(type);
    if (found == AllAchievements().Groups.end()) throw common::KeyNotFoundError();
    return found->second;
}
const std::vector<AchievementData>& LobbyAssetConfig::AllAchievementList() {
    AllAchievements();
    return Instance().achievementList;
}
const AchievementRateData& LobbyAssetConfig::GetAchievementRateData(int32_t id) { return AllRates().ById.Get(id); }
const AchievementRateData& LobbyAssetConfig::GetLastAchievementRateData(int32_t points) {
    for (const AchievementRateData& rate : Instance().achievementRateList)
        if (rate.total < points) return rate;
    return EmptyRow<AchievementRateData>();
}
const AchievementRateData& LobbyAssetConfig::GetNextAchievementRateData(int32_t points) {
    const auto& rates = Instance().achievementRateList;
    if (rates.empty()) throw common::ArgumentOutOfRangeError("index");
    for (const AchievementRateData& rate : rates)
        if (rate.total > points) return rate;
    return rates.back();
}
const std::vector<AchievementRateData>& LobbyAssetConfig::AllAchievementRates() {
    AllRates();
    return Instance().achievementRateList;
}
bool LobbyAssetConfig::IsEndAchievementRateData(int32_t id) {
    const auto& rates = AllAchievementRates();
    return id == (rates.empty() ? 0 : rates.back().id);
}

const std::vector<int32_t>& LobbyAssetConfig::SevenList() { return Instance().sevenList; }
int32_t LobbyAssetConfig::GetSevenPrizeId(int32_t id) {
    return id >= 1 && size_t(id) <= SevenList().size() ? SevenList()[size_t(id - 1)] : 0;
}
const std::string& LobbyAssetConfig::EvaluateUrl() { return Instance().evaluateUrl; }

const engine::Sprite* LobbyAssetConfig::GetSprite(const SpriteAsset& sprite) { return LoadNamed(sprite); }
common::Task<engine::Object*> LobbyAssetConfig::GetAssetRef(ModelAsset assetRef, engine::Object* modelContent) {
    return InstantiateLater(std::move(assetRef), modelContent);
}

} // namespace client
