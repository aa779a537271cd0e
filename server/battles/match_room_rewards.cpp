#include <algorithm>
#include <span>

#include "common/json_record.h"
#include "server/battles/match_room.h"
#include "server/battles/match_rooms.h"

// Rewards and the questions to the referee, which gets every tick of the battle.
namespace server {

using namespace wire;

namespace {

constexpr int KeptTicks = 10 * MatchRoom::TickRate; // latest ticks, which clients may still lack or dispute
constexpr int ShortenPause = 60 * MatchRoom::TickRate;
constexpr size_t PartSize = 1'000'000; // bytes passed to the referee in one turn

} // namespace

void MatchRoom::Pay(int32_t user, Member& member) {
    Account* account = m_services.Accounts.Find(user);
    if (member.IsPaid || !member.Came || !account || !Player(user)) return; // no Player: a bot took the place
    member.IsPaid = true;
    const int32_t first = m_relay.Begins().Tick, now = m_relay.Tick();
    const BattleResult reported = member.Result && now > first ? *member.Result : BattleResult();
    const bool hasLeft = member.Left && !reported.IsEnd && IsRunning();
    Audits::Payment payment{{&m_mode, ByPlayer(reported), member.SuitableBots}, nullptr, 0, hasLeft || reported.IsEnd};
    Place(m_mode, payment.Counted, user, hasLeft);
    for (const auto& [id, other] : m_members)
        if (id != user) Accounts::Meet(*account, id);
    if (m_services.HasReferee() && now > first) {
        // A disconnected client can't report how the battle ended for its player: the referee's result counts. Results
        // from before the start of the history can't be verified.
        const bool isComplete = reported.IsEnd || (member.Connection >= 0 && IsRunning());
        payment.Room = this, payment.Tick = isComplete && reported.Tick > first ? reported.Tick : now,
        payment.IsOwed = !isComplete;
    }
    m_services.Audits->Pay(m_services, *account, std::move(payment), [this, user, &member](SettlePlayerPacket packet) {
        if (auto wanted = m_services.NextSettlement.extract(user))
            common::ReadJson(common::JsonDocument::Parse(wanted.mapped(), "settlement").Root(), packet);
        member.Settlement = std::move(packet);
        if (member.Left && member.Connection >= 0)
            m_port.SendWon(user, MatchPacketType::Settlement, *member.Settlement);
    });
    AskAboutRewards();
}

void MatchRoom::PayAll() {
    for (auto& [user, member] : m_members) Pay(user, member);
}

void MatchRoom::AskAboutRewards() {
    if (m_isAsking || !IsLookedInto()) return;
    m_isAsking = AskReferee(0, [this](const Referee::Verdict* verdict) {
        m_isAsking = false;
        m_services.Audits->Judge(m_services, *this, verdict);
        AskAboutRewards(); // more players may have been paid meanwhile
    });
    if (!m_isAsking) m_services.Audits->Judge(m_services, *this, nullptr);
}

bool MatchRoom::AskReferee(int32_t tick, std::function<void(const Referee::Verdict*)> tell) {
    if (tick != 0 && tick <= m_relay.Begins().Tick) return false; // the history starts later
    auto keep = [this, tell = std::move(tell)](const Referee::Verdict* verdict) {
        if (verdict && (!m_verdict || m_verdict->Tick() < verdict->Tick())) m_verdict = *verdict;
        tell(verdict);
    };
    return m_services.Referee->Ask({this, Addresses(), HistoryTo(tick), std::move(keep)});
}

std::function<Block()> MatchRoom::HistoryTo(int32_t tick) {
    return [this, tick, next = 0]() mutable {
        const auto& begins = m_relay.Begins();
        Block part;
        if (next == 0) {
            const std::set<int32_t> wanted = tick != 0 ? std::set{tick} : m_services.Audits->Ticks(*this);
            if (wanted.empty() || *wanted.begin() <= begins.Tick) return part;
            tick = *wanted.rbegin();
            const bool isContinued = m_verdict && m_verdict->Tick() < *wanted.begin(); // from the last verdict on
            next = (isContinued ? m_verdict->Tick() : begins.Tick) + 1;
            const std::vector<int32_t> ticks(wanted.begin(), wanted.end());
            AddBlock(part, BytesOf(m_mode.MapName));
            AddBlock(part, SetupOf(m_mode, m_packet.Seed));
            AddBlock(part, isContinued ? m_verdict->Snapshot : begins.Snapshot);
            AddBlock(part, std::as_bytes(std::span(ticks)));
        }
        for (; next <= tick && part.size() < PartSize; ++next)
            AddBlock(part, m_relay.History()[size_t(next - begins.Tick - 1)]);
        return part;
    };
}

// Replaces old ticks by a snapshot, as all ticks of a battle take many megabytes. The snapshot comes from the referee
// while it is idle, since a player could forge one. This is also done when no player is connected: the first to return
// finds no peer with a snapshot, and a phone would take long to simulate all ticks.
void MatchRoom::ShortenHistory() {
    const int now = m_relay.Tick(), last = now - KeptTicks;
    // When memory is short, this doesn't wait for an idle referee: altered clients could keep it busy with other
    // battles.
    const bool isShort = m_port.IsShortOfMemory();
    const bool isLong = m_relay.HistorySize() >= size_t(m_services.Options.History) / (isShort ? 3 : 1);
    const bool isDue = Present() == 0 ? now > m_shortened : isLong && now >= m_shortened + ShortenPause;
    const bool hasTime = m_services.Referee->IsIdle() || (isShort && Present() > 0);
    if (!isDue || last < m_relay.Begins().Tick + TickRate || !hasTime) return;
    auto tell = [this](const Referee::Verdict* verdict) {
        const std::set<int32_t> unverified = m_services.Audits->Ticks(*this);
        const bool isNeeded = verdict && !unverified.empty() && *unverified.begin() <= verdict->Tick();
        if (verdict && !isNeeded) m_relay.BeginAt({verdict->Tick(), verdict->Snapshot});
    };
    if (AskReferee(last, tell)) m_shortened = now;
}

} // namespace server
