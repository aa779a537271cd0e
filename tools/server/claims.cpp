#include "tools/server/claims.h"

#include <algorithm>

#include "common/record.h"

namespace tools {

using client::BattlePlayerResult;
using client::BattleResult;

namespace {

constexpr size_t TicksKept = 8, MaxPlayers = 22;
constexpr int32_t QuickestReturn = 60; // ticks from one death to the next

// All numbers of a record; the name isn't one, and each game has it in its own language.
template <class R, class Take>
void ForEachFigure(const R& record, Take&& take) {
    common::ForEachField(record, [&](std::string_view, const auto& field) {
        using Field = std::remove_cvref_t<decltype(field)>;
        if constexpr (common::IsRecord<Field>)
            ForEachFigure(field, take);
        else if constexpr (std::is_same_v<Field, int32_t> || std::is_same_v<Field, bool>)
            take(int32_t(field));
    });
}
template <class R>
bool HasNegative(const R& record) {
    bool found = false;
    ForEachFigure(record, [&found](int32_t figure) { found |= figure < 0; });
    return found;
}
Figures FiguresOf(const BattlePlayerResult& player) {
    Figures figures;
    ForEachFigure(player, [&figures](int32_t figure) { figures.push_back(figure); });
    return figures;
}

} // namespace

Results ByPlayer(const BattleResult& result) {
    Results players;
    for (const BattlePlayerResult& player : result.Players) players[player.Id] = player;
    return players;
}

int32_t TeamsIn(const Results& results) {
    std::set<int32_t> teams;
    for (const auto& [id, result] : results) teams.insert(result.TeamId);
    return int32_t(teams.size());
}

bool IsSame(const Results& one, const Results& other, int32_t player) {
    auto own = one.find(player), others = other.find(player);
    if (own == one.end() || others == other.end()) return own == one.end() && others == other.end();
    return FiguresOf(own->second) == FiguresOf(others->second) && TeamsIn(one) == TeamsIn(other);
}

bool CanBe(const BattleResult& result) {
    const int64_t most = int64_t(MaxPlayers) * (1 + result.Tick / QuickestReturn);
    return !HasNegative(result) && result.Players.size() <= MaxPlayers &&
           std::ranges::all_of(result.Players, [&](const BattlePlayerResult& player) {
               return !HasNegative(player) && player.KillNum <= most && player.SurviveTime <= result.Tick;
           });
}

static int32_t LastPlace(const GameMode& mode, const Results& results) {
    return mode.HasSides() ? 3 : std::max(3, int32_t(results.size()));
}
// Nobody wins among people who only stand there, or give up: they may all be his. Bots always fight.
struct Rivals {
    int32_t All = 0, Players = 0, Fighters = 0;
};
static Rivals RivalsOf(const GameMode& mode, const Results& results, int32_t user) {
    const int32_t team = results.at(user).TeamId;
    Rivals rivals;
    for (const auto& [id, each] : results) {
        if (id == user || (mode.HasSides() && each.TeamId % 2 == team % 2)) continue;
        ++rivals.All;
        const bool plays = each.Art || HasTakenPart(each);
        rivals.Players += plays;
        rivals.Fighters += plays && (each.Art || HasFought(results, id));
    }
    return rivals;
}

void Bound(const GameMode& mode, Results& results, int32_t user, int32_t ticks) {
    constexpr int32_t ForAKill = 8, ForABoss = 60, PicksPerSecond = 2, CuresPerSecond = 50; // seconds
    const int32_t forAVictory = mode.HasSides() ? 60 : 100;
    auto found = results.find(user);
    if (found == results.end()) return;
    BattlePlayerResult& own = found->second;
    const int32_t seconds = ticks / 30, teams = mode.People() / std::max(1, mode.TeamSize);
    own.KillNum = std::min(own.KillNum, seconds / ForAKill);
    own.KillEliteNpcNum = std::min(own.KillEliteNpcNum, seconds / ForABoss);
    own.PickNum = std::min(own.PickNum, seconds * PicksPerSecond);
    own.Cure = std::min(own.Cure, seconds * CuresPerSecond);
    own.SurviveTime = std::min(own.SurviveTime, ticks);
    // The others go one after the other.
    const int32_t missing = std::max(0, forAVictory - seconds);
    int32_t best = 1 + (teams * missing + forAVictory - 1) / forAVictory;
    // Whoever has gathered much himself, where that wins, owes it to nobody; some of them whom he has beaten may have
    // been others' all the same.
    constexpr int32_t Some = 3, Much = 30;
    const Rivals rivals = RivalsOf(mode, results, user);
    const bool hasGathered = mode.HasSides() && own.PickNum >= Much && rivals.Players > 0;
    const bool isContested = rivals.Fighters * 3 >= rivals.All || hasGathered;
    if (!isContested) best = own.KillNum < Some ? LastPlace(mode, results) : mode.HasSides() ? 2 : teams / 2 + 1;
    const int32_t most = !isContested ? Some : mode.IsForOneLife() ? std::max(Some, rivals.Fighters) : INT32_MAX;
    own.KillNum = std::min(own.KillNum, most);
    for (int32_t* rank : {&own.SelfRank, &own.TeamRank})
        if (*rank != 0) *rank = std::max(*rank, best);
}

int32_t BusyTicks(const BattlePlayerResult& player) {
    constexpr int64_t AtFirst = 20, ForAKill = 40, ForAFind = 5, HarmPerSecond = 50; // seconds
    const int64_t harm = int64_t(player.TotalHarmVal) + player.NpcHarmVal + player.Cure;
    const int64_t seconds = AtFirst + player.KillNum * ForAKill + player.PickNum * ForAFind + harm / HarmPerSecond;
    return int32_t(std::min<int64_t>(seconds * 30, INT32_MAX));
}

// One hit, or one thing picked up, is no fight of minutes.
bool HasTakenPart(const BattlePlayerResult& player) {
    constexpr int32_t Share = 3;
    const bool hasDone =
        player.KillNum > 0 || player.TotalHarmVal > 0 || player.NpcHarmVal > 0 || player.PickNum > 0 || player.Cure > 0;
    return hasDone && BusyTicks(player) >= player.SurviveTime / Share;
}

bool HasTakenPart(const Results& results, int32_t user) {
    auto own = results.find(user);
    return own != results.end() && HasTakenPart(own->second);
}

bool TellsHowHeFights(const GameMode& mode, const Results& results, int32_t user, const Ending& end) {
    return HasTakenPart(results, user) && (!mode.HasSides() || (end.IsOver && !end.IsShort));
}

bool HasFought(const Results& results, int32_t user) {
    auto own = results.find(user);
    return own != results.end() &&
           (own->second.KillNum > 0 || own->second.TotalHarmVal > 0 || own->second.NpcHarmVal > 0);
}

static constexpr int32_t LongEnough = 120 * 30; // ticks

bool HasFoughtOn(const GameMode& mode, const Results& results, int32_t user, const Ending& end) {
    auto own = results.find(user);
    if (own == results.end()) return false;
    const bool isOut = mode.IsForOneLife() && own->second.TeamRank + own->second.SelfRank != 0;
    return !end.HasLeft || end.IsOver || isOut;
}

bool WasMissed(const GameMode& mode, const Results& results, int32_t user, const Ending& end) {
    if (!HasFoughtOn(mode, results, user, end)) return true;
    const BattlePlayerResult& own = results.at(user);
    constexpr int32_t Some = 3; // things that he has found
    return end.HasLeft && !end.IsOver && !HasFought(results, user) && own.PickNum < Some &&
           own.SurviveTime < LongEnough;
}

void Place(const GameMode& mode, Results& results, int32_t user, const Ending& end) {
    auto found = results.find(user);
    if (found == results.end()) return;
    BattlePlayerResult& own = found->second;
    // Whoever runs away at once has no part in it, nor has who loses his connection before he has done anything.
    const bool hasStood = !mode.IsForOneLife() && !end.IsOver && !HasTakenPart(own);
    if (end.IsEarly && (hasStood || !HasFoughtOn(mode, results, user, end))) return void(results.erase(found));
    // Who has no place yet gets the last one, as does whoever leaves a battle in which places change until the end.
    const int32_t last = LastPlace(mode, results);
    if (own.TeamRank + own.SelfRank == 0 || (!mode.IsForOneLife() && end.HasLeft && !end.IsOver))
        own.TeamRank = own.SelfRank = last;
    // Nobody wins such a one by losing his connection while he is ahead, nor draws as it has only begun.
    const int32_t middle = own.SurviveTime < LongEnough ? last : mode.HasSides() ? 2 : (TeamsIn(results) + 1) / 2;
    if (!mode.IsForOneLife() && !end.IsOver)
        for (int32_t* rank : {&own.TeamRank, &own.SelfRank})
            if (*rank != 0) *rank = std::max(*rank, middle);
}

// Whoever has taken part gets as much, however it went; but he could go at once, again and again.
Results LeastOf(const GameMode& mode, const Results& results, int32_t user, const Ending& end) {
    if (end.IsEarly) return {};
    Results least = results;
    BattlePlayerResult& own = least.at(user);
    BattlePlayerResult last;
    last.Id = own.Id, last.TeamId = own.TeamId, last.AvatarId = own.AvatarId;
    last.TotalHarmVal = HasTakenPart(own);
    last.SelfRank = last.TeamRank = std::max(LastPlace(mode, results), mode.HasSides() ? 0 : mode.People());
    own = last;
    return least;
}

void Claims::Add(int32_t teller, const BattleResult& report) {
    if (m_ticks.size() >= TicksKept && report.Tick < m_ticks.begin()->first) return;
    Tick& tick = m_ticks[report.Tick];
    tick.Tellers.insert(teller);
    for (const BattlePlayerResult& player : report.Players) {
        const Figures figures = FiguresOf(player);
        auto [told, isNew] = tick.Players.try_emplace(player.Id, Told{figures, false});
        if (!isNew && told->second.First != figures) told->second.IsDisputed = true;
    }
    if (m_ticks.size() > TicksKept) m_ticks.erase(m_ticks.begin());
}

int Claims::Tellers(int32_t tick) const {
    auto found = m_ticks.find(tick);
    return found == m_ticks.end() ? 0 : int(found->second.Tellers.size());
}

bool Claims::HasTold(int32_t teller, int32_t tick) const {
    auto found = m_ticks.find(tick);
    return found != m_ticks.end() && found->second.Tellers.contains(teller);
}

bool Claims::IsDisputed(int32_t player, int32_t tick) const {
    auto found = m_ticks.find(tick);
    if (found == m_ticks.end()) return false;
    auto told = found->second.Players.find(player);
    return told != found->second.Players.end() && told->second.IsDisputed;
}

Results AgreeOnResults(const std::vector<std::pair<int32_t, BattleResult>>& reports) {
    std::map<int32_t, size_t> tellers; // by tick
    for (const auto& [user, report] : reports) ++tellers[report.Tick];
    struct Version {
        size_t Votes = 0, Voters = 0;
        BattlePlayerResult Result;
    };
    std::map<int32_t, std::map<Figures, Version>> versions; // by player, then by all figures
    Results agreed;
    for (const auto& [user, report] : reports)
        for (const BattlePlayerResult& player : report.Players) {
            if (user == player.Id || !agreed.contains(player.Id)) agreed[player.Id] = player;
            if (tellers[report.Tick] * 2 <= reports.size()) continue;
            Version& version = versions[player.Id][FiguresOf(player)];
            ++version.Votes;
            version.Voters = tellers[report.Tick];
            version.Result = player;
        }
    for (const auto& [id, told] : versions)
        for (const auto& [figures, version] : told)
            if (version.Votes >= 2 && version.Votes * 2 > version.Voters) agreed[id] = version.Result;
    return agreed;
}

} // namespace tools
