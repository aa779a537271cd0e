#include "server/prizes/settlement.h"

#include <algorithm>
#include <set>

#include "server/prizes/bot_strength.h"
#include "server/prizes/prizes.h"
#include "server/prizes/task_progress.h"

namespace server {

using wire::BattlePlayerResult;

static int32_t TeamsIn(const Results& results) {
    std::set<int32_t> teams;
    for (const auto& [id, result] : results) teams.insert(result.TeamId);
    return int32_t(teams.size());
}

static bool HasFought(const BattlePlayerResult& player) { // false: the player was idle
    return player.KillNum > 0 || player.TotalHarmVal > 0 || player.NpcHarmVal > 0 || player.PickNum > 0 ||
           player.Cure > 0;
}

void SetRank(const GameMode& mode, Results& results, int32_t user, bool hasLeft) {
    const auto found = results.find(user);
    if (found == results.end()) return;
    BattlePlayerResult& own = found->second;
    if (hasLeft && !mode.IsForOneLife()) own.TeamRank = own.SelfRank = mode.TotalPlayers();
    if (own.TeamRank + own.SelfRank != 0) return;
    Results alive = results;
    std::erase_if(alive, [](const auto& each) { return each.second.TeamRank != 0; });
    own.TeamRank = own.SelfRank = TeamsIn(alive);
}

static int32_t StarsOf(const GameMode& mode, int32_t rank, int32_t teams) {
    if (mode.HasSides()) return rank == 1 ? 3 : rank == 2 ? 1 : 0; // won, drawn, lost
    return rank == 1 ? 3 : rank * 4 <= teams ? 2 : rank * 2 <= teams ? 1 : 0;
}

// Balanced so that an evening of battles earns about the price of a hero.
static int32_t CoinsOf(int32_t score, int32_t stars, int32_t seconds) {
    constexpr int32_t Star = 20, MaxForTime = 40;
    return score + Star * stars + std::min(seconds / 2, MaxForTime);
}

// Stars fill a chest; full ones are added without a limit.
static void FillChest(const ServerTables& tables, Profile& profile, int32_t stars) {
    BattleNumbers& numbers = profile.Result;
    numbers.ChestExp += stars;
    if (numbers.ChestExp < numbers.ChestTopExp) return;
    numbers.ChestExp -= numbers.ChestTopExp;
    profile.Chests.push_back(tables.BattleChestId);
    profile.Won.push_back({"Chest", 0, tables.BattleChestId, 1});
}

// Updates the ranking lists after the account's scores have changed. A score that equals the one before is new on a new
// day, whose lists are empty.
static void Rank(Services& services, const Account& account, const std::map<std::string, int32_t>& before) {
    for (const auto& [list, score] : account.Scores) {
        auto old = before.find(list);
        services.Rankings.Change(account, list, old == before.end() ? 0 : old->second);
    }
}

wire::SettlePlayerPacket Settle(Services& services, const Fight& fight, Account& account) {
    const std::map<std::string, int32_t> scores = account.Scores;
    const ServerTables& tables = services.Tables;
    const GameMode& mode = *fight.Mode;
    Profile& profile = account.Data;
    BeginDay(services, account);
    BeginSeason(services, account);
    profile.Won.clear();
    wire::SettlePlayerPacket packet;
    packet.UserId = profile.UserId;
    services.Accounts.Touch(profile.UserId);
    const auto found = fight.Players.find(profile.UserId);
    if (found == fight.Players.end()) return packet;
    const BattlePlayerResult& own = found->second;
    const int32_t rank = own.TeamRank != 0 ? own.TeamRank : std::max(1, own.SelfRank);
    const int32_t seconds = own.SurviveTime / 30;
    const int32_t chosen = profile.AvatarId; // maybe since the battle
    ChooseHero(tables, profile, own.AvatarId);
    const auto [score, mastery] =
        tables.Score(mode.Id, profile.Result.MasteryScore, own.KillNum, own.SurviveTime, rank);
    const bool hasFought = HasFought(own); // idle players get no stars and coins, and the result screen says so
    packet.Score = score;
    if (hasFought) {
        ++account.Fights;
        packet.Stars = packet.CrateExp = StarsOf(mode, rank, TeamsIn(fight.Players));
        packet.Gold = CoinsOf(score, packet.Stars, seconds);
        BotStrength::Adjust(account, fight.Met, mode.HasSides(), packet.Stars);
    }
    if ((packet.Gold > 0 || !hasFought) && !tables.MoneyList.empty())
        profile.Won.push_back({hasFought ? "Battle" : "Idle", mode.Id, tables.MoneyList[0], packet.Gold});
    const auto queue = std::ranges::find(tables.MatchQueues, mode.QueueName, &QueueRow::QueueName);
    if (queue != tables.MatchQueues.end()) account.Scores[queue->RankKey] += score;

    const size_t chests = profile.Chests.size();
    FillChest(tables, profile, packet.Stars);
    TaskCounts deeds = TaskCountsOf(mode, own, rank);
    std::ranges::copy(FirstBattleOf(profile, own.AvatarId), std::back_inserter(deeds));
    packet.MissionChangeData = Count(tables, profile, deeds);
    profile.Gold += packet.Gold;
    AddMastery(tables, profile, mastery);
    ChooseHero(tables, profile, chosen);
    AddStars(tables, profile, packet.Stars);
    const int32_t experience = std::min(seconds / 3, 20) + score / 5;
    if (AddSeasonExp(tables, profile, experience)) packet.PassExp = experience;
    account.PassExp += experience;
    packet.GainedCrateIds.assign(profile.Chests.begin() + int64_t(chests), profile.Chests.end());
    Rank(services, account, scores);
    return packet;
}

} // namespace server
