#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/net/packets/service_records.h"
#include "tools/server/tables.h"
#include "tools/server/waiting.h"

namespace tools {

inline constexpr const char* Nowhere = "nowhere"; // the address of who isn't in the lobby

// Somebody who searches for a battle, or friends who do so together.
struct Ticket {
    int32_t Owner = 0;
    std::vector<client::MatchPlayer> Players;
    std::string Queue;
    int32_t Version = 0;
    bool IsComplete = false; // waits for nobody else
    bool IsAside = false;    // in no queue, as long as nobody asks how it goes
    bool IsDoubtful = false; // half of them, or the host, didn't come to their last battle
    int64_t Created = 0, Ended = 0;
    client::MatchTicketState State = client::MatchTicketState::Matching;
    std::shared_ptr<WaitingTicket> Told; // meanwhile
    int32_t Port = 0;
    int64_t Number = 0;  // who came first
    std::string Address; // empty: nobody minds
    bool IsNew = false;  // one of them has hardly fought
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

// Tickets that could make a battle. One person may have any number of accounts: of an address only a third of a
// battle's people come into one with others, and until they have fought some no more than three. Where all fight alone
// it is one: else a few addresses hunt the others together.
class BattleGroup {
  public:
    enum class Answer { In, NoRoom, TooManyNeighbours };

    BattleGroup(const GameMode& mode, bool isForNeighbours) : m_mode(mode), m_isForNeighbours(isForNeighbours) {}

    Answer Add(Ticket& ticket);
    const std::vector<Ticket*>& Tickets() const { return m_tickets; }
    int People() const { return m_people; }
    bool IsFull() const { return m_people == m_mode.People(); }
    // A few addresses alone haven't filled it. Else they could leave one place free in each battle, and begin it with
    // whoever comes next.
    bool IsMixed() const;
    int64_t Oldest() const; // when its first ticket was made; none: never

  private:
    struct Crowd {
        int People = 0, New = 0;
    };
    bool HasRoomFor(int size) const;

    const GameMode& m_mode;
    const bool m_isForNeighbours; // any number may come from one address
    int m_people = 0;
    std::vector<Ticket*> m_tickets;
    std::map<std::string, Crowd> m_crowds; // by address
};

} // namespace tools
