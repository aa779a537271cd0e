#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "tools/server/accounts.h"
#include "tools/server/claims.h"
#include "tools/server/complaints.h"
#include "tools/server/referee.h"

namespace tools {

struct Services;
class MatchRoom;

// Nobody waits for his reward: he is paid by what his own game says, though nobody else may have seen it, but no more
// than such a battle can bring. Afterwards the referee looks whether it was true: he simulates a battle once for all
// who were paid for it, first where somebody got most. If it wasn't, he must give back what it has brought him more
// than the truth, whether he has lied or his game has lost its way. A battle that can't be simulated proves nothing,
// unless that takes far longer than any honest one: then he gets the least. When too many wait for that, all of them or
// those of one address, nobody is paid by his word.
class Audits {
  public:
    struct Payment {
        int32_t User = 0;
        const GameMode* Mode = nullptr;
        Ending End;
        Results Told;
        int32_t Value = 0;
        Account Before;     // his
        int32_t Tick = 0;   // of the battle, that he told of
        int64_t Number = 0; // they are looked at in no order
        int64_t Since = 0;
        std::string Address = {}; // his, when he was last in; empty: nobody minds
        int32_t Met = 0;          // what suits him, as he began
        int32_t Stars = 0;        // by which others were chosen for him since; see BotStrength
    };
    bool Add(MatchRoom& room, Payment payment); // false: nobody will look
    bool Hurry(int32_t user);                   // he wants to spend his reward; false: nothing of his is waiting
    bool IsWaiting(const MatchRoom& room) const { return m_waiting.contains(&room); } // as long as it is, it is needed
    bool IsWaiting(const MatchRoom& room, int32_t user) const;
    bool IsWaitingFor(int32_t user);                      // something that he was paid for
    std::set<int32_t> Ticks(const MatchRoom& room) const; // that somebody was paid for
    void Judge(Services& services, const MatchRoom& room, const Referee::Verdict& verdict);
    void GiveUp(Services& services, const MatchRoom& room); // nobody will look any more
    void GiveUpAll(Services& services);
    void Forget(const MatchRoom& room);
    // Often; false: nothing is left to look into. At the end of all battles several are looked into at once.
    bool Advance(Services& services, bool isEnd = false);
    struct {
        int True = 0, Untrue = 0, Unknown = 0;
    } Counts;

  private:
    // What waits, in bytes. Going through all of it takes long, so it is counted anew only now and then.
    struct Amount {
        size_t All = 0;
        std::unordered_map<std::string, size_t> OfAddress = {};
    };
    void CountAnew();
    void Judge(Services& services, const Payment& payment, const client::BattleResult& truth);
    int32_t PayAnew(Services& services, const Payment& payment, const Results& results);

    std::map<MatchRoom*, std::vector<Payment>, std::less<>> m_waiting;
    std::array<Amount, 2> m_amounts;           // of whoever has fought, and of novices
    std::unordered_map<int32_t, int> m_ofUser; // payments
    int64_t m_counted = 0;
    int64_t m_last = 0; // number
    Complaints m_complaints;
    std::set<const MatchRoom*> m_looksAt;
    std::unordered_map<std::string, int64_t> m_looked; // into whose battles, when
};

} // namespace tools
