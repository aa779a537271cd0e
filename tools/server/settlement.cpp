#include "tools/server/settlement.h"

#include <algorithm>

#include "tools/server/deeds.h"
#include "tools/server/prizes.h"

namespace tools {

using client::BattlePlayerResult;

static constexpr int32_t MostKills = 1000, LongestLife = 30 * 3600; // ticks; nobody gets paid for more

// An evening of battles pays the next hero. Who dies at once gets next to nothing.
static int32_t CoinsOf(int32_t score, int32_t stars, int32_t ticks) {
    constexpr int32_t Star = 20, MostForTime = 40;
    return score + Star * stars + std::min(ticks / 60, MostForTime); // a coin for two seconds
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

client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account, const Results& results) {
    Profile& profile = account.Data;
    BeginDay(services, account);
    profile.Won.clear();
    services.Accounts.Touch(profile.UserId);
    client::SettlePlayerPacket packet;
    packet.UserId = profile.UserId;
    auto found = results.find(profile.UserId);
    if (found == results.end()) return packet;
    BattlePlayerResult own = found->second;
    own.KillNum = std::min(own.KillNum, MostKills);
    own.SurviveTime = std::min(own.SurviveTime, LongestLife);
    // Nobody is paid for standing by, and is told so. In his first battles everybody gets something, as he may have
    // tried, but no victory of his own.
    const int32_t last = std::max(3, int32_t(results.size()));
    const int32_t rank = !HasTakenPart(own) && mode.TeamSize <= 1 ? last
                         : own.TeamRank != 0                      ? own.TeamRank
                                                                  : std::max(1, own.SelfRank);
    constexpr int32_t FirstBattles = 200; // each brings 20 or more
    const bool isPaid = HasTakenPart(own) || account.PassExp < FirstBattles;
    if (isPaid) packet.Stars = StarsOf(mode, rank, TeamsIn(results));
    BattleNumbers& numbers = profile.Result;
    auto [score, mastery] = services.Tables.Score(mode.Id, numbers.MasteryScore, own.KillNum, own.SurviveTime, rank);
    packet.Score = score;
    auto queue = std::ranges::find(services.Tables.MatchQueues, mode.QueueName, &QueueRow::QueueName);
    if (isPaid && queue != services.Tables.MatchQueues.end()) {
        int32_t& ofDay = account.Scores[queue->RankKey];
        const int32_t before = std::exchange(ofDay, ofDay + score);
        services.Rankings.Change(account, queue->RankKey, before);
    }
    if (isPaid) packet.Gold = CoinsOf(score, packet.Stars, own.SurviveTime);
    if ((packet.Gold > 0 || !isPaid) && !services.Tables.MoneyList.empty())
        profile.Won.push_back({isPaid ? "Battle" : "Idle", mode.Id, services.Tables.MoneyList[0], packet.Gold});
    const size_t chests = profile.Chests.size();
    // So much in a minute at most: whoever finds a way out of battles as soon as they have begun climbs no faster.
    const int64_t now = services.Clock.Now(), since = now - std::exchange(account.PaidAt, now);
    const int32_t experience = int32_t(std::clamp<int64_t>(since / 3000, 0, 20)) + score / 5;
    packet.CrateExp = packet.Stars;

    FillChest(services.Tables, profile, packet.CrateExp);
    Deeds deeds;
    if (isPaid) {
        deeds = DeedsOf(mode, own, rank);
        std::ranges::copy(FirstBattleOf(profile, own.AvatarId), std::back_inserter(deeds));
    }
    packet.MissionChangeData = Count(services.Tables, profile, deeds);
    profile.Gold += packet.Gold;
    if (isPaid) AddMastery(services.Tables, profile, mastery);
    AddStars(services.Tables, profile, packet.Stars);
    if (isPaid && AddSeasonExp(services.Tables, profile, experience)) packet.PassExp = experience;
    account.PassExp += experience;
    packet.GainedCrateIds.assign(profile.Chests.begin() + int64_t(chests), profile.Chests.end());
    return packet;
}

} // namespace tools
