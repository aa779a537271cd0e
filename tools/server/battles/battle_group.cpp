#include "tools/server/battles/battle_group.h"

#include <algorithm>
#include <functional>

namespace tools {

using client::MatchPlayer;

bool Ticket::Has(int64_t user) const {
    return std::ranges::any_of(Players, [user](const MatchPlayer& player) { return player.Id == user; });
}

// One that has room for all of them; -1: none has. Whoever plays alone fills up a team of people; but two sides get as
// many people each.
static int FindTeam(const GameMode& mode, const std::vector<int>& used, int people) {
    int best = -1;
    for (int team = 0; team < int(used.size()); ++team) {
        if (used[size_t(team)] + people > std::max(1, mode.TeamSize)) continue;
        const int more = best < 0 ? 1 : used[size_t(team)] - used[size_t(best)];
        if (best < 0 || (mode.HasSides() ? more < 0 : more > 0)) best = team;
    }
    return best;
}

std::vector<Seat> DealSeats(const GameMode& mode, const std::vector<std::vector<MatchPlayer>>& tickets) {
    const int size = std::max(1, mode.TeamSize), teams = std::max(1, mode.People() / size);
    std::vector<int> used(size_t(teams), 0);
    std::vector<Seat> seats;
    std::vector<std::vector<MatchPlayer>> groups = tickets;
    std::ranges::stable_sort(groups, std::greater(), [](const auto& group) { return group.size(); });
    for (const std::vector<MatchPlayer>& group : groups) {
        int team = std::max(FindTeam(mode, used, int(group.size())), 0);
        for (const MatchPlayer& player : group) { // no team has room for all: wherever there is a place
            while (team < teams && used[size_t(team)] == size) ++team;
            if (team == teams) break;
            ++used[size_t(team)];
            seats.push_back({int32_t(player.Id), team, player.CustomData.value_or("")});
        }
    }
    for (int team = 0; team < teams; ++team)
        for (int place = used[size_t(team)]; place < size; ++place) seats.push_back({0, team, {}});
    return seats;
}

// Friends stay in one team.
bool BattleGroup::Add(Ticket& ticket) {
    const int most = std::max(1, m_mode.TeamSize), size = int(ticket.Players.size());
    if (m_people + size > m_mode.People()) return false;
    if (size > 1 && size <= most) {
        std::vector<int> sizes{size}, used(size_t(std::max(1, m_mode.People() / most)), 0);
        for (const Ticket* each : m_tickets) sizes.push_back(int(each->Players.size()));
        std::ranges::sort(sizes, std::greater()); // as they are dealt
        for (const int each : sizes) {
            if (each == 1) break; // they fill what is left
            const int team = FindTeam(m_mode, used, each);
            if (team < 0) return false;
            used[size_t(team)] += each;
        }
    }
    m_people += size;
    m_tickets.push_back(&ticket);
    return true;
}

int64_t BattleGroup::Oldest() const {
    return m_tickets.empty() ? INT64_MAX : (*std::ranges::min_element(m_tickets, {}, &Ticket::Created))->Created;
}

} // namespace tools
