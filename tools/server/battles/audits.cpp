#include "tools/server/battles/audits.h"

#include <algorithm>

#include "tools/server/battles/match_room.h"

namespace tools {

client::SettlePlayerPacket Audits::Pay(Services& services, Account& account, Payment payment) {
    const int32_t user = account.Data.UserId;
    payment.Before = account;
    if (payment.Room || IsUnsure(user)) m_unsure[user].push_back(payment);
    return Settle(services, payment, account);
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
    return ticks;
}

void Audits::Judge(Services& services, const MatchRoom& room, const Referee::Verdict* verdict) {
    for (const int32_t user : room.Invited()) {
        const auto his = m_unsure.find(user);
        if (his == m_unsure.end()) continue;
        std::vector<Payment>& payments = his->second;
        const auto payment = std::ranges::find(payments, &room, &Payment::Room);
        if (payment == payments.end()) continue;
        const client::BattleResult* truth = nullptr;
        if (verdict) {
            const auto found = std::ranges::find(verdict->Results, payment->Tick, &client::BattleResult::Tick);
            if (found == verdict->Results.end()) continue; // he was paid since
            truth = &*found;
        }
        payment->Room = nullptr;
        Results results = truth ? ByPlayer(*truth) : payment->Counted;
        if (truth) Place(*payment->Mode, results, user, payment->HasLeft && !truth->IsEnd);
        const bool isTrue = IsSame(results, payment->Counted, user);
        ++(!truth ? Counts.Unknown : isTrue ? Counts.True : Counts.Untrue);
        if (Account* account = services.Accounts.Find(user); account && !isTrue) {
            m_complaints.Add("What user {0} was paid for wasn't so: it is counted again.", user);
            payment->Counted = std::move(results);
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

} // namespace tools
