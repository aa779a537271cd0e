#pragma once
#include <cstdint>
#include <functional>
#include <set>
#include <unordered_map>
#include <vector>

#include "server/base/throttled_log.h"
#include "server/battles/referee.h"
#include "server/prizes/settlement.h"

namespace server {

class MatchRoom;

// Nobody who is there waits for his reward: he is paid by what his own game says, and may spend it. Afterwards the
// referee simulates the battle. If it wasn't so, whether he has lied or his game has lost its way, he has again what he
// had before it, and all that he was paid for since is counted again. Where nobody can tell he keeps what he has.
// Whose game is gone can't tell how it has ended for him: he is paid once, by what the referee finds.
class Audits {
  public:
    struct Payment : Fight {
        const MatchRoom* Room = nullptr; // in which the referee will look; null: it is true
        int32_t Tick = 0;                // at which he will
        bool HasLeft = false;            // or he says that all was over
        bool IsOwed = false;             // until the referee has looked
        Account Before = {};             // he, without it
    };
    using Tell = std::function<void(wire::SettlePlayerPacket)>; // what he has got, as soon as he has it
    void Pay(Services& services, Account& account, Payment payment, const Tell& tell);
    std::set<int32_t> Ticks(const MatchRoom& room) const;                                   // at which he will look
    void Judge(Services& services, const MatchRoom& room, const Referee::Verdict* verdict); // null: nobody can tell
    bool IsUnsure(int32_t user) const { return m_unsure.contains(user); } // whether all was true that he was paid for
    // What he gets for something else is his, whatever the referee finds.
    void Give(Account& account, const std::function<void(Profile&)>& gift);
    struct {
        int True = 0, Untrue = 0, Unknown = 0;
    } Counts;

  private:
    struct Debt {
        int32_t User = 0;
        Payment Owed;
        Tell Paid;
    };
    void PayDebts(Services& services, const MatchRoom& room, const Referee::Verdict* verdict);
    std::unordered_map<int32_t, std::vector<Payment>> m_unsure; // by user: the first one is, and all since
    std::unordered_map<const MatchRoom*, std::vector<Debt>> m_debts;
    ThrottledLog m_log;
};

} // namespace server
