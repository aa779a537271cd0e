#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "client/net/packets/service_records.h"
#include "tools/server/people/tables.h"
#include "tools/server/people/waiting.h"

namespace tools {

// Somebody who searches for a battle, or friends who do so together.
struct Ticket {
    int32_t Owner = 0;
    std::vector<client::MatchPlayer> Players;
    std::string Queue;
    int32_t Version = 0;
    bool IsComplete = false; // waits for nobody else
    bool IsDoubtful = false; // half of them, or the host, didn't come to their last battle
    int64_t Created = 0, Ended = 0;
    client::MatchTicketState State = client::MatchTicketState::Matching;
    std::shared_ptr<WaitingTicket> Told; // meanwhile
    int32_t Port = 0;
    int64_t Number = 0; // who came first
    bool Has(int64_t user) const;
};

// A place in a battle: who takes it, and in which team.
struct Seat {
    int32_t User = 0; // 0: a bot
    int32_t Team = 0;
    std::string CustomData;
};
// Deals people into a battle's teams. Those of one ticket stay together, in one team or in neighbouring ones of the
// same side; whoever comes alone fills up, then bots do.
std::vector<Seat> DealSeats(const GameMode& mode, const std::vector<std::vector<client::MatchPlayer>>& tickets);

// Tickets that could make a battle.
class BattleGroup {
  public:
    explicit BattleGroup(const GameMode& mode) : m_mode(mode) {}
    bool Add(Ticket& ticket); // false: there is no room for all of them
    const std::vector<Ticket*>& Tickets() const { return m_tickets; }
    int People() const { return m_people; }
    bool IsFull() const { return m_people == m_mode.People(); }
    int64_t Oldest() const; // when its first ticket was made; none: never

  private:
    const GameMode& m_mode;
    int m_people = 0;
    std::vector<Ticket*> m_tickets;
};

} // namespace tools
