#include <algorithm>
#include <span>

#include "common/json_record.h"
#include "tools/server/bot_strength.h"
#include "tools/server/match_room.h"
#include "tools/server/match_rooms.h"
#include "tools/server/prizes.h"

// What each has earned, and who says so: the players' games as long as they agree, else the referee, who has every
// tick.
namespace tools {

using namespace client;

namespace {

constexpr int64_t OthersTell = 1500;                // ms that a reward waits for what others say,
constexpr int64_t RefereeTells = 10'000;            // and what the referee does: games show the lobby after 15 s
constexpr int32_t PrizeValue = 100;                 // in coins, of anything
constexpr int KeptTicks = 10 * MatchRoom::TickRate; // that players may still need, or disagree about
constexpr int ShortenPause = 60 * MatchRoom::TickRate;
constexpr int Early = 30 * MatchRoom::TickRate;      // half of it passes before anybody can fight
constexpr int ShortFight = 60 * MatchRoom::TickRate; // of two sides: none wins so quickly
constexpr size_t PartSize = 1'000'000;               // bytes that are copied for the referee at each turn
constexpr size_t MostKnown = 16;                     // results

} // namespace

void MatchRoom::Owe(int32_t user, Member& member) {
    // Whoever gave up before it began has no place in it, whatever the others' games believe.
    if (member.Settlement || member.OwedSince != 0 || !Player(user)) return;
    member.OwedSince = std::max<int64_t>(1, m_services.Clock.Now());
    member.OwedTick = m_relay.Tick();
    TryPay(user, member);
}

bool MatchRoom::IsAlone(int32_t user) const {
    return std::ranges::none_of(m_members,
                                [user](const auto& entry) { return entry.first != user && entry.second.Result; });
}

// The ticks up to there are kept, and one among them that was checked.
bool MatchRoom::IsProvable(int32_t tick) const {
    const auto& begins = m_relay.Begins();
    return tick > begins.Tick && (begins.Snapshot.empty() || LastChecked(tick) > begins.Tick);
}

bool MatchRoom::IsWaitedFor(int32_t user, int32_t tick) const {
    return std::ranges::any_of(m_members, [&](const auto& entry) {
        const Member& other = entry.second;
        return entry.first != user && other.Number >= 0 && !other.Left && other.Plays &&
               !m_claims.HasTold(entry.first, tick);
    });
}

// His own last word counts when nobody else says something else of him. Who was cut off in the middle has none.
bool MatchRoom::IsBelieved(int32_t user, const Member& member) const {
    if (!member.Result || m_claims.IsDisputed(user, member.Result->Tick)) return false;
    if (m_services.Referee.IsThere() && !IsProvable(member.Result->Tick)) return false;
    const Results told = ByPlayer(*member.Result);
    auto own = told.find(user);
    const bool isLast =
        member.Left || member.Result->IsEnd || (own != told.end() && own->second.TeamRank + own->second.SelfRank != 0);
    return isLast || IsAlone(user);
}

void MatchRoom::TryPay(int32_t user, Member& member) {
    if (m_port.PayTime().IsUsedUp()) return;
    const TurnShare::Use use(m_port.PayTime());
    member.TriedToPay = m_services.Clock.Now();
    const int64_t waited = member.TriedToPay - member.OwedSince;
    if (m_services.Referee.IsThere() && m_relay.Tick() < 2) return Pay(user, member, {}, false); // nobody has fought
    if (IsBelieved(user, member)) {
        const BattleResult& told = *member.Result;
        const auto known = m_known.find(told.Tick);
        Results results = ByPlayer(known == m_known.end() ? told : known->second);
        Bound(m_mode, results, user, told.Tick);
        if (known != m_known.end()) return Pay(user, member, std::move(results), known->second.IsEnd);
        if (!IsWaitedFor(user, told.Tick)) return Pay(user, member, std::move(results), told.IsEnd, told.Tick);
        if (waited < OthersTell) return;
    }
    if (m_verdict && m_verdict->Tick >= member.OwedTick) {
        const bool isOver = m_verdict->Result().IsEnd && (!member.Result || member.Result->IsEnd);
        Results results = ByPlayer(m_verdict->Result());
        Bound(m_mode, results, user, m_verdict->Tick); // others may have given up so that he wins
        return Pay(user, member, std::move(results), isOver);
    }
    const bool isKnowable = m_services.Referee.IsThere() && m_relay.Tick() > 1 && !m_isUnknown;
    if (isKnowable && waited < RefereeTells) return AskForResult();
    // His own word, if it can be looked into: what others tell is of other moments.
    if (const auto& own = member.Result; own && IsProvable(own->Tick) && !m_claims.IsDisputed(user, own->Tick)) {
        Results results = ByPlayer(*own);
        Bound(m_mode, results, user, own->Tick);
        return Pay(user, member, std::move(results), own->IsEnd, own->Tick);
    }
    if (!m_agreed) {
        std::vector<std::pair<int32_t, BattleResult>> reports;
        for (const auto& [id, other] : m_members)
            if (other.Result) reports.emplace_back(id, *other.Result);
        m_agreed = AgreeOnResults(reports);
    }
    Results results = *m_agreed;
    Bound(m_mode, results, user, m_relay.Tick());
    // That is looked into all the same: at the tick that his game tells of, or at one of which the server still knows.
    int32_t tick = m_relay.Tick();
    for (const int32_t told : {member.OwedTick, member.Result ? member.Result->Tick : 0})
        if (IsProvable(told)) tick = told;
    Pay(user, member, std::move(results), !member.Result || member.Result->IsEnd, tick);
}

// What his own game said of a tick is looked into later, though others say the same: they may know each other.
void MatchRoom::Pay(int32_t user, Member& member, Results results, bool isOver, int32_t toldAt) {
    member.OwedSince = 0;
    Account* account = m_services.Accounts.Find(user);
    if (!account) return;
    const Ending end{member.Number < 0 || m_packet.State != MatchRoomState::Finished, member.Left, isOver,
                     member.OwedTick - m_playsFrom < Early, member.OwedTick - m_playsFrom < ShortFight};
    const bool isMissed = member.Plays && end.HasLeft && WasMissed(m_mode, results, user, end);
    if (isMissed) m_services.Tickets->Missed(user);
    Place(m_mode, results, user, end);
    for (const auto& [id, other] : m_members)
        if (id != user) Accounts::Meet(*account, id);
    const bool isKnown = toldAt == 0 || !m_services.Referee.IsThere(); // else the referee will see
    account->Fights += isKnown && HasFought(results, user);
    std::optional<Account> before;
    if (toldAt > 0 && m_services.Referee.IsThere() && results.contains(user)) before.emplace();
    member.Settlement = Settle(m_services, m_mode, *account, results, before ? &*before : nullptr);
    auto stars = [&] {
        const bool isToldOf = !isMissed && TellsHowHeFights(m_mode, results, user, end);
        return isToldOf ? member.Settlement->Stars : BotStrength::Missed;
    };
    if (before) {
        const int32_t value = member.Settlement->Gold + PrizeValue * int32_t(account->Data.Won.size());
        Audits::Payment payment{user, &m_mode, end, results, value, *before, toldAt};
        if (!m_services.Options.IsFree(member.Address)) payment.Address = member.Address;
        payment.Met = member.Met, payment.Stars = stars();
        if (!m_services.Audits.Add(*this, std::move(payment))) {
            *account = std::move(*before);
            for (const auto& [list, score] : account->Scores) m_services.Rankings.Change(*account, list, score);
            member.Settlement = Settle(m_services, m_mode, *account, LeastOf(m_mode, results, user, end));
        }
    }
    BotStrength::Follow(*account, member.Met, m_mode.HasSides(), stars());
    if (auto wanted = m_services.NextSettlement.extract(user))
        common::ReadJson(common::JsonDocument::Parse(wanted.mapped(), "settlement").Root(), *member.Settlement);
    if (member.Left && member.Number >= 0) m_port.SendWon(user, MatchPacketType::Settlement, *member.Settlement);
}

bool MatchRoom::AskReferee(Referee::About what, int32_t tick, std::function<void(const Referee::Verdict*)> tell) {
    if (tick < 2) return false; // nothing has happened
    auto keep = [this, tell = std::move(tell)](const Referee::Verdict* verdict) {
        if (verdict) {
            if (!m_verdict || m_verdict->Tick < verdict->Tick) m_verdict = *verdict;
            for (const BattleResult& result : verdict->Results) m_known[result.Tick] = result;
            while (m_known.size() > MostKnown) m_known.erase(m_known.begin());
            m_services.Audits.Judge(m_services, *this, *verdict);
        }
        tell(verdict);
    };
    const bool isForAll = what == Referee::About::Payments || what == Referee::About::Ticks;
    return m_services.Referee.Ask({this, Places(false), what, tick, HistoryTo(tick, isForAll), std::move(keep)});
}

bool MatchRoom::LookInto(std::function<void(const Referee::Verdict*)> tell) {
    const std::set<int32_t> ticks = m_services.Audits.Ticks(*this);
    return !ticks.empty() && AskReferee(Referee::About::Payments, *ticks.rbegin(), std::move(tell));
}

void MatchRoom::AskForResult() {
    if (m_isAsking) return;
    m_isAsking = AskReferee(Referee::About::Result, m_relay.Tick(), [this](const Referee::Verdict* verdict) {
        m_isAsking = false;
        m_isUnknown = !verdict;
        CheckEnd();
    });
}

// All ticks of a battle are many megabytes. When he has nothing else to do, the referee finds the state in which the
// older ones end; another player's word for it wouldn't do. Also when nobody is here: whoever comes back first finds no
// other player to ask for it, and simulating all since the beginning would take his phone long.
void MatchRoom::ShortenHistory() {
    const int now = m_relay.Tick(), last = now - KeptTicks;
    // Somebody may also talk without end in others' battles, and keep him busy.
    const bool isShort = m_port.IsShortOfMemory();
    const bool isLong = m_relay.HistorySize() >= size_t(m_services.Options.History) / (isShort ? 3 : 1);
    const bool hasTime =
        isShort && Present() > 0 ? m_services.Referee.HasTimeFor(Referee::About::Ticks) : m_services.Referee.IsIdle();
    const bool isDue = Present() == 0 ? now > m_shortened : isLong && now >= m_shortened + ShortenPause;
    if (!isDue || last < m_relay.Begins().Tick + TickRate || !hasTime) return;
    auto tell = [this](const Referee::Verdict* verdict) {
        const std::set<int32_t> unproved = m_services.Audits.Ticks(*this); // some may have come meanwhile
        const bool isNeeded = verdict && !unproved.empty() && *unproved.begin() <= verdict->Tick;
        if (verdict && !isNeeded) m_relay.BeginAt({verdict->Tick, verdict->Snapshot});
    };
    if (AskReferee(Referee::About::Ticks, last, tell)) m_shortened = now;
}

std::function<Block()> MatchRoom::HistoryTo(int32_t tick, bool isForAll) {
    return [this, tick, isForAll, next = 0]() mutable {
        const auto& begins = m_relay.Begins();
        Block part;
        if (tick <= begins.Tick || (next != 0 && next <= begins.Tick)) return part; // nobody can tell any more
        if (next == 0) {
            std::set<int32_t> wanted = m_services.Audits.Ticks(*this);
            wanted.erase(wanted.lower_bound(tick), wanted.end()), wanted.insert(tick);
            // He goes on from what he has found before.
            const int32_t first = isForAll ? std::min(*wanted.begin(), LastChecked(tick)) : LastChecked(tick);
            const bool goesOn = m_verdict && m_verdict->Tick < first;
            next = (goesOn ? m_verdict->Tick : begins.Tick) + 1;
            const std::vector<int32_t> ticks(wanted.lower_bound(next), wanted.end());
            AddBlock(part, BytesOf(m_mode.MapName));
            AddBlock(part, SetupOf(m_mode, m_packet.Seed));
            AddBlock(part, goesOn ? m_verdict->Snapshot : begins.Snapshot);
            AddBlock(part, std::as_bytes(std::span(ticks)));
        }
        for (; next <= tick && part.size() < PartSize; ++next)
            AddBlock(part, m_relay.History()[size_t(next - begins.Tick - 1)]);
        return part;
    };
}

} // namespace tools
