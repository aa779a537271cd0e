#include "tools/server/audits.h"

#include <algorithm>
#include <string_view>
#include <tuple>

#include "common/log.h"
#include "tools/server/bot_strength.h"
#include "tools/server/match_room.h"
#include "tools/server/matchmaking.h"
#include "tools/server/services.h"
#include "tools/server/settlement.h"

namespace tools {

static constexpr size_t MostBytes = 400'000'000; // of novices, and of others
static constexpr size_t AccountSize = 20'000;    // no account has more;
static constexpr size_t LeastBattle = 60'000;    // some end as soon as they have begun, and take time all the same
static constexpr int MostOfUser = 30;            // whose later payments change with each of his lies
static constexpr int64_t CountPause = 100'000;   // microseconds
static constexpr size_t AddressPart = 16;        // an address has no more of that, once half of it is full
static constexpr int64_t Patience = 60'000'000;  // microseconds
static constexpr int64_t Remembered = 600'000'000;

static bool IsNovice(const Audits::Payment& each) { return each.Before.Fights < Account::Novice; }
// One person may have any number of accounts.
static std::string WhoIs(const Audits::Payment& each) {
    return each.Address.empty() ? std::to_string(each.User) : each.Address;
}

// The ticks that are kept for it have a limit of their own. They grow as long as a battle goes on: if they counted
// here, a few who say as much as they may would leave no room for others' payments.
static size_t NeedsOf(size_t payments) { return std::max(payments * AccountSize, LeastBattle); }
void Audits::CountAnew() {
    m_amounts = {};
    m_ofUser.clear();
    std::set<std::string_view> addresses;
    for (const auto& [room, payments] : m_waiting) {
        for (const bool isOfNovices : {false, true}) {
            addresses.clear();
            size_t count = 0;
            for (const Payment& each : payments)
                if (IsNovice(each) == isOfNovices) addresses.insert(each.Address), ++m_ofUser[each.User], ++count;
            if (count == 0) continue;
            Amount& amount = m_amounts[isOfNovices];
            amount.All += NeedsOf(count);
            for (std::string_view address : addresses) amount.OfAddress[std::string(address)] += NeedsOf(count);
        }
    }
}

bool Audits::Add(MatchRoom& room, Payment payment) {
    const int64_t now = ServerClock::Steady();
    if (now - m_counted > CountPause) m_counted = now, CountAnew();
    // A few addresses with many new accounts keep nobody else out.
    Amount& waits = m_amounts[IsNovice(payment)];
    const auto ofAddress = waits.OfAddress.find(payment.Address);
    const bool isTooMuchOfOne = waits.All > MostBytes / 2 && !payment.Address.empty() &&
                                ofAddress != waits.OfAddress.end() && ofAddress->second > MostBytes / AddressPart;
    if (waits.All > MostBytes || isTooMuchOfOne || m_ofUser[payment.User] >= MostOfUser) return false;
    if (!m_waiting.contains(&room)) { // all of many may come at the same moment
        const size_t needs = NeedsOf(1);
        waits.All += needs, waits.OfAddress[payment.Address] += needs;
    }
    ++m_ofUser[payment.User];
    payment.Number = ++m_last;
    payment.Since = now;
    m_waiting[&room].push_back(std::move(payment));
    return true;
}

bool Audits::Hurry(int32_t user) {
    if (!IsWaitingFor(user)) return false;
    bool isAny = false;
    for (auto& [room, payments] : m_waiting) {
        if (std::ranges::count(payments, user, &Payment::User) == 0) continue;
        isAny = true;
        payments.front().Since = 0; // he doesn't wait until the others have fought
    }
    return isAny;
}

bool Audits::IsWaitingFor(int32_t user) {
    const int64_t now = ServerClock::Steady();
    if (now - m_counted > CountPause) m_counted = now, CountAnew();
    const auto his = m_ofUser.find(user);
    return his != m_ofUser.end() && his->second > 0;
}
bool Audits::IsWaiting(const MatchRoom& room, int32_t user) const {
    const auto waiting = m_waiting.find(&room);
    return waiting != m_waiting.end() && std::ranges::count(waiting->second, user, &Payment::User) > 0;
}
std::set<int32_t> Audits::Ticks(const MatchRoom& room) const {
    std::set<int32_t> ticks;
    if (auto found = m_waiting.find(&room); found != m_waiting.end())
        for (const Payment& payment : found->second) ticks.insert(payment.Tick);
    return ticks;
}

void Audits::Forget(const MatchRoom& room) {
    if (auto found = m_waiting.find(&room); found != m_waiting.end()) m_waiting.erase(found), m_counted = 0;
    m_looksAt.erase(&room);
}

bool Audits::Advance(Services& services, bool isEnd) {
    if (m_waiting.empty() || (!m_looksAt.empty() && !isEnd)) return !m_waiting.empty();
    const int64_t now = ServerClock::Steady();
    MatchRoom* next = nullptr;
    std::pair<int64_t, int32_t> first; // whoever was looked into longest ago, and of those who got most
    for (const auto& [room, payments] : m_waiting) {
        if (m_looksAt.contains(room)) continue;
        // As long as the battle goes on there will soon be more to look at.
        if (!isEnd && room->IsFought() && now - payments.front().Since < Patience) continue;
        for (const Payment& each : payments) {
            const auto looked = m_looked.find(WhoIs(each));
            const std::pair turn(looked == m_looked.end() ? 0 : looked->second, -each.Value);
            if (!next || turn < first) next = room, first = turn;
        }
    }
    if (!next) return true;
    const bool isAsked = next->LookInto([this, next, &services, last = m_last](const Referee::Verdict*) {
        m_looksAt.erase(next);
        if (services.Referee.HasFailed()) return GiveUp(services, *next);
        auto found = m_waiting.find(next);
        if (found == m_waiting.end()) return;
        // Whatever he hasn't said waits behind the others: he may have been too slow.
        auto isUnsaid = [last](const Payment& each) { return each.Number <= last; };
        Counts.Unknown +=
            int(std::erase_if(found->second, [&](const Payment& each) { return isUnsaid(each) && each.Value == 0; }));
        for (Payment& payment : found->second)
            if (isUnsaid(payment)) payment.Value /= 8;
        if (found->second.empty()) m_waiting.erase(found);
    });
    if (!isAsked) return true;
    m_looksAt.insert(next);
    std::erase_if(m_looked, [now](const auto& each) { return now - each.second > Remembered; });
    if (const auto found = m_waiting.find(next); found != m_waiting.end())
        for (const Payment& each : found->second) m_looked[WhoIs(each)] = now;
    return true;
}

void Audits::Judge(Services& services, const MatchRoom& room, const Referee::Verdict& verdict) {
    auto found = m_waiting.find(&room);
    if (found == m_waiting.end()) return;
    std::vector<Payment> others, judged;
    for (Payment& payment : found->second) {
        const bool isKnown = std::ranges::count(verdict.Results, payment.Tick, &client::BattleResult::Tick) > 0;
        (isKnown ? judged : others).push_back(std::move(payment));
    }
    others.empty() ? void(m_waiting.erase(found)) : void(found->second = std::move(others));
    m_counted = 0; // there is more room
    for (const Payment& payment : judged)
        Judge(services, payment, *std::ranges::find(verdict.Results, payment.Tick, &client::BattleResult::Tick));
}

void Audits::Judge(Services& services, const Payment& payment, const client::BattleResult& result) {
    Account* account = services.Accounts.Find(payment.User);
    if (!account) return;
    Results truth = ByPlayer(result);
    Ending end = payment.End;
    end.HasLeft |= end.IsOver && !result.IsEnd; // he said that it was
    end.IsOver = result.IsEnd;
    const bool wasMissed = WasMissed(*payment.Mode, truth, payment.User, end);
    wasMissed ? services.Tickets->Missed(payment.User) : services.Tickets->Played(payment.User);
    account->Fights += HasFought(truth, payment.User); // nobody's own word
    services.Accounts.Touch(payment.User);
    Results bounded = truth; // as he was paid at once,
    Bound(*payment.Mode, bounded, payment.User, payment.Tick);
    constexpr int32_t LongAfter = 30 * 3600; // or when nobody knew how quick he was
    Bound(*payment.Mode, truth, payment.User, LongAfter);
    for (Results* each : {&truth, &bounded}) Place(*payment.Mode, *each, payment.User, end);
    if (IsSame(truth, payment.Told, payment.User) || IsSame(bounded, payment.Told, payment.User)) {
        // He gets as much, but a battle that he has ended himself doesn't tell how he fights.
        if (wasMissed)
            BotStrength::Correct(*account, payment.Met, payment.Mode->HasSides(), BotStrength::Missed, payment.Stars);
        return void(++Counts.True);
    }
    ++Counts.Untrue;
    m_complaints.Add("User {0} was paid for what he hasn't done: that is taken back.", payment.User);
    const int32_t stars = PayAnew(services, payment, bounded); // no more than for the truth
    const bool isToldOf = !wasMissed && TellsHowHeFights(*payment.Mode, bounded, payment.User, end);
    BotStrength::Correct(*account, payment.Met, payment.Mode->HasSides(), isToldOf ? stars : BotStrength::Missed,
                         payment.Stars);
}

void Audits::GiveUp(Services& services, const MatchRoom& room) {
    const auto waiting = m_waiting.find(&room);
    if (waiting == m_waiting.end()) return;
    const auto found = m_waiting.extract(waiting);
    Counts.Unknown += int(found.mapped().size());
    for (const Payment& payment : found.mapped()) {
        m_complaints.Add("Nobody can tell what user {0} has done: he gets the least.", payment.User);
        PayAnew(services, payment, LeastOf(*payment.Mode, payment.Told, payment.User, payment.End));
    }
}

void Audits::GiveUpAll(Services& services) {
    while (!m_waiting.empty()) GiveUp(services, *m_waiting.begin()->first);
}

int32_t Audits::PayAnew(Services& services, const Payment& payment, const Results& results) {
    Account* account = services.Accounts.Find(payment.User);
    if (!account) return 0;
    auto pay = [&](Account& each) {
        return SettleAnew(services, *payment.Mode, each, payment.Before, payment.Told, results).Stars;
    };
    for (auto& [room, payments] : m_waiting)
        for (Payment& each : payments) { // so he should have come to his later battles,
            if (each.User != payment.User || each.Number <= payment.Number) continue;
            Profile& then = each.Before.Data;
            auto chests = std::tuple(then.Chests, then.Result.ChestExp, then.Result.ChestIsFull);
            pay(each.Before);
            std::tie(then.Chests, then.Result.ChestExp, then.Result.ChestIsFull) = std::move(chests); // with this room
        }
    return pay(*account);
}

} // namespace tools
