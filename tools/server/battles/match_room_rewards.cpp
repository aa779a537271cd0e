#include <algorithm>
#include <span>

#include "common/json_record.h"
#include "tools/server/battles/match_room.h"
#include "tools/server/battles/match_rooms.h"
#include "tools/server/prizes/bot_strength.h"
#include "tools/server/prizes/prizes.h"

// What each has earned. Nobody waits for it: his own game tells at once what he has done, and afterwards the referee,
// who has every tick, sees whether that is true. Whoever was cut off in the middle can't tell how it has ended for him.
namespace tools {

using namespace client;

namespace {

constexpr int64_t RefereeTells = 10'000;            // ms that a reward waits for him: games show the lobby after 15 s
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

bool MatchRoom::HasToldAll(int32_t user, const Member& member) const {
    if (!member.Result) return false;
    const auto own = std::ranges::find(member.Result->Players, user, &BattlePlayerResult::Id);
    const bool isOut = own != member.Result->Players.end() && own->TeamRank + own->SelfRank != 0;
    return member.Left || member.Result->IsEnd || isOut || IsAlone(user);
}

void MatchRoom::TryPay(int32_t user, Member& member) {
    if (m_port.PayTime().IsUsedUp()) return;
    const TurnShare::Use use(m_port.PayTime());
    member.TriedToPay = m_services.Clock.Now();
    const int64_t waited = member.TriedToPay - member.OwedSince;
    if (m_services.HasReferee() && m_relay.Tick() < 2) return Pay(user, member, {}, false); // nobody has fought
    if (!HasToldAll(user, member)) {
        if (m_verdict && m_verdict->Tick >= member.OwedTick)
            return Pay(user, member, ByPlayer(m_verdict->Result()), m_verdict->Result().IsEnd);
        if (m_services.HasReferee() && !m_isUnknown && waited < RefereeTells) return AskForResult();
    }
    const BattleResult* told = member.Result ? &*member.Result : nullptr;
    for (const auto& [id, other] : m_members) // whoever was never heard is paid by what others say of him
        if (!member.Result && other.Result && (!told || other.Result->Tick > told->Tick)) told = &*other.Result;
    if (!told) return Pay(user, member, {}, false);
    if (const auto known = m_known.find(told->Tick); known != m_known.end())
        return Pay(user, member, ByPlayer(known->second), known->second.IsEnd);
    // It may be a tick of which the server knows nothing any more.
    const int32_t tick = IsProvable(told->Tick) ? told->Tick : member.OwedTick;
    Pay(user, member, ByPlayer(*told), told->IsEnd, tick);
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
    const bool isKnown = toldAt == 0 || !m_services.HasReferee(); // else the referee will see
    account->Fights += isKnown && HasFought(results, user);
    Audits::Payment* payment = nullptr;
    if (toldAt > 0 && m_services.HasReferee() && results.contains(user)) {
        payment = m_services.Audits->Add(
            *this,
            {.User = user, .Mode = &m_mode, .End = end, .Tick = toldAt, .Address = member.Address, .Met = member.Met});
        if (!payment) results = LeastOf(m_mode, results, user, end);
    }
    member.Settlement = m_services.Audits->Settle(m_services, m_mode, *account, results, payment);
    auto stars = [&] {
        const bool isToldOf = !isMissed && TellsHowHeFights(m_mode, results, user, end);
        return isToldOf ? member.Settlement->Stars : BotStrength::Missed;
    };
    if (payment) {
        payment->Value = member.Settlement->Gold + PrizeValue * int32_t(account->Data.Won.size());
        payment->Stars = stars();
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
            m_services.Audits->Judge(m_services, *this, *verdict);
        }
        tell(verdict);
    };
    const bool isForAll = what == Referee::About::Payments || what == Referee::About::Ticks;
    return m_services.Referee->Ask({this, Addresses(), what, tick, HistoryTo(tick, isForAll), std::move(keep)});
}

bool MatchRoom::LookInto(std::function<void(const Referee::Verdict*)> tell) {
    const std::set<int32_t> ticks = m_services.Audits->Ticks(*this);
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
        isShort && Present() > 0 ? m_services.Referee->HasTimeFor(Referee::About::Ticks) : m_services.Referee->IsIdle();
    const bool isDue = Present() == 0 ? now > m_shortened : isLong && now >= m_shortened + ShortenPause;
    if (!isDue || last < m_relay.Begins().Tick + TickRate || !hasTime) return;
    auto tell = [this](const Referee::Verdict* verdict) {
        const std::set<int32_t> unproved = m_services.Audits->Ticks(*this); // some may have come meanwhile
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
            std::set<int32_t> wanted = m_services.Audits->Ticks(*this);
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
