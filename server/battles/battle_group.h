#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "server/accounts/tables.h"
#include "server/accounts/ticket_cache.h"
#include "wire/service_records.h"

namespace server {

// A search for a battle, by one player or by friends together.
struct Ticket {
    std::vector<wire::MatchPlayer> Players;
    const GameMode* Mode = nullptr;
    int32_t Version = 0;            // of the players' game
    bool IsComplete = false;        // matched as soon as possible, without waiting for more players
    int64_t Created = 0, Ended = 0; // ms, by ServerClock
    wire::MatchTicketState State = wire::MatchTicketState::Matching;
    // The state that polling clients get.
    std::shared_ptr<WaitingTicket> Status = {};
};

// A player's place in a battle.
struct Seat {
    int32_t User = 0; // 0: a bot
    int32_t Team = 0;
    std::string CustomData;
};

// Tickets that can form a battle. Friends stay in one team, single players fill the teams up, and bots take the rest.
class BattleGroup {
  public:
    explicit BattleGroup(const GameMode& mode)
        : m_mode(mode), m_used(size_t(std::max(1, mode.TotalPlayers() / mode.TeamSize)), 0) {}
    bool Add(Ticket& ticket);                                         // false: there aren't enough free places
    const std::vector<Ticket*>& Tickets() const { return m_tickets; } // in the order of adding
    int PlayerCount() const { return int(m_seats.size() + m_singles.size()); }
    int Places() const { return int(m_used.size()) * m_mode.TeamSize; }
    std::vector<Seat> Deal(); // assigns all places; call it once

  private:
    int FindTeam(int people) const; // a team with this many free places; -1: none
    void Assign(const wire::MatchPlayer& player, int team);
    const GameMode& m_mode;
    std::vector<int> m_used; // taken places by team
    std::vector<Ticket*> m_tickets;
    std::vector<Seat> m_seats; // of friends; Deal adds the others
    std::vector<const wire::MatchPlayer*> m_singles;
};

} // namespace server
