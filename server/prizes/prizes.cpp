#include "server/prizes/prizes.h"

#include <algorithm>

#include "server/prizes/task_progress.h"

namespace server {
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

bool HasPass(const ServerTables& tables, const Profile& profile) {
    return std::ranges::any_of(profile.Items, [&](const OwnedItem& owned) {
        const ItemRow* item = tables.ItemOf(owned.ItemId);
        return item && item->IsPass() && owned.Count > 0;
    });
}
auto LevelOf(const ServerTables& tables, int32_t level) {
    return std::ranges::find(tables.LevelList, level, &SeasonRow::Level);
}
bool RiseInSeason(const ServerTables& tables, Profile& profile) { // false: already at the highest level
    int32_t& level = profile.Result.SeasonLevel;
    auto next = LevelOf(tables, level + 1);
    if (next == tables.LevelList.end()) return false;
    ++level;
    GivePrize(tables, profile, next->FreePrizeId, {"Season", level});
    if (HasPass(tables, profile)) GivePrize(tables, profile, next->PaidPrizeId, {"Pass", level});
    return true;
}

// The items that chests can bring: those that players can own only once, and don't own yet. No heroes, no skins of
// heroes that the player doesn't own, and nothing that has to be bought.
std::vector<int32_t> NewItems(const ServerTables& tables, const Profile& profile) {
    std::vector<int32_t> items;
    for (const ItemRow& item : tables.Items)
        if (item.IsUnique() && item.Source != "Pay" && item.Type != "HERO" &&
            (item.Type != "SKIN" || OwnsHero(tables, profile, item.TId / 100, 0)) && !Owns(tables, profile, item.Id))
            items.push_back(item.Id);
    return items;
}
constexpr int32_t GemsForNew = 10; // diamonds in place of a new item
void UpdateChestGems(const ServerTables& tables, Profile& profile) {
    profile.ChestGems = NewItems(tables, profile).empty() ? GemsForNew : 0;
}

} // namespace

void Give(const ServerTables& tables, Profile& profile, int32_t itemId, int32_t count, Reason reason) {
    const ItemRow* item = tables.ItemOf(itemId);
    if (!item || count <= 0) return;
    if (reason.Why) profile.Won.push_back({reason.Why, reason.Which, itemId, count});
    if (item->IsGold())
        profile.Gold += count;
    else if (item->IsChest())
        profile.Chests.insert(profile.Chests.end(), size_t(count), item->TId);
    else if (OwnedItem* owned = Find(profile, itemId))
        owned->Count += count;
    else
        profile.Items.push_back({itemId, count});
    if (item->IsUnique()) UpdateChestGems(tables, profile);
    if (!item->IsPass()) return;
    for (const SeasonRow& row : tables.LevelList) // prizes of the levels reached before
        if (row.Level <= profile.Result.SeasonLevel) GivePrize(tables, profile, row.PaidPrizeId);
}
void GiveAll(const ServerTables& tables, Profile& profile, const std::vector<int32_t>& pairs, Reason reason) {
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) Give(tables, profile, pairs[i], pairs[i + 1], reason);
}
void GivePrize(const ServerTables& tables, Profile& profile, int32_t prizeId, Reason reason) {
    auto prize = std::ranges::find(tables.PrizeList, prizeId, &PrizeRow::Id);
    if (prize != tables.PrizeList.end()) Give(tables, profile, prize->ItemId, prize->Num, reason);
}
bool Owns(const ServerTables& tables, const Profile& profile, int32_t itemId) {
    const ItemRow* item = tables.ItemOf(itemId);
    if (!item) return false;
    if (item->IsOwnedByAll() || std::ranges::count(profile.Items, itemId, &OwnedItem::ItemId) > 0) return true;
    auto isFree = [&](const OfferRow& row) { return row.ItemId == itemId && row.CostId == 0; };
    return std::ranges::any_of(tables.HeroTabList, isFree); // the free heroes
}
bool OwnsHero(const ServerTables& tables, const Profile& profile, int32_t hero, int32_t skin) {
    const ItemRow *heroItem = tables.ItemOf("HERO", hero),
                  *skinItem = tables.ItemOf("SKIN", skin); // null: free for all players
    return (!heroItem || Owns(tables, profile, heroItem->Id)) && (!skinItem || Owns(tables, profile, skinItem->Id));
}

