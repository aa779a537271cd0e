#include "server/battles/battle_group.h"

#include <algorithm>

namespace server {

// Prefers the fullest team, so that people play together; of two sides the emptier one, so that both get as many
// people.
int BattleGroup::FindTeam(int people) const {
    int best = -1;
    for (int team = 0; team < int(m_used.size()); ++team) {
        if (m_used[size_t(team)] + people > m_mode.TeamSize) continue;
        const int more = best < 0 ? 1 : m_used[size_t(team)] - m_used[size_t(best)];
        if (best < 0 || (m_mode.HasSides() ? more < 0 : more > 0)) best = team;
    }
    return best;
}

void BattleGroup::Assign(const wire::MatchPlayer& player, int team) {
    m_seats.push_back({int32_t(player.Id), team, player.CustomData.value_or("")});
    ++m_used[size_t(team)];
}

bool BattleGroup::Add(Ticket& ticket) {
    const int size = int(ticket.Players.size());
    const bool isTeam = size > 1 && size <= m_mode.TeamSize;
    const int team = isTeam ? FindTeam(size) : 0;
    if (team < 0 || PlayerCount() + size > Places()) return false;
    for (const wire::MatchPlayer& player : ticket.Players) isTeam ? Assign(player, team) : m_singles.push_back(&player);
    m_tickets.push_back(&ticket);
    return true;
}

std::vector<Seat> BattleGroup::Deal() {
    for (const wire::MatchPlayer* player : m_singles) Assign(*player, FindTeam(1));
    for (int team = 0; team < int(m_used.size()); ++team)
        for (; m_used[size_t(team)] < m_mode.TeamSize; ++m_used[size_t(team)]) m_seats.push_back({0, team, {}});
    return std::move(m_seats);
}

} // namespace server
