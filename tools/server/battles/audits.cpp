#include "tools/server/battles/audits.h"

#include <algorithm>

#include "tools/server/battles/match_room.h"

namespace tools {

client::SettlePlayerPacket Audits::Pay(Services& services, Account& account, Payment payment) {
    const int32_t user = account.Data.UserId;
    if (payment.Room || IsUnsure(user)) {
        Unsure& his = m_unsure.try_emplace(user, Unsure{account}).first->second;
        his.Payments.push_back(payment);
        his.Since = ServerClock::Steady();
    }
    return Settle(services, payment, account);
}

void Audits::Give(Account& account, const std::function<void(Profile&)>& gift) {
    gift(account.Data);
    if (const auto his = m_unsure.find(account.Data.UserId); his != m_unsure.end()) gift(his->second.Before.Data);
}

bool Audits::HoldsBack(int32_t user) {
    constexpr int64_t Patience = 5'000'000; // microseconds; the game asks again for ten seconds
    const auto his = m_unsure.find(user);
    if (his == m_unsure.end()) return false;
    if (ServerClock::Steady() - his->second.Since < Patience) return true;
    m_unsure.erase(his);
    return false;
}

std::set<int32_t> Audits::Ticks(const MatchRoom& room) const {
    std::set<int32_t> ticks;
    for (const int32_t user : room.Invited())
        if (const auto his = m_unsure.find(user); his != m_unsure.end())
            for (const Payment& each : his->second.Payments)
                if (each.Room == &room) ticks.insert(each.Tick);
    return ticks;
}

void Audits::Judge(Services& services, const MatchRoom& room, const Referee::Verdict* verdict) {
    for (const int32_t user : room.Invited()) {
        const auto his = m_unsure.find(user);
        if (his == m_unsure.end()) continue;
        auto& [before, payments, since] = his->second;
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
            Account anew = before;
            for (const Payment& each : payments) Reward(services, each, anew);
            TakeWon(services, *account, std::move(anew));
        }
        for (; !payments.empty() && !payments.front().Room; payments.erase(payments.begin()))
            Reward(services, payments.front(), before);
        if (payments.empty()) m_unsure.erase(his);
    }
}

} // namespace tools