bool AddSeasonExp(const ServerTables& tables, Profile& profile, int32_t exp) {
    if (LevelOf(tables, profile.Result.SeasonLevel + 1) == tables.LevelList.end()) return false;
    profile.SeasonExp += exp;
    for (;;) {
        auto row = LevelOf(tables, profile.Result.SeasonLevel);
        if (row == tables.LevelList.end() || profile.SeasonExp < row->TopExp) return true;
        if (!RiseInSeason(tables, profile)) {
            profile.SeasonExp = row->TopExp;
            return true;
        }
        profile.SeasonExp -= row->TopExp;
    }
}

bool BuySeasonLevels(const ServerTables& tables, Profile& profile, int32_t upTo) {
    const int32_t level = profile.Result.SeasonLevel;
    if (upTo <= level || LevelOf(tables, upTo) == tables.LevelList.end() || tables.MoneyList.size() < 2) return false;
    int32_t cost = 0;
    for (const SeasonRow& row : tables.LevelList)
        if (row.Level > level && row.Level <= upTo) cost += row.Cost;
    if (!Pay(tables, profile, tables.MoneyList[1], cost)) return false;
    while (profile.Result.SeasonLevel < upTo && RiseInSeason(tables, profile)) {
    }
    return true;
}

// Accounts from before seasons had an end have passed goals that were added since.
static void PayAddedGoals(const ServerTables& tables, Profile& profile) {
    constexpr int32_t LastStars = 60, LastMastery = 1800; // the last goals until then
    for (const MilestoneRow& row : tables.MilestonesList)
        if (row.ModuleId == 0 && row.TotalNum > LastStars && row.TotalNum <= profile.TotalStars)
            GivePrize(tables, profile, row.PrizeId, {"Stars", row.TotalNum});
    int32_t& paid = profile.Result.MasteryMaxScore;
    const int32_t previous = std::exchange(paid, std::min(paid, LastMastery));
    AddMastery(tables, profile, 0);
    paid = std::max(paid, previous);
}

void BeginSeason(const Services& services, Account& account) {
    const ServerTables& tables = services.Tables;
    const int64_t start = services.SeasonStart();
    Profile& profile = account.Data;
    int32_t& level = profile.Result.SeasonLevel;
    SeasonProgress& other = account.OtherSeason;
    std::vector<TaskProgress>& tasks = profile.Result.TaskList;
    const auto isPass = [&](const OwnedItem& owned) {
        const ItemRow* item = tables.ItemOf(owned.ItemId);
        return item && item->IsPass();
    };
    const auto isOfSeason = [&](const TaskProgress& task) { return tables.IsSeasonTask(task.Id); };
    if (profile.SeasonStart == 0) {
        profile.SeasonStart = start;
        PayAddedGoals(tables, profile);
    }
    if (other.Start == 0) { // new, or saved by an older server, whose passes have no end: they last a season longer
        std::ranges::copy_if(profile.Items, std::back_inserter(other.Passes), isPass);
        other.Start = other.Passes.empty() ? profile.SeasonStart : tables.SeasonAt(profile.SeasonStart).End;
    }
    if (start == profile.SeasonStart) return;
    if (start < std::min(profile.SeasonStart, other.Start)) return; // the clock is behind
    SeasonProgress last{profile.SeasonStart, level, profile.SeasonExp, profile.SeasonStars};
    std::ranges::copy_if(profile.Items, std::back_inserter(last.Passes), isPass);
    std::ranges::copy_if(tasks, std::back_inserter(last.Tasks), isOfSeason);
    const SeasonProgress next = start == other.Start ? other : SeasonProgress{start};
    other = last;
    profile.SeasonStart = start;
    level = next.Level;
    profile.SeasonExp = next.Exp;
    profile.SeasonStars = next.Stars;
    if (start > last.Start || !next.Passes.empty()) { // else it was bought while the clock was ahead
        std::erase_if(profile.Items, isPass);
        profile.Items.insert(profile.Items.end(), next.Passes.begin(), next.Passes.end());
    }
    if (next.Tasks.empty()) return RenewTasks(tables, profile, "Season");
    auto kept = next.Tasks.begin();
    for (TaskProgress& task : tasks)
        if (isOfSeason(task) && kept != next.Tasks.end()) task = *kept++;
}

