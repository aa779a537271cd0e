#include "tools/server/prizes.h"

#include <algorithm>

namespace tools {
namespace {

OwnedItem* Find(Profile& profile, int32_t itemId) {
    auto found = std::ranges::find(profile.Items, itemId, &OwnedItem::ItemId);
    return found == profile.Items.end() ? nullptr : &*found;
}
void GivePrize(const ServerTables& tables, Profile& profile, int32_t prizeId) {
    auto prize = std::ranges::find(tables.PrizeList, prizeId, &PrizeRow::Id);
    if (prize != tables.PrizeList.end()) Give(tables, profile, prize->ItemId, prize->Num);
}

} // namespace

void Give(const ServerTables& tables, Profile& profile, int32_t itemId, int32_t count) {
    const ItemRow* item = tables.ItemOf(itemId);
    if (!item || count <= 0) return;
    if (item->IsGold())
        profile.Gold += count;
    else if (item->IsChest())
        profile.Chests.insert(profile.Chests.end(), size_t(count), item->TId);
    else if (OwnedItem* owned = Find(profile, itemId))
        owned->Count += count;
    else
        profile.Items.push_back({itemId, count});
}
void GiveAll(const ServerTables& tables, Profile& profile, std::string_view items) {
    const std::vector<int32_t> pairs = ParseInts(items);
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) Give(tables, profile, pairs[i], pairs[i + 1]);
}
bool Owns(const ServerTables& tables, const Profile& profile, int32_t itemId) {
    const ItemRow* item = tables.ItemOf(itemId);
    return (item && item->IsEverybodys()) || std::ranges::count(profile.Items, itemId, &OwnedItem::ItemId) > 0;
}

void AddSeasonExp(const ServerTables& tables, Profile& profile, int32_t exp) {
    int32_t& level = profile.Result.SeasonLevel;
    auto rowOf = [&](int32_t wanted) { return std::ranges::find(tables.LevelList, wanted, &SeasonRow::Level); };
    profile.SeasonExp += exp;
    for (auto row = rowOf(level); row != tables.LevelList.end() && profile.SeasonExp >= row->TopExp;) {
        auto next = rowOf(level + 1);
        if (next == tables.LevelList.end()) {
            profile.SeasonExp = row->TopExp;
            return;
        }
        profile.SeasonExp -= row->TopExp;
        ++level;
        GivePrize(tables, profile, next->FreePrizeId);
        row = next;
    }
}

void AddMastery(const ServerTables& tables, Profile& profile, int32_t change) {
    BattleNumbers& numbers = profile.Result;
    numbers.MasteryScore = std::max(0, numbers.MasteryScore + change);
    for (const MasteryRow& row : tables.MasteryList) {
        if (row.Score <= numbers.MasteryScore) profile.MasteryLevel = row.Id;
        if (row.PrizeStr.empty() || row.Score <= numbers.MasteryMaxScore || row.Score > numbers.MasteryScore) continue;
        const auto prizes = common::FromJson<std::map<int32_t, int32_t>>(row.PrizeStr);
        if (auto prize = prizes.find(profile.AvatarId); prize != prizes.end())
            GivePrize(tables, profile, prize->second);
    }
    numbers.MasteryMaxScore = std::max(numbers.MasteryMaxScore, numbers.MasteryScore);
}

void AddStars(const ServerTables& tables, Profile& profile, int32_t stars) {
    const int32_t before = std::exchange(profile.TotalStars, profile.TotalStars + stars);
    for (const MilestoneRow& row : tables.MilestonesList)
        if (row.ModuleId == 0 && row.TotalNum > before && row.TotalNum <= profile.TotalStars)
            GivePrize(tables, profile, row.PrizeId);
}

void RefreshTasks(const Services& services, Account& account) {
    constexpr int64_t Hour = 3'600'000;
    const int64_t now = ServerClock::Unix() + services.Clock.Skipped;
    const int64_t day = (now - services.Tables.DailyRefreshHour * Hour) / (24 * Hour);
    if (std::exchange(account.TaskDay, day) == day) return;
    for (TaskProgress& task : account.Data.Result.TaskList) task.Progress = 0;
}

const char* RaiseLevel(const ServerTables& tables, Profile& profile) {
    const GrowthRow* next = tables.LevelOf(profile.AvatarId, profile.HeroLevel + 1);
    if (!next) return "There is no higher level.";
    OwnedItem* energy = tables.MoneyList.size() > 2 ? Find(profile, tables.MoneyList[2]) : nullptr;
    if (profile.Gold < next->Coin) return "You don't have enough coins.";
    if (next->Energy > (energy ? energy->Count : 0)) return "You don't have enough energy.";
    profile.Gold -= next->Coin;
    if (energy) energy->Count -= next->Energy;
    ++profile.HeroLevel;
    return nullptr;
}

std::string WeaponSkins(const ServerTables& tables, const Profile& profile) {
    std::string pairs;
    for (const WeaponRow& weapon : tables.Weapons)
        for (int32_t skin : ParseInts(weapon.SkinIds)) {
            auto isIt = [skin](const ItemRow& item) { return item.Type == "WEAPON_SKIN" && item.TId == skin; };
            auto item = std::ranges::find_if(tables.Items, isIt);
            if (item == tables.Items.end() || !Owns(tables, profile, item->Id)) continue;
            pairs += (pairs.empty() ? "" : ",") + std::to_string(weapon.Id) + "," + std::to_string(skin);
            break; // one for each
        }
    return pairs;
}

} // namespace tools
