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

// Anti-cheat: rewards are paid at once, by the result that the player's own client reports, and verified afterwards by
// the referee's simulation. If the result was wrong, the account gets back its state from before the payment, and all
// later payments are counted again. Without a verdict the payment stays. A client that has disconnected can't report
// how the battle ended: its player is paid once, by the referee's result.
class Audits {
  public:
    struct Payment : Fight {
        const MatchRoom* Room = nullptr; // the battle to verify; null: verified
        int32_t Tick = 0;                // whose state the referee verifies
        bool HasLeft = false;            // left early, or reported that the battle was over
        bool IsOwed = false;             // paid only after the referee's verdict
        Account Before = {};             // the account without this payment
    };
    using Tell = std::function<void(wire::SettlePlayerPacket)>; // called with the settlement as soon as it is paid
    void Pay(Services& services, Account& account, Payment payment, const Tell& tell);
    std::set<int32_t> Ticks(const MatchRoom& room) const; // that the referee has to verify
    // Corrects or confirms the payments of this battle. Without a verdict (null) they stay.
    void Judge(Services& services, const MatchRoom& room, const Referee::Verdict* verdict);
    bool IsUnsure(int32_t user) const { return m_unverified.contains(user); } // has payments that aren't verified
    // Gives a reward that doesn't depend on battles, and stays when payments are corrected.
    void Give(Account& account, const std::function<void(Profile&)>& gift);
    struct {
        int True = 0, Untrue = 0, Unknown = 0;
    } Counts;

  private:
    struct Deferred {
        int32_t User = 0;
        Payment Owed;
        Tell Paid;
    };
    void PayDeferred(Services& services, const MatchRoom& room, const Referee::Verdict* verdict);
    // By user: the oldest unverified payment and all later ones.
    std::unordered_map<int32_t, std::vector<Payment>> m_unverified;
    std::unordered_map<const MatchRoom*, std::vector<Deferred>> m_deferred;
    ThrottledLog m_log;
};

} // namespace server