void AddMastery(const ServerTables& tables, Profile& profile, int32_t change) {
    BattleNumbers& numbers = profile.Result;
    numbers.MasteryScore = std::max(0, numbers.MasteryScore + change);
    for (const MasteryRow& row : tables.MasteryList) {
        if (row.Score <= numbers.MasteryScore) profile.MasteryLevel = row.Id;
        if (row.PrizeStr.empty() || row.Score <= numbers.MasteryMaxScore || row.Score > numbers.MasteryScore) continue;
        const auto prizes = common::FromJson<std::map<int32_t, int32_t>>(row.PrizeStr);
        if (auto prize = prizes.find(profile.AvatarId); prize != prizes.end())
            GivePrize(tables, profile, prize->second, {"Mastery", row.Id});
    }
    numbers.MasteryMaxScore = std::max(numbers.MasteryMaxScore, numbers.MasteryScore);
}

void ChooseHero(const ServerTables& tables, Profile& profile, int32_t hero) {
    if (hero == profile.AvatarId) return;
    BattleNumbers& numbers = profile.Result;
    profile.Mastery.push_back({profile.AvatarId, numbers.MasteryScore, numbers.MasteryMaxScore});
    profile.AvatarId = hero;
    const auto known = std::ranges::find(profile.Mastery, hero, &HeroMastery::HeroId);
    const HeroMastery own = known == profile.Mastery.end() ? HeroMastery{} : *known;
    std::erase_if(profile.Mastery, [hero](const HeroMastery& each) { return each.HeroId == hero; });
    numbers.MasteryScore = own.Score;
    numbers.MasteryMaxScore = own.MaxScore;
    AddMastery(tables, profile, 0); // sets the level
}

void AddStars(const ServerTables& tables, Profile& profile, int32_t stars) {
    auto add = [&](int32_t& total, const std::vector<MilestoneRow>& milestones, const char* kind) {
        const int32_t before = std::exchange(total, total + stars);
        for (const MilestoneRow& row : milestones)
            if (row.ModuleId == 0 && row.TotalNum > before && row.TotalNum <= total)
                GivePrize(tables, profile, row.PrizeId, {kind, row.TotalNum});
    };
    add(profile.TotalStars, tables.MilestonesList, "Stars");
    add(profile.SeasonStars, tables.SeasonMilestonesList, "SeasonStars");
}

void BeginDay(const Services& services, Account& account) {
    account.Data.Result.Stamina = 1; // never used up: season experience has no limit
    const int64_t day = services.Today(), before = std::exchange(account.TaskDay, day);
    if (day < before) account.LaterDay = before;
    const bool isNew = day > before && day != account.LaterDay;
    // Not only on a new day, as the tables may have changed.
    AddMastery(services.Tables, account.Data, 0);
    UpdateChestGems(services.Tables, account.Data);
    RenewTasks(services.Tables, account.Data, isNew ? "Daily" : "");
    if (!isNew) return;
    const std::vector<int32_t>& gifts = services.Tables.SevenList;
    GivePrize(services.Tables, account.Data, std::exchange(account.Data.Gift, 0)); // not collected in time
    if (before != 0 && !gifts.empty()) account.Data.Gift = gifts[size_t(account.DaysBack++) % gifts.size()];
    account.Data.GiftDays = account.DaysBack;
    account.Data.Bought.clear();
    account.Scores.clear();
}

static int32_t DrawNewItem(Services& services, const Profile& profile) { // 0: there is none left
    const std::vector<int32_t> items = NewItems(services.Tables, profile);
    return items.empty() ? 0 : items[size_t(services.RandomInt(0, int32_t(items.size()) - 1))];
}

