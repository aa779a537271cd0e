#include "server/battles/audits.h"

#include <algorithm>
#include <utility>

#include "server/battles/match_room.h"

namespace server {

// What was true of it, as far as the verdict tells; nothing if it was asked about something else.
static std::optional<Results> Truth(const Audits::Payment& payment, int32_t user, const Referee::Verdict* verdict) {
    if (!verdict) return payment.Counted;
    const auto found = std::ranges::find(verdict->Results, payment.Tick, &wire::BattleResult::Tick);
    if (found == verdict->Results.end()) return std::nullopt; // he was paid since
    Results results = ByPlayer(*found);
    Place(*payment.Mode, results, user, payment.HasLeft && !found->IsEnd);
    return results;
}

void Audits::Pay(Services& services, Account& account, Payment payment, const Tell& tell) {
    const int32_t user = account.Data.UserId;
    if (payment.IsOwed) return m_debts[payment.Room].push_back({user, std::move(payment), tell});
    payment.Before = account;
    if (payment.Room || IsUnsure(user)) m_unsure[user].push_back(payment);
    tell(Settle(services, payment, account));
}

void Audits::Give(Account& account, const std::function<void(Profile&)>& gift) {
    gift(account.Data);
    if (const auto his = m_unsure.find(account.Data.UserId); his != m_unsure.end())
        for (Payment& each : his->second) gift(each.Before.Data);
}

std::set<int32_t> Audits::Ticks(const MatchRoom& room) const {
    std::set<int32_t> ticks;
    for (const int32_t user : room.Invited())
        if (const auto his = m_unsure.find(user); his != m_unsure.end())
            for (const Payment& each : his->second)
                if (each.Room == &room) ticks.insert(each.Tick);
    if (const auto owed = m_debts.find(&room); owed != m_debts.end())
        for (const Debt& each : owed->second) ticks.insert(each.Owed.Tick);
    return ticks;
}

void Audits::Judge(Services& services, const MatchRoom& room, const Referee::Verdict* verdict) {
    PayDebts(services, room, verdict);
    for (const int32_t user : room.Invited()) {
        const auto his = m_unsure.find(user);
        if (his == m_unsure.end()) continue;
        std::vector<Payment>& payments = his->second;
        const auto payment = std::ranges::find(payments, &room, &Payment::Room);
        if (payment == payments.end()) continue;
        std::optional<Results> results = Truth(*payment, user, verdict);
        if (!results) continue;
        payment->Room = nullptr;
        const bool isTrue = IsSame(*results, payment->Counted, user);
        ++(!verdict ? Counts.Unknown : isTrue ? Counts.True : Counts.Untrue);
        if (Account* account = services.Accounts.Find(user); account && !isTrue) {
            m_log.Warn("What user {0} was paid for wasn't so: it is counted again.", user);
            payment->Counted = std::move(*results);
            Account anew = payment->Before;
            for (auto each = payment; each != payments.end(); ++each) {
                each->Before = anew;
                Reward(services, *each, anew);
            }
            TakeWon(services, *account, std::move(anew));
        }
        payments.erase(payments.begin(), std::ranges::find_if(payments, &Payment::Room));
        if (payments.empty()) m_unsure.erase(his);
    }
}

void Audits::PayDebts(Services& services, const MatchRoom& room, const Referee::Verdict* verdict) {
    auto owed = m_debts.extract(&room);
    if (!owed) return;
    for (Debt& debt : owed.mapped()) {
        Account* account = services.Accounts.Find(debt.User);
        std::optional<Results> results = Truth(debt.Owed, debt.User, verdict);
        if (!results) {
            m_debts[&room].push_back(std::move(debt));
        } else if (account) {
            debt.Owed.Counted = std::move(*results);
            debt.Owed.Room = nullptr, debt.Owed.IsOwed = false;
            Pay(services, *account, std::move(debt.Owed), debt.Paid);
        }
    }
}

} // namespace server
