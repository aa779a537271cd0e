#include "server/prizes/claims.h"

#include <algorithm>
#include <set>

#include "common/json_record.h"

namespace server {

using wire::BattlePlayerResult;

template <class R>
static bool HasNegative(const R& record) {
    bool found = false;
    common::ForEachField(record, [&found](std::string_view, const auto& field) {
        using Field = std::remove_cvref_t<decltype(field)>;
        if constexpr (common::IsRecord<Field>)
            found |= HasNegative(field);
        else if constexpr (std::is_same_v<Field, int32_t>)
            found |= field < 0;
    });
    return found;
}

Results ByPlayer(const wire::BattleResult& result) {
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
    return common::ToJson(own->second) == common::ToJson(others->second) && TeamsIn(one) == TeamsIn(other);
}

bool CanBe(const wire::BattleResult& result) {
    constexpr size_t MostPlayers = 22;
    constexpr int32_t MostKills = 100;
    return !HasNegative(result) && result.Players.size() <= MostPlayers &&
           std::ranges::all_of(result.Players, [&](const BattlePlayerResult& player) {
               return !HasNegative(player) && player.KillNum <= MostKills && player.SurviveTime <= result.Tick;
           });
}

bool HasFought(const BattlePlayerResult& player) {
    return player.KillNum > 0 || player.TotalHarmVal > 0 || player.NpcHarmVal > 0 || player.PickNum > 0 ||
           player.Cure > 0;
}

void Place(const GameMode& mode, Results& results, int32_t user, bool hasLeft) {
    const auto found = results.find(user);
    if (found == results.end()) return;
    BattlePlayerResult& own = found->second;
    if (hasLeft && !mode.IsForOneLife()) own.TeamRank = own.SelfRank = mode.People();
    if (own.TeamRank + own.SelfRank != 0) return;
    Results alive = results;
    std::erase_if(alive, [](const auto& each) { return each.second.TeamRank != 0; });
    own.TeamRank = own.SelfRank = TeamsIn(alive);
}

} // namespace server