std::vector<OwnedItem> OpenChest(Services& services, Profile& profile, int32_t chestId) {
    const ServerTables& tables = services.Tables;
    auto found = std::ranges::find(tables.Chests, chestId, &ChestRow::Id);
    const ChestRow chest = found == tables.Chests.end() ? ChestRow{0, 0, "50-150", "", {"100%"}} : *found;
    auto between = [&](const std::string& range) {
        int32_t low = 0, high = 0;
        return sscanf(range.c_str(), "%d-%d", &low, &high) == 2 && low <= high ? services.RandomInt(low, high) : low;
    };
    std::vector<OwnedItem> items;
    for (size_t i = 0; i < chest.RateTexts.size(); ++i) {
        if (services.RandomInt(1, 100) > std::atoi(chest.RateTexts[i].c_str())) continue;
        const int32_t money[] = {0, 2, 1, 4}; // indexes in MoneyList of coins, energy, diamonds and cores
        const int32_t counts[] = {between(chest.CoinStr), between(chest.ExpStr), services.RandomInt(3, 8),
                                  services.RandomInt(1, 2)};
        const bool isMoney = i < std::size(money);
        if (isMoney && size_t(money[i]) >= tables.MoneyList.size()) continue;
        const int32_t item = isMoney ? tables.MoneyList[size_t(money[i])] : DrawNewItem(services, profile);
        if (item != 0)
            items.push_back({item, isMoney ? counts[i] : 1});
        else if (tables.MoneyList.size() > 1)
            items.push_back({tables.MoneyList[1], GemsForNew});
    }
    constexpr size_t Cards = 5;
    const bool isBest = found == tables.Chests.end() || found + 1 == tables.Chests.end();
    if (items.size() < Cards && !isBest && services.RandomInt(1, 8) == 1) items.push_back({found[1].ItemId, 1});
    for (const OwnedItem& item : items) Give(tables, profile, item.ItemId, item.Count);
    return items;
}

void WinChallenge(const ServerTables& tables, Profile& profile, int32_t level) {
    std::vector<int32_t>& done = profile.Challenges;
    if (std::ranges::count(done, level) > 0 || done.size() >= 100) return;
    done.push_back(level);
    auto row = std::ranges::find(tables.Challenges, level, &ChallengeRow::LevelID);
    if (row != tables.Challenges.end()) GiveAll(tables, profile, row->Reward);
}

const char* RaiseLevel(const ServerTables& tables, Profile& profile, int32_t to) {
    if (to <= profile.HeroLevel) return "You have this level already.";
    const GrowthRow* next = to == profile.HeroLevel + 1 ? tables.LevelOf(profile.AvatarId, to) : nullptr;
    if (!next) return "There is no higher level.";
    if (profile.Gold < next->Coin) return "You don't have enough coins.";
    if (next->Energy > 0 && (tables.MoneyList.size() < 3 || !Pay(tables, profile, tables.MoneyList[2], next->Energy)))
        return "You don't have enough energy.";
    profile.Gold -= next->Coin;
    ++profile.HeroLevel;
    return nullptr;
}

const char* CreateSquad(Services& services, Account& account, const std::string& name, int32_t icon) {
    const ServerTables& tables = services.Tables;
    auto currency = std::ranges::find(tables.CostAssetList, tables.CostType, &CurrencyRow::Type);
    if (!tables.OpenSquad || currency == tables.CostAssetList.end()) return "There are no squads.";
    Profile before = account.Data;
    if (!Pay(tables, account.Data, currency->Id, tables.CostValue)) return "You don't have enough coins.";
    if (services.Accounts.CreateSquad(account, name, icon)) return nullptr;
    account.Data = std::move(before);
    return "This name can't be taken.";
}

bool ImproveEquipment(const ServerTables& tables, Profile& profile, int32_t id) {
    auto row = std::ranges::find(tables.Equipments, id, &EquipmentRow::Id);
    if (row == tables.Equipments.end()) return false;
    const std::vector<int32_t>& prices = row->TopValue;
    auto worn = std::ranges::find(profile.Equipments, id, &Gear::Id);
    const size_t level = worn == profile.Equipments.end() ? 0 : size_t(worn->Level);
    if (level >= prices.size() || !Pay(tables, profile, row->CostItemId, prices[level])) return false;
    if (level == 0)
        profile.Equipments.push_back({id, 1});
    else
        ++worn->Level;
    return true;
}
std::string WornEquipment(const Profile& profile) {
    std::string pairs;
    for (const Gear& gear : profile.Equipments)
        pairs += (pairs.empty() ? "" : ",") + std::to_string(gear.Id) + "," + std::to_string(gear.Level);
    return pairs;
}

