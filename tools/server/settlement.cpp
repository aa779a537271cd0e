#include "tools/server/settlement.h"

#include <algorithm>

#include "tools/server/deeds.h"
#include "tools/server/prizes.h"

namespace tools {

using client::BattlePlayerResult;

static constexpr int32_t MostKills = 1000, LongestLife = 30 * 3600; // ticks; nobody gets paid for more

// What a place is worth: dying at once, again and again, brings next to nothing, nor does it help to win very quickly,
// as nobody does so among strangers.
static int32_t WorthOf(int32_t place, int32_t ticks) {
    constexpr int32_t Minute = 60 * 30, ForAPoint = 25;
    return std::min(place * std::min(ticks, Minute) / Minute, ticks / ForAPoint);
}
// An evening of battles pays the next hero.
static int32_t CoinsOf(int32_t score, int32_t stars, int32_t ticks) {
    constexpr int32_t Star = 20, MostForTime = 40;
    return WorthOf(score + Star * stars, ticks) + std::min(ticks / 60, MostForTime); // a coin for two seconds
}

static int32_t StarsOf(const GameMode& mode, int32_t rank, int32_t teams) {
    if (mode.HasSides()) return rank == 1 ? 3 : rank == 2 ? 1 : 0; // won, drawn, lost
    return rank == 1 ? 3 : rank * 4 <= teams ? 2 : rank * 2 <= teams ? 1 : 0;
}

// A full one is the player's, unless he has no room for it: then it waits.
static void FillChest(const ServerTables& tables, Profile& profile, int32_t stars) {
    BattleNumbers& numbers = profile.Result;
    numbers.ChestExp += stars;
    if (numbers.ChestExp < numbers.ChestTopExp) return;
    numbers.ChestIsFull = profile.Chests.size() >= Profile::MaxChests;
    numbers.ChestExp = numbers.ChestIsFull ? numbers.ChestTopExp : numbers.ChestExp - numbers.ChestTopExp;
    if (numbers.ChestIsFull) return;
    profile.Chests.push_back(tables.BattleChestId);
    profile.Won.push_back({"Chest", 0, tables.BattleChestId, 1});
}

// The lists of the day's best follow his scores.
static void Rank(Services& services, const Account& account, const std::map<std::string, int32_t>& before) {
    for (const auto& [list, score] : account.Scores) {
        auto old = before.find(list);
        if (old == before.end() || old->second != score)
            services.Rankings.Change(account, list, old == before.end() ? 0 : old->second);
    }
}

static client::SettlePlayerPacket Bring(const Services& services, const GameMode& mode, Account& account,
                                        const Results& results) {
    Profile& profile = account.Data;
    profile.Won.clear();
    client::SettlePlayerPacket packet;
    packet.UserId = profile.UserId;
    auto found = results.find(profile.UserId);
    if (found == results.end()) return packet;
    BattlePlayerResult own = found->second;
    own.KillNum = std::min(own.KillNum, MostKills);
    constexpr int32_t FirstBattles = 10, ByExp = 200; // of who has fought since before they were counted
    if (account.Battles == 0 && account.PassExp >= ByExp) account.Battles = FirstBattles;
    const bool isBeginner = account.Battles++ < FirstBattles;
    const bool hasTakenPart = HasTakenPart(own);
    own.SurviveTime = std::min({own.SurviveTime, LongestLife, BusyTicks(own)});
    // Nobody is paid for standing by, and is told so. In his first battles everybody gets something, as he may have
    // tried, but no victory of his own.
    const int32_t last = std::max(3, int32_t(results.size()));
    const int32_t rank = !hasTakenPart && mode.TeamSize <= 1 ? last
                         : own.TeamRank != 0                 ? own.TeamRank
                                                             : std::max(1, own.SelfRank);
    const bool isPaid = hasTakenPart || isBeginner;
    if (isPaid) packet.Stars = StarsOf(mode, rank, TeamsIn(results));
    BattleNumbers& numbers = profile.Result;
    auto [score, mastery] = services.Tables.Score(mode.Id, numbers.MasteryScore, own.KillNum, own.SurviveTime, rank);
    packet.Score = score;
    const int32_t points = WorthOf(score, own.SurviveTime);
    auto queue = std::ranges::find(services.Tables.MatchQueues, mode.QueueName, &QueueRow::QueueName);
    if (isPaid && queue != services.Tables.MatchQueues.end()) account.Scores[queue->RankKey] += points;
    if (isPaid) packet.Gold = CoinsOf(score, packet.Stars, own.SurviveTime);
    if ((packet.Gold > 0 || !isPaid) && !services.Tables.MoneyList.empty())
        profile.Won.push_back({isPaid ? "Battle" : "Idle", mode.Id, services.Tables.MoneyList[0], packet.Gold});
    const size_t chests = profile.Chests.size();
    // For the time that he has fought, and so much in a minute at most: whoever finds a way out of battles as soon as
    // they have begun climbs no faster.
    const int64_t fought = std::min(account.PaidAfter, int64_t(own.SurviveTime) * 1000 / 30);
    const int32_t experience = int32_t(std::clamp<int64_t>(fought / 3000, 0, 20)) + points / 5;
    // His stars tell how well he fights. Towards chests and prizes count only those for which he has fought long
    // enough.
    constexpr int32_t ForAStar = 40 * 30; // ticks
    packet.CrateExp = std::min(packet.Stars, own.SurviveTime / ForAStar);

    FillChest(services.Tables, profile, packet.CrateExp);
    Deeds deeds;
    if (isPaid) {
        deeds = DeedsOf(mode, own, rank);
        std::ranges::copy(FirstBattleOf(profile, own.AvatarId), std::back_inserter(deeds));
    }
    packet.MissionChangeData = Count(services.Tables, profile, deeds);
    profile.Gold += packet.Gold;
    if (isPaid) AddMastery(services.Tables, profile, mastery);
    AddStars(services.Tables, profile, packet.CrateExp);
    if (isPaid && AddSeasonExp(services.Tables, profile, experience)) packet.PassExp = experience;
    if (isPaid) account.PassExp += experience;
    packet.GainedCrateIds.assign(profile.Chests.begin() + int64_t(chests), profile.Chests.end());
    return packet;
}

// What a chest is worth in stars: a dear one as many as bring as many coins.
static int32_t StarsFor(const ServerTables& tables, const Profile& profile, int32_t chestId) {
    auto coins = [&](int32_t id) {
        auto chest = std::ranges::find(tables.Chests, id, &ChestRow::Id);
        return chest == tables.Chests.end() ? 1 : std::max(1, std::atoi(chest->CoinStr.c_str()));
    };
    return profile.Result.ChestTopExp * std::max(1, coins(chestId) / coins(tables.BattleChestId));
}

// Whoever owes stars, as he has opened a chest that wasn't his, gives the next one for them; but no dear one for a few.
static bool RepayStars(const ServerTables& tables, Profile& profile) { // false: he has given none
    const size_t chests = profile.Chests.size();
    auto stars = [&](int32_t chest) { return StarsFor(tables, profile, chest); };
    while (profile.Result.ChestExp < 0 && !profile.Chests.empty()) {
        auto cheapest = std::ranges::min_element(profile.Chests, {}, stars);
        if (stars(*cheapest) > std::max(-profile.Result.ChestExp, profile.Result.ChestTopExp)) break;
        profile.Result.ChestExp += stars(*cheapest);
        profile.Chests.erase(cheapest);
    }
    return profile.Chests.size() < chests;
}

client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account, const Results& results,
                                  Account* before) {
    BeginDay(services, account);
    const int64_t now = services.Clock.Now();
    account.PaidAfter = now - account.PaidAt;
    if (before) *before = account;
    account.PaidAt = now;
    services.Accounts.Touch(account.Data.UserId);
    const std::map<std::string, int32_t> scores = account.Scores;
    client::SettlePlayerPacket packet = Bring(services, mode, account, results);
    Rank(services, account, scores);
    if (RepayStars(services.Tables, account.Data)) packet.GainedCrateIds.clear();
    return packet;
}

