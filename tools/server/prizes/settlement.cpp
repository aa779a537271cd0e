#include "tools/server/prizes/settlement.h"

#include <algorithm>
#include <tuple>

#include "tools/server/prizes/deeds.h"
#include "tools/server/prizes/prizes.h"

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

client::SettlePlayerPacket Reward(const Services& services, const Fight& fight, Account& account) {
    BeginDay(services, account, fight.At);
    account.PaidAfter = fight.At - account.PaidAt;
    account.PaidAt = fight.At;
    return Bring(services, *fight.Mode, account, fight.Counted);
}

client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account, const Results& results) {
    const std::map<std::string, int32_t> scores = account.Scores;
    client::SettlePlayerPacket packet = Reward(services, {&mode, results, services.Clock.Now()}, account);
    services.Accounts.Touch(account.Data.UserId);
    Rank(services, account, scores);
    return packet;
}

void TakeWon(Services& services, Account& account, Account from) {
    auto won = [](Account& each) {
        Profile& data = each.Data;
        return std::tie(each.Scores, each.PassExp, each.Battles, each.PaidAt, each.PaidAfter, each.TaskDay,
                        each.DaysBack, data.Gold, data.Chests, data.Items, data.Won, data.MasteryLevel, data.TotalStars,
                        data.Heroes, data.Achievements, data.Bought, data.Gift, data.Season, data.SeasonExp,
                        data.SeasonStars, data.Result);
    };
    BeginDay(services, from);
    const std::map<std::string, int32_t> scores = account.Scores;
    won(account) = won(from);
    Profile& data = account.Data; // he may have chosen what isn't his
    if (!OwnsHero(services.Tables, data, data.AvatarId, data.SkinId))
        data.AvatarId = services.Tables.Avatars.front().Id, data.SkinId = data.AvatarId * 100 + 1;
    services.Accounts.Touch(account.Data.UserId);
    Rank(services, account, scores);
}

} // namespace tools
