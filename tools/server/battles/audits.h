#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "tools/server/base/complaints.h"
#include "tools/server/base/turns.h"
#include "tools/server/battles/referee.h"
#include "tools/server/people/accounts.h"
#include "tools/server/prizes/claims.h"

namespace tools {

struct Services;
class MatchRoom;

// Nobody waits for his reward: he is paid by what his own game says, though nobody else may have seen it, and can't
// spend it yet. Afterwards the referee looks whether it was true: he simulates a battle once for all
// who were paid for it, first where somebody got most. If it wasn't, he must give back what it has brought him more
// than the truth, whether he has lied or his game has lost its way. A battle that can't be simulated proves nothing,
// unless that takes far longer than any honest one: then he gets the least, as when too many wait for that.
class Audits {
  public:
    struct Payment {
        int32_t User = 0;
        const GameMode* Mode = nullptr;
        Ending End;
        int32_t Tick = 0; // of the battle, that he told of
        int32_t Value = 0;
        int64_t Number = 0; // they are looked at in no order
        int64_t Since = 0;
        std::string Address = {}; // his, when he was last in
        int32_t Met = 0;          // what suits him, as he began
        int32_t Stars = 0;        // by which others were chosen for him since; see BotStrength
    };
    Payment* Add(MatchRoom& room, Payment payment); // null: nobody will look
    // For a payment, or for what is known: that comes again, too, when something before it wasn't true.
    client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account,
                                      const Results& results, const Payment* payment);
    bool Hurry(int32_t user); // he wants to spend his reward; false: nothing of his is waiting
    bool IsWaiting(const MatchRoom& room) const { return m_waiting.contains(&room); } // as long as it is, it is needed
    bool IsWaitingFor(int32_t user) const { return m_unsure.contains(user); }         // something that he was paid for
    std::set<int32_t> Ticks(const MatchRoom& room) const;                             // that somebody was paid for
    void Judge(Services& services, const MatchRoom& room, const Referee::Verdict& verdict);
    void GiveUp(Services& services, const MatchRoom& room); // nobody will look any more
    void GiveUpAll(Services& services);
    void Forget(Services& services, const MatchRoom& room);
    // Often; false: nothing is left to look into. At the end of all battles several are looked into at once.
    bool Advance(Services& services, bool isEnd = false);
    struct {
        int True = 0, Untrue = 0, Unknown = 0;
    } Counts;

  private:
    void Judge(Services& services, const Payment& payment, const client::BattleResult& truth);
    const Results* ToldIn(const Payment& payment) const; // null: nobody knows any more
    // His stars for it, if it is another truth than he told.
    int32_t Close(Services& services, const Payment& payment, const Results* truth = nullptr);

    struct Told : Fight {
        int64_t Number = 0; // of the payment; 0: it is true
        int32_t AvatarId = 0;
    };
    struct Unsure {
        Account Before; // the first of these
        std::vector<Told> Fights;
    };
    std::unordered_map<int32_t, Unsure> m_unsure; // by user

    std::map<MatchRoom*, std::vector<Payment>, std::less<>> m_waiting;
    int m_count = 0;                             // of all payments that wait,
    std::unordered_map<std::string, int> m_from; // and by address
    int64_t m_last = 0;                          // number
    Complaints m_complaints;
    std::set<const MatchRoom*> m_looksAt;
    Turns<std::string> m_turns; // of addresses
};

} // namespace tools
