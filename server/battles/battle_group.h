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

// Somebody who searches for a battle, or friends who do so together.
struct Ticket {
    std::vector<wire::MatchPlayer> Players;
    const GameMode* Mode = nullptr;
    int32_t Version = 0;     // of the game
    bool IsComplete = false; // waits for nobody else
    int64_t Created = 0, Ended = 0;
    wire::MatchTicketState State = wire::MatchTicketState::Matching;
    std::shared_ptr<WaitingTicket> Told = {}; // meanwhile
};

// A place in a battle: who takes it, and in which team.
struct Seat {
    int32_t User = 0; // 0: a bot
    int32_t Team = 0;
    std::string CustomData;
};

// Who could make a battle. Friends stay in one team; whoever comes alone fills up, then bots do.
class BattleGroup {
  public:
    explicit BattleGroup(const GameMode& mode)
        : m_mode(mode), m_used(size_t(std::max(1, mode.People() / mode.TeamSize)), 0) {}
    bool Add(Ticket& ticket);                                         // false: there is no room for all of them
    const std::vector<Ticket*>& Tickets() const { return m_tickets; } // in the order in which they were added
    int People() const { return int(m_seats.size() + m_others.size()); }
    int Places() const { return int(m_used.size()) * m_mode.TeamSize; }
    std::vector<Seat> Deal(); // once

  private:
    int FindTeam(int people) const; // with room for all of them; -1: none
    void Sit(const wire::MatchPlayer& player, int team);
    const GameMode& m_mode;
    std::vector<int> m_used; // places, by team
    std::vector<Ticket*> m_tickets;
    std::vector<Seat> m_seats; // of friends
    std::vector<const wire::MatchPlayer*> m_others;
};

} // namespace server
