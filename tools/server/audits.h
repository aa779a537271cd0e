#pragma once
#include <cstdint>
#include <vector>

#include "tools/server/accounts.h"
#include "tools/server/claims.h"
#include "tools/server/referee.h"

namespace tools {

struct Services;

// Nobody waits for his reward: he is paid by what his own game says, though nobody else may have seen it, but no more
// than such a battle can bring. Afterwards the referee looks whether it was true, first where it brought most. If it
// wasn't, the account is again as it was before that battle, and gets what the battle has really brought, whether he
// has lied or his game has lost its way. A battle that can't be simulated proves nothing. When too many wait for that,
// nobody is paid by his word.
class Audits {
  public:
    struct Payment {
        int32_t User = 0;
        const GameMode* Mode = nullptr;
        Ending End;
        Results Told;
        int32_t Value = 0;
        Account Before; // his
        int32_t Tick = 0;
        Block Battle;       // up to there, as the referee reads it
        int64_t Number = 0; // they are looked at in no order
    };
    bool Add(Payment payment);        // false: nobody will look
    void Advance(Services& services); // often
    struct {
        int True = 0, Untrue = 0, Unknown = 0;
    } Counts;

  private:
    void Judge(Services& services, const Payment& payment, const Referee::Verdict* verdict);

    std::vector<Payment> m_waiting;
    int64_t m_last = 0, m_asked = 0; // number; microseconds
    bool m_isAsking = false;
};

} // namespace tools
