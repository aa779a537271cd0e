#include "tools/server/audits.h"

#include <algorithm>
#include <memory>

#include "common/log.h"
#include "tools/server/services.h"
#include "tools/server/settlement.h"

namespace tools {

static constexpr size_t MostBytes = 256'000'000;   // that wait: a battle has up to some megabytes,
static constexpr size_t AccountSize = 20'000;      // and an account no more than this
static constexpr int64_t LongestWait = 20'000'000; // microseconds

// What others have to do with, what he is called, and whom he meets for having won stays as it is now.
static void PutBack(Account& account, Account before) {
    Profile &now = account.Data, &then = before.Data;
    then.UserName = now.UserName;
    then.Friends = now.Friends, then.Met = now.Met, then.SquadId = now.SquadId;
    before.FriendRequests = account.FriendRequests;
    before.AllowFriendRequests = account.AllowFriendRequests;
    before.AllowTeamInvitations = account.AllowTeamInvitations;
    before.OfflineSince = account.OfflineSince, before.IsGuest = account.IsGuest;
    before.BotStrength = account.BotStrength, before.SideStrength = account.SideStrength;
    account = std::move(before);
}

bool Audits::Add(Payment payment) {
    size_t bytes = payment.Battle.size();
    for (const Payment& each : m_waiting) bytes += each.Battle.size() + AccountSize;
    if (bytes > MostBytes) return false;
    payment.Number = ++m_last;
    m_waiting.push_back(std::move(payment));
    return true;
}

void Audits::Advance(Services& services) {
    // Whoever keeps the referee busy all the time with disputes doesn't get out of it either.
    const bool isTime = services.Referee.IsIdle() || ServerClock::Steady() - m_asked > LongestWait;
    if (m_waiting.empty() || m_isAsking || !isTime) return;
    m_asked = ServerClock::Steady();
    const auto most = std::ranges::max_element(m_waiting, {}, &Payment::Value);
    const auto payment = std::make_shared<Payment>(std::move(*most));
    if (most != m_waiting.end() - 1) *most = std::move(m_waiting.back());
    m_waiting.pop_back();
    auto tell = [this, &services, payment](const Referee::Verdict* verdict) {
        m_isAsking = false;
        if (!verdict && payment->Value > 0) { // he may have been too slow: again, but behind the others
            payment->Value /= 8;
            return m_waiting.push_back(std::move(*payment));
        }
        Judge(services, *payment, verdict);
    };
    m_isAsking = services.Referee.Ask({this, payment->Tick, [payment] { return payment->Battle; }, tell});
    if (!m_isAsking) m_waiting.push_back(std::move(*payment));
}

void Audits::Judge(Services& services, const Payment& payment, const Referee::Verdict* verdict) {
    if (!verdict) return void(++Counts.Unknown);
    Account* account = services.Accounts.Find(payment.User);
    if (!account) return;
    Results truth = ByPlayer(verdict->Result);
    Ending end = payment.End;
    end.IsOver = verdict->Result.IsEnd;
    Place(*payment.Mode, truth, payment.User, end);
    if (IsSame(truth, payment.Told, payment.User)) return void(++Counts.True);
    ++Counts.Untrue;
    common::SimLog::Warn("User {0} was paid for what he hasn't done: that is taken back.", payment.User);
    PutBack(*account, payment.Before);
    Settle(services, *payment.Mode, *account, truth);
    std::erase_if(m_waiting, [&](const Payment& each) { // those rewards have gone with it
        return each.User == payment.User && each.Number > payment.Number;
    });
}

} // namespace tools
