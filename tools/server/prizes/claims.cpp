#include "tools/server/prizes/claims.h"

#include <algorithm>

#include "common/record.h"

namespace tools {

using client::BattlePlayerResult;
using client::BattleResult;

namespace {

constexpr size_t MaxPlayers = 22;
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
std::vector<int32_t> FiguresOf(const BattlePlayerResult& player) { // a sum of them could be matched by a lie
    std::vector<int32_t> figures;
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

} // namespace tools