namespace {

int32_t CountOf(const std::vector<OwnedItem>& items, int32_t id) {
    auto found = std::ranges::find(items, id, &OwnedItem::ItemId);
    return found == items.end() ? 0 : found->Count;
}
TaskProgress ProgressOf(const std::vector<TaskProgress>& tasks, int32_t id) {
    auto found = std::ranges::find(tasks, id, &TaskProgress::Id);
    return found == tasks.end() ? TaskProgress{id} : *found;
}
int32_t DoneOf(const std::vector<TaskProgress>& tasks, int32_t id) {
    const TaskProgress task = ProgressOf(tasks, id);
    return task.Progress + task.Beyond;
}
void Undo(std::vector<TaskProgress>& tasks, const std::vector<TaskProgress>& before,
          const std::vector<TaskProgress>& after) {
    for (TaskProgress& task : tasks) task.Progress += DoneOf(before, task.Id) - DoneOf(after, task.Id);
}

int32_t SeasonExpOf(const ServerTables& tables, const Profile& profile) { // with that of the levels below
    int32_t exp = profile.SeasonExp;
    for (const SeasonRow& row : tables.LevelList)
        if (row.Level < profile.Result.SeasonLevel) exp += row.TopExp;
    return exp;
}
void SetSeasonExp(const ServerTables& tables, Profile& profile, int32_t exp) {
    profile.Result.SeasonLevel = 1;
    for (const SeasonRow& row : tables.LevelList) {
        if (exp < row.TopExp || &row == &tables.LevelList.back()) break;
        exp -= row.TopExp;
        ++profile.Result.SeasonLevel;
    }
    profile.SeasonExp = exp;
}

// What counts towards prizes, as if he hadn't had the battle that has made the one before into the one after it.
void UndoCounts(const ServerTables& tables, Profile& profile, const Profile& before, const Profile& after) {
    profile.TotalStars += before.TotalStars - after.TotalStars;
    profile.SeasonStars += before.SeasonStars - after.SeasonStars;
    SetSeasonExp(tables, profile,
                 SeasonExpOf(tables, profile) + SeasonExpOf(tables, before) - SeasonExpOf(tables, after));
    Undo(profile.Achievements, before.Achievements, after.Achievements);
    Undo(profile.Result.TaskList, before.Result.TaskList, after.Result.TaskList);
    for (TaskProgress& task : profile.Result.TaskList) {
        const auto row = std::ranges::find(tables.Tasks, task.Id, &TaskRow::Id);
        if (row == tables.Tasks.end()) continue;
        const int32_t done = task.Progress + task.Beyond;
        task.Progress = std::min(done, row->TotalValue);
        task.Beyond = done - task.Progress;
    }
    std::erase_if(profile.Heroes, [&](int32_t hero) {
        return std::ranges::count(after.Heroes, hero) > std::ranges::count(before.Heroes, hero);
    });
    BattleNumbers& numbers = profile.Result;
    numbers.MasteryScore += before.Result.MasteryScore - after.Result.MasteryScore;
    numbers.MasteryMaxScore =
        std::min(numbers.MasteryMaxScore, std::max(before.Result.MasteryMaxScore, numbers.MasteryScore));
}

void TakeBack(const ServerTables& tables, Profile& profile, const OwnedItem& item, const Profile& before) {
    auto owned = std::ranges::find(profile.Items, item.ItemId, &OwnedItem::ItemId);
    if (owned == profile.Items.end()) owned = profile.Items.insert(owned, {item.ItemId, 0});
    owned->Count -= item.Count;
    const ItemRow* row = tables.ItemOf(item.ItemId);
    const bool wasThing = row && row->IsOneOfAKind() && owned->Count <= 0;
    if (wasThing || owned->Count == 0) profile.Items.erase(owned);
    if (!wasThing) return;
    // He may have chosen it.
    profile.AvatarId = before.AvatarId, profile.SkinId = before.SkinId;
    profile.AvatarItemId = before.AvatarItemId, profile.FrameItemId = before.FrameItemId;
    profile.WeaponSkins = before.WeaponSkins;
    profile.BoxSkinId = before.BoxSkinId, profile.KillEffectId = before.KillEffectId;
}

// Those that he has got since `now`, and the stars for the next one. Whatever was in a chest that he has opened stays
// his, as drawing it again would be a second chance.
void TakeBackChests(const ServerTables& tables, Profile& profile, const Profile& now, const Profile& paid,
                    int32_t stars) {
    BattleNumbers& numbers = profile.Result;
    numbers.ChestExp += now.Result.ChestExp - stars;
    for (size_t i = now.Chests.size(); i < paid.Chests.size(); ++i) {
        auto chest = std::ranges::find(profile.Chests, paid.Chests[i]);
        if (chest == profile.Chests.end())
            numbers.ChestExp -= StarsFor(tables, profile, paid.Chests[i]);
        else
            profile.Chests.erase(chest);
    }
    RepayStars(tables, profile);
    numbers.ChestIsFull &= numbers.ChestExp >= numbers.ChestTopExp;
    FillChest(tables, profile, 0);
}

// The day's tasks of one list take the place of those in the other.
void TakeDaily(const ServerTables& tables, std::vector<TaskProgress>& to, const std::vector<TaskProgress>& from) {
    for (TaskProgress& task : to) {
        auto row = std::ranges::find(tables.Tasks, task.Id, &TaskRow::Id);
        if (row != tables.Tasks.end() && row->Type == "Daily") task = ProgressOf(from, task.Id);
    }
}
// Those that he had then: what another battle has brought him of them isn't paid twice.
std::vector<TaskProgress>& TasksOf(Profile& profile, const Profile& then) {
    const size_t since = size_t(profile.TasksRenewed - then.TasksRenewed), kept = profile.OldTasks.size();
    return since == 0 ? profile.Result.TaskList : profile.OldTasks[kept - std::min(since, kept)];
}

} // namespace

