#include "tools/server/prizes.h"

#include <algorithm>
#include <sstream>

namespace tools {
namespace {

OwnedItem* Find(Profile& profile, int32_t itemId) {
    auto found = std::ranges::find(profile.Items, itemId, &OwnedItem::ItemId);
    return found == profile.Items.end() ? nullptr : &*found;
}
bool Pay(const ServerTables& tables, Profile& profile, int32_t itemId, int32_t price) {
    const ItemRow* item = tables.ItemOf(itemId);
    OwnedItem* owned = Find(profile, itemId);
    int32_t none = 0;
    int32_t& balance = item && item->IsGold() ? profile.Gold : owned ? owned->Count : none;
    if (balance < price) return false;
    balance -= price;
    return true;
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
void GivePrize(const ServerTables& tables, Profile& profile, int32_t prizeId) {
    auto prize = std::ranges::find(tables.PrizeList, prizeId, &PrizeRow::Id);
    if (prize != tables.PrizeList.end()) Give(tables, profile, prize->ItemId, prize->Num);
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

void BeginDay(const Services& services, Account& account) {
    constexpr int64_t Hour = 3'600'000;
    const int64_t now = ServerClock::Unix() + services.Clock.Skipped;
    const int64_t day = (now - services.Tables.DailyRefreshHour * Hour) / (24 * Hour);
    const int64_t before = std::exchange(account.TaskDay, day);
    if (before == day) return;
    const std::vector<int32_t>& gifts = services.Tables.SevenList;
    if (before != 0 && !gifts.empty()) account.Data.Gift = gifts[size_t(account.DaysBack++) % gifts.size()];
    for (TaskProgress& task : account.Data.Result.TaskList) task.Progress = 0;
    account.Data.Bought.clear();
}

std::vector<OwnedItem> OpenChest(Services& services, Profile& profile) {
    std::vector<OwnedItem> items;
    std::vector<ItemRow> others, chests;
    for (const ItemRow& item : services.Tables.Items) {
        if (item.IsGold()) {
            if (items.empty()) items.push_back({item.Id, services.Draw(50, 150)});
        } else if (item.IsChest()) {
            chests.push_back(item);
        } else if (item.IsOneOfAKind() ? !Owns(services.Tables, profile, item.Id) : item.IsEnergy()) {
            others.push_back(item);
        }
    }
    std::ranges::shuffle(others, services.Random);
    others.resize(std::min(others.size(), size_t(services.Draw(2, 4))));
    for (const ItemRow& item : others) items.push_back({item.Id, item.IsEnergy() ? services.Draw(5, 15) : 1});
    if (!chests.empty() && profile.Chests.size() < Profile::MaxChests && services.Draw(1, 8) == 1)
        items.push_back({chests[size_t(services.Draw(0, int32_t(chests.size()) - 1))].Id, 1});
    for (const OwnedItem& item : items) Give(services.Tables, profile, item.ItemId, item.Count);
    return items;
}

const char* RaiseLevel(const ServerTables& tables, Profile& profile) {
    const GrowthRow* next = tables.LevelOf(profile.AvatarId, profile.HeroLevel + 1);
    if (!next) return "There is no higher level.";
    if (profile.Gold < next->Coin) return "You don't have enough coins.";
    if (next->Energy > 0 && (tables.MoneyList.size() < 3 || !Pay(tables, profile, tables.MoneyList[2], next->Energy)))
        return "You don't have enough energy.";
    profile.Gold -= next->Coin;
    ++profile.HeroLevel;
    return nullptr;
}

bool Buy(const ServerTables& tables, Profile& profile, std::string_view kind, int32_t id) {
    const std::pair<std::string_view, const std::vector<GoodRow>&> shelves[] = {
        {"WeaponSkin", tables.WeaponSkinTabList},
        {"Chest", tables.ChestTabList},
        {"Resource", tables.ResourceTabList},
        {"Pack", tables.PackTabList}};
    auto shelf = std::ranges::find(shelves, kind, [](const auto& each) { return each.first; });
    if (shelf == std::end(shelves)) return false;
    auto good = std::ranges::find(shelf->second, id, &GoodRow::Id);
    if (good == shelf->second.end() || !good->IsShow) return false;
    const int64_t now = ServerClock::Unix() / 1000;
    if (now < good->StartTime || (good->EndTime != 0 && now >= good->EndTime)) return false;
    const ItemRow* item = tables.ItemOf(good->ItemId);
    if (good->Attachments.empty() && (!item || (item->IsOneOfAKind() && Owns(tables, profile, item->Id)))) return false;
    const std::string name = std::string(kind) + " " + std::to_string(id);
    if (good->TopNum > 0 && std::ranges::count(profile.Bought, name) >= good->TopNum) return false;
    if (good->CostId != 0) {
        auto price = std::ranges::find(tables.CostList, good->CostId, &PriceRow::Id);
        if (price == tables.CostList.end()) return false;
        auto currency = std::ranges::find(tables.CostAssetList, price->Type1, &CurrencyRow::Type);
        if (currency == tables.CostAssetList.end() || !Pay(tables, profile, currency->Id, price->Value1)) return false;
    }
    if (good->TopNum > 0) profile.Bought.push_back(name);
    if (good->Attachments.empty()) Give(tables, profile, good->ItemId, good->Num + good->BonusNum);
    std::istringstream pack(good->Attachments);
    char comma;
    float size;
    for (int32_t itemId, count; pack >> itemId >> comma >> count >> comma >> size; pack >> comma)
        Give(tables, profile, itemId, count);
    return true;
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