// Pays in one or two currencies; false: not enough of one, and nothing is paid.
static bool PayCost(const ServerTables& tables, Profile& profile, int32_t costId) {
    auto price = std::ranges::find(tables.CostList, costId, &PriceRow::Id);
    if (price == tables.CostList.end()) return false;
    Profile paid = profile;
    for (const auto& [type, value] : {std::pair(price->Type1, price->Value1), std::pair(price->Type2, price->Value2)}) {
        if (type == "None") continue;
        auto currency = std::ranges::find(tables.CostAssetList, type, &CurrencyRow::Type);
        if (currency == tables.CostAssetList.end() || !Pay(tables, paid, currency->Id, value)) return false;
    }
    profile = std::move(paid);
    return true;
}

bool Buy(const ServerTables& tables, Profile& profile, std::string_view kind, int32_t id) {
    const std::pair<std::string_view, const std::vector<OfferRow>&> shelves[] = {
        {"Hero", tables.HeroTabList},   {"HeroSkin", tables.HeroSkinTabList}, {"WeaponSkin", tables.WeaponSkinTabList},
        {"Chest", tables.ChestTabList}, {"Resource", tables.ResourceTabList}, {"Pack", tables.PackTabList}};
    auto shelf = std::ranges::find(shelves, kind, [](const auto& each) { return each.first; });
    if (shelf == std::end(shelves)) return false;
    auto good = std::ranges::find(shelf->second, id, &OfferRow::Id);
    if (good == shelf->second.end() || !good->IsShow) return false;
    const int64_t now = ServerClock::Unix() / 1000;
    if (now < good->StartTime || (good->EndTime != 0 && now >= good->EndTime)) return false;
    const ItemRow* item = tables.ItemOf(good->ItemId);
    if (item && item->Type == "SKIN" && !OwnsHero(tables, profile, item->TId / 100, 0)) return false;
    std::vector<int32_t> things; // item id, count, ...
    for (size_t i = 0; i + 1 < good->Attachments.size(); i += 3)
        things.insert(things.end(), {int32_t(good->Attachments[i]), int32_t(good->Attachments[i + 1])});
    if (things.empty()) things = {good->ItemId, good->Num + good->BonusNum};
    for (size_t i = 0; i < things.size(); i += 2) {
        item = tables.ItemOf(things[i]);
        if (!item || (item->IsUnique() && Owns(tables, profile, item->Id))) return false;
    }
    const std::string name = std::string(kind) + " " + std::to_string(id);
    if (good->TopNum > 0 && std::ranges::count(profile.Bought, name) >= good->TopNum) return false;
    if (good->CostId != 0 && !PayCost(tables, profile, good->CostId)) return false;
    if (good->TopNum > 0) profile.Bought.push_back(name);
    GiveAll(tables, profile, things);
    return true;
}

// null: a skin that all players own
static const ItemRow* ItemOfSkin(const ServerTables& tables, int32_t skin) {
    auto isMatch = [skin](const ItemRow& item) { return item.Type == "WEAPON_SKIN" && item.TId == skin; };
    auto item = std::ranges::find_if(tables.Items, isMatch);
    return item == tables.Items.end() ? nullptr : &*item;
}

bool ChooseWeaponSkin(const ServerTables& tables, Profile& profile, int32_t skin) {
    const ItemRow* item = ItemOfSkin(tables, skin);
    if (item && !Owns(tables, profile, item->Id)) return false;
    for (const WeaponRow& weapon : tables.Weapons) {
        const std::vector<int32_t>& skins = weapon.SkinIds;
        if (std::ranges::count(skins, skin) == 0) continue;
        std::erase_if(profile.WeaponSkins, [&](int32_t id) { return std::ranges::count(skins, id) > 0; });
        profile.WeaponSkins.push_back(skin);
        return true;
    }
    return false;
}

std::string WeaponSkins(const ServerTables& tables, const Profile& profile) {
    std::string pairs;
    for (const WeaponRow& weapon : tables.Weapons) {
        const ItemRow* worn = nullptr; // the chosen skin, else the last one owned
        for (int32_t skin : weapon.SkinIds) {
            const ItemRow* item = ItemOfSkin(tables, skin);
            const bool isChosen = std::ranges::count(profile.WeaponSkins, skin) > 0;
            if (isChosen || (item && Owns(tables, profile, item->Id))) worn = item;
            if (isChosen) break;
        }
        if (worn) pairs += (pairs.empty() ? "" : ",") + std::to_string(weapon.Id) + "," + std::to_string(worn->TId);
    }
    return pairs;
}

} // namespace server