// Battles add up, so that one is taken for his last: what he has reached since and what he would have reached differ by
// exactly the prizes that he must give back.
client::SettlePlayerPacket SettleAnew(Services& services, const GameMode& mode, Account& account, const Account& before,
                                      const Results& told, const Results& truth) {
    const ServerTables& tables = services.Tables;
    const Profile& now = account.Data;
    const BattleNumbers& then = before.Data.Result;
    Account after = before;
    Bring(services, mode, after, told);

    Account paid = account; // at first without that battle
    paid.Data.AvatarId = before.Data.AvatarId, paid.PassExp = before.PassExp, paid.PaidAfter = before.PaidAfter;
    paid.Battles = before.Battles;
    paid.Data.Result.ChestExp = 0; // one battle fills none
    TakeDaily(tables, paid.Data.Result.TaskList, TasksOf(paid.Data, before.Data));
    UndoCounts(tables, paid.Data, before.Data, after.Data);
    Account due = paid;
    Bring(services, mode, paid, told);
    AddMastery(tables, paid.Data, now.Result.MasteryMaxScore - paid.Data.Result.MasteryScore);
    const client::SettlePlayerPacket packet = Bring(services, mode, due, truth);
    AddMastery(tables, due.Data, 0); // his level follows, also when the truth brings none

    Profile& profile = due.Data;
    profile.AvatarId = now.AvatarId;
    profile.Gold += now.Gold - paid.Data.Gold;
    for (const OwnedItem& item : paid.Data.Items)
        if (const int32_t more = item.Count - CountOf(now.Items, item.ItemId); more != 0)
            TakeBack(tables, profile, {item.ItemId, more}, before.Data);
    const BattleNumbers& filled = after.Data.Result; // no more than a whole one
    const int32_t stars = filled.ChestIsFull ? filled.ChestExp - then.ChestExp : paid.Data.Result.ChestExp;
    TakeBackChests(tables, profile, now, paid.Data, stars);
    for (TaskProgress& task : profile.Result.TaskList) task.Progress = std::max(0, task.Progress);
    if (std::vector<TaskProgress>& old = TasksOf(profile, before.Data); &old != &profile.Result.TaskList) {
        TakeDaily(tables, old, profile.Result.TaskList);
        TakeDaily(tables, profile.Result.TaskList, now.Result.TaskList);
    }
    if (!std::ranges::equal(now.Won, after.Data.Won, {}, &Prize::Count, &Prize::Count)) profile.Won = now.Won;
    due.PassExp += account.PassExp - paid.PassExp, due.PaidAfter = account.PaidAfter, due.Battles = account.Battles;
    for (auto& [list, score] : due.Scores) {
        auto had = account.Scores.find(list);
        const int32_t has = had == account.Scores.end() ? 0 : had->second;
        score = std::max(0, score + has - paid.Scores[list]);
    }
    if (before.TaskDay != account.TaskDay) due.Scores = account.Scores; // that day's lists are gone
    std::swap(account, due);
    if (&account != services.Accounts.Find(account.Data.UserId)) return packet; // only he himself is in the lists
    services.Accounts.Touch(account.Data.UserId);
    Rank(services, account, due.Scores);
    return packet;
}

} // namespace tools
