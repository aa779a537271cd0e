#include "server/battles/audits.h"

#include <algorithm>
#include <utility>

#include "server/battles/match_room.h"

namespace server {

// The true results for a payment; nothing if the verdict doesn't cover its tick.
static std::optional<Results> Truth(const Audits::Payment& payment, int32_t user, const Referee::Verdict* verdict) {
    if (!verdict) return payment.Counted;
    const auto found = std::ranges::find(verdict->Results, payment.Tick, &wire::BattleResult::Tick);
    if (found == verdict->Results.end()) return std::nullopt; // paid after the referee was asked
    Results results = ByPlayer(*found);
    Place(*payment.Mode, results, user, payment.HasLeft && !found->IsEnd);
    return results;
}

void Audits::Pay(Services& services, Account& account, Payment payment, const Tell& tell) {
    const int32_t user = account.Data.UserId;
    if (payment.IsOwed) return m_deferred[payment.Room].push_back({user, std::move(payment), tell});
    payment.Before = account;
    if (payment.Room || IsUnsure(user)) m_unverified[user].push_back(payment);
    tell(Settle(services, payment, account));
}

void Audits::Give(Account& account, const std::function<void(Profile&)>& gift) {
    gift(account.Data);
    if (const auto found = m_unverified.find(account.Data.UserId); found != m_unverified.end())
        for (Payment& each : found->second) gift(each.Before.Data);
}

std::set<int32_t> Audits::Ticks(const MatchRoom& room) const {
    std::set<int32_t> ticks;
    for (const int32_t user : room.Invited())
        if (const auto found = m_unverified.find(user); found != m_unverified.end())
            for (const Payment& each : found->second)
                if (each.Room == &room) ticks.insert(each.Tick);
    if (const auto owed = m_deferred.find(&room); owed != m_deferred.end())
        for (const Deferred& each : owed->second) ticks.insert(each.Owed.Tick);
    return ticks;
}

void Audits::Judge(Services& services, const MatchRoom& room, const Referee::Verdict* verdict) {
    PayDeferred(services, room, verdict);
    for (const int32_t user : room.Invited()) {
        const auto found = m_unverified.find(user);
        if (found == m_unverified.end()) continue;
        std::vector<Payment>& payments = found->second;
        const auto payment = std::ranges::find(payments, &room, &Payment::Room);
        if (payment == payments.end()) continue;
        std::optional<Results> results = Truth(*payment, user, verdict);
        if (!results) continue;
        payment->Room = nullptr;
        const bool isTrue = IsSame(*results, payment->Counted, user);
        ++(!verdict ? Counts.Unknown : isTrue ? Counts.True : Counts.Untrue);
        if (Account* account = services.Accounts.Find(user); account && !isTrue) {
            m_log.Warn("User {0} was paid by a wrong battle result: the account is corrected.", user);
            payment->Counted = std::move(*results);
            Account anew = payment->Before;
            for (auto each = payment; each != payments.end(); ++each) {
                each->Before = anew;
                Reward(services, *each, anew);
            }
            TakeWon(services, *account, std::move(anew));
        }
        payments.erase(payments.begin(), std::ranges::find_if(payments, &Payment::Room));
        if (payments.empty()) m_unverified.erase(found);
    }
}

void Audits::PayDeferred(Services& services, const MatchRoom& room, const Referee::Verdict* verdict) {
    auto owed = m_deferred.extract(&room);
    if (!owed) return;
    for (Deferred& entry : owed.mapped()) {
        Account* account = services.Accounts.Find(entry.User);
        std::optional<Results> results = Truth(entry.Owed, entry.User, verdict);
        if (!results) {
            m_deferred[&room].push_back(std::move(entry));
        } else if (account) {
            entry.Owed.Counted = std::move(*results);
            entry.Owed.Room = nullptr, entry.Owed.IsOwed = false;
            Pay(services, *account, std::move(entry.Owed), entry.Paid);
        }
    }
}

} // namespace server
