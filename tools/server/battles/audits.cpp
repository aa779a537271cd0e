#include "tools/server/battles/audits.h"

#include <algorithm>

#include "common/log.h"
#include "tools/server/battles/match_room.h"
#include "tools/server/battles/matchmaking.h"
#include "tools/server/people/services.h"
#include "tools/server/prizes/bot_strength.h"

namespace tools {

static constexpr int MostWaiting = 20'000; // payments; and once there are half as many,
static constexpr int MostFrom = 1000;      // of an address: somebody may have hundreds of guests, each in a battle
static constexpr size_t MostOfUser = 30;
static constexpr int64_t Patience = 60'000'000; // microseconds

Audits::Payment* Audits::Add(MatchRoom& room, Payment payment) {
    const auto his = m_unsure.find(payment.User);
    const auto from = m_from.find(payment.Address);
    const bool isFull =
        m_count >= MostWaiting || (m_count > MostWaiting / 2 && from != m_from.end() && from->second >= MostFrom);
    if (isFull || (his != m_unsure.end() && his->second.Fights.size() >= MostOfUser)) return nullptr;
    ++m_count, ++m_from[payment.Address];
    payment.Number = ++m_last;
    payment.Since = ServerClock::Steady();
    return &m_waiting[&room].emplace_back(std::move(payment));
}

client::SettlePlayerPacket Audits::Settle(Services& services, const GameMode& mode, Account& account,
                                          const Results& results, const Payment* payment) {
    const int32_t user = account.Data.UserId;
    if (payment || m_unsure.contains(user)) {
        Unsure& his = m_unsure.try_emplace(user, Unsure{account, {}}).first->second;
        his.Fights.push_back(
            {{&mode, results, services.Clock.Now()}, payment ? payment->Number : 0, account.Data.AvatarId});
    }
    return tools::Settle(services, mode, account, results);
}

bool Audits::Hurry(int32_t user) {
    if (!IsWaitingFor(user)) return false;
    for (auto& [room, payments] : m_waiting) // he doesn't wait until the others have fought
        if (std::ranges::count(payments, user, &Payment::User) > 0) payments.front().Since = 0;
    return true;
}

std::set<int32_t> Audits::Ticks(const MatchRoom& room) const {
    std::set<int32_t> ticks;
    if (auto found = m_waiting.find(&room); found != m_waiting.end())
        for (const Payment& payment : found->second) ticks.insert(payment.Tick);
    return ticks;
}

void Audits::Forget(Services& services, const MatchRoom& room) {
    if (auto found = m_waiting.find(&room); found != m_waiting.end()) {
        for (const Payment& each : found->second) Close(services, each);
        m_waiting.erase(found);
    }
    m_looksAt.erase(&room);
}

bool Audits::Advance(Services& services, bool isEnd) {
    if (m_waiting.empty() || (!m_looksAt.empty() && !isEnd)) return !m_waiting.empty();
    const int64_t now = ServerClock::Steady();
    MatchRoom* next = nullptr;
    std::pair<int64_t, int32_t> first; // of whose address fewest were looked into, and who got most
    for (const auto& [room, payments] : m_waiting) {
        if (m_looksAt.contains(room)) continue;
        // As long as the battle goes on there will soon be more to look at.
        if (!isEnd && room->IsFought() && now - payments.front().Since < Patience) continue;
        for (const Payment& each : payments) {
            const std::pair turn(m_turns.Of(each.Address), -each.Value);
            if (!next || turn < first) next = room, first = turn;
        }
    }
    if (!next) return true;
    const bool isAsked = next->LookInto([this, next, &services, last = m_last](const Referee::Verdict*) {
        m_looksAt.erase(next);
        if (services.Referee->HasFailed()) return GiveUp(services, *next);
        auto found = m_waiting.find(next);
        if (found == m_waiting.end()) return;
        // Whatever he hasn't said waits behind the others: he may have been too slow.
        auto isUnsaid = [last](const Payment& each) { return each.Number <= last; };
        Counts.Unknown += int(std::erase_if(found->second, [&](const Payment& each) {
            const bool isOver = isUnsaid(each) && each.Value == 0;
            if (isOver) Close(services, each);
            return isOver;
        }));
        for (Payment& payment : found->second)
            if (isUnsaid(payment)) payment.Value /= 8;
        if (found->second.empty()) m_waiting.erase(found);
    });
    if (!isAsked) return true;
    m_looksAt.insert(next);
    if (const auto found = m_waiting.find(next); found != m_waiting.end())
        for (const Payment& each : found->second) m_turns.Take(each.Address);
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
    Place(*payment.Mode, truth, payment.User, end);
    const Results* told = ToldIn(payment);
    if (!told || IsSame(truth, *told, payment.User)) {
        Close(services, payment);
        // He gets as much, but a battle that he has ended himself doesn't tell how he fights.
        if (wasMissed)
            BotStrength::Correct(*account, payment.Met, payment.Mode->HasSides(), BotStrength::Missed, payment.Stars);
        return void(++Counts.True);
    }
    ++Counts.Untrue;
    m_complaints.Add("User {0} was paid for what he hasn't done: that is taken back.", payment.User);
    const int32_t stars = Close(services, payment, &truth);
    const bool isToldOf = !wasMissed && TellsHowHeFights(*payment.Mode, truth, payment.User, end);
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
        const Results* told = ToldIn(payment);
        const Results least = told ? LeastOf(*payment.Mode, *told, payment.User, payment.End) : Results();
        Close(services, payment, &least);
    }
}

void Audits::GiveUpAll(Services& services) {
    while (!m_waiting.empty()) GiveUp(services, *m_waiting.begin()->first);
}

const Results* Audits::ToldIn(const Payment& payment) const {
    const auto his = m_unsure.find(payment.User);
    if (his == m_unsure.end()) return nullptr;
    const auto told = std::ranges::find(his->second.Fights, payment.Number, &Told::Number);
    return told == his->second.Fights.end() ? nullptr : &told->Counted;
}

int32_t Audits::Close(Services& services, const Payment& payment, const Results* truth) {
    --m_count;
    if (auto from = m_from.find(payment.Address); --from->second == 0) m_from.erase(from);
    const auto found = m_unsure.find(payment.User);
    if (found == m_unsure.end()) return 0;
    auto& [before, fights] = found->second;
    auto reward = [&services](Account& account, const Told& fight) {
        account.Data.AvatarId = fight.AvatarId;
        return Reward(services, fight, account).Stars;
    };
    int32_t stars = 0;
    const auto closed = std::ranges::find(fights, payment.Number, &Told::Number);
    if (closed != fights.end()) closed->Number = 0;
    if (Account* account = services.Accounts.Find(payment.User); account && truth && closed != fights.end()) {
        closed->Counted = *truth;
        Account anew = before;
        for (const Told& each : fights)
            if (const int32_t his = reward(anew, each); &each == &*closed) stars = his;
        TakeWon(services, *account, std::move(anew));
    }
    for (; !fights.empty() && fights.front().Number == 0; fights.erase(fights.begin())) reward(before, fights.front());
    if (fights.empty()) m_unsure.erase(found);
    return stars;
}

} // namespace tools
