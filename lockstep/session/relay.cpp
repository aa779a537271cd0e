#include "lockstep/session/relay.h"

#include <algorithm>
#include <utility>

namespace lockstep {

namespace {
constexpr int Redundancy = TicksWriter::Kept; // newest ticks in each message, against packet loss
constexpr int64_t ResendInterval = 100'000;   // microseconds between two retransmissions to a peer
constexpr int MessagesPerResend = 16;
constexpr size_t BytesPerResend = 20'000; // limits the messages when ticks carry much data
constexpr int TicksPerResend = 64;        // in one message of a retransmission
constexpr int ResendsBeforeBackoff = 4;   // unacknowledged retransmissions before they slow down
constexpr size_t MaxDataPerTick = 9'000;  // bytes of all players; the join data of a full battle take up to 6,000
// Bytes of all players' data in a tick while LimitsTickData: on average, and at most, if earlier ticks left some
// unused. So two ticks mostly fit into a datagram.
constexpr size_t LimitedTickData = 240, MaxLimitedTickData = 500;
constexpr int MaxWrongChecksums = 10; // then a peer's checksums are ignored
constexpr int KeptTicks = 300;        // before the latest state; peers that lack earlier ones get the state
constexpr int StateLifetime = 150;    // ticks for which a requested state serves other peers, too
constexpr int HostTimeout = 90;       // ticks; then the latest state has to do
constexpr size_t KeptChecksums = 16;  // by which the peers and the host may be late
// After waiting for late inputs, the relay doesn't wait again for WaitCosts times as long, so waiting takes at most a
// twentieth of a battle's time. MaxWaitCredit (microseconds) is enough to wait for 100 ms at once.
constexpr int64_t WaitCosts = 20, MaxWaitCredit = WaitCosts * 100'000;
} // namespace

template <class M>
void SessionRelay::Send(int connection, M message, bool reliable) {
    std::vector<std::byte> bytes = EncodeMessage(message);
    m_send(connection, M::Code, bytes, reliable || bytes.size() > MaxDatagram);
}

int SessionRelay::Connect(std::string user) {
    m_users.push_back(std::move(user));
    return int(m_users.size()) - 1;
}

SessionRelay::Peer* SessionRelay::PeerOf(int connection) {
    for (const auto& peer : m_peers)
        if (peer->Connection == connection) return peer.get();
    return nullptr;
}

void SessionRelay::Refuse(int connection, RefusedMessage::Why reason) {
    Send(connection, RefusedMessage{reason}, true);
}

void SessionRelay::Receive(int connection, uint8_t code, std::span<const std::byte> message) {
    Peer* peer = PeerOf(connection);
    try {
        if (SessionMessage(code) == SessionMessage::Join) {
            OnJoin(connection, DecodeMessage<JoinMessage>(message));
            return;
        }
        if (!peer) throw common::DataError("a message before joining");
        switch (SessionMessage(code)) {
        case SessionMessage::Input:
            OnInput(*peer, DecodeMessage(message, InputMessage{.MaxPlayers = peer->Slots.size()}));
            break;
        case SessionMessage::Checksum:
            OnChecksum(*peer, DecodeMessage<ChecksumMessage>(message));
            break;
        default:
            throw common::DataError("a message that only a relay sends");
        }
        peer->LastMessage = m_now;
        peer->IsPresent = true;
    } catch (const common::NotSupportedError&) {
        Refuse(connection, RefusedMessage::Why::Version);
    } catch (const common::DataError&) {
        ++Counts.Dropped;
    }
}

SessionRelay::Peer* SessionRelay::FindOrAddPeer(const std::string& user, int players) {
    for (const auto& peer : m_peers)
        if (peer->User == user) return peer.get();
    std::vector<uint8_t> free;
    for (int slot = 0; slot < m_setup->PlayerCount; ++slot)
        if (std::none_of(m_peers.begin(), m_peers.end(), [&](const auto& peer) {
                return std::find(peer->Slots.begin(), peer->Slots.end(), slot) != peer->Slots.end();
            }))
            free.push_back(uint8_t(slot));
    if (players > m_options.SlotsPerPeer || size_t(players) > free.size()) return nullptr;
    free.resize(size_t(players));
    m_peers.push_back(std::make_unique<Peer>(user, int(m_peers.size()) + 1, std::move(free)));
    return m_peers.back().get();
}

void SessionRelay::OnJoin(int connection, const JoinMessage& message) {
    if (!m_setup) m_setup = m_options.Setup ? *m_options.Setup : message.Setup;
    if (message.Setup != *m_setup) return Refuse(connection, RefusedMessage::Why::Setup);
    if (message.Tick > m_tick) return Refuse(connection, RefusedMessage::Why::NoState);
    Peer* peer = FindOrAddPeer(m_users[size_t(connection)], message.Players);
    if (!peer) return Refuse(connection, RefusedMessage::Why::Full);
    peer->Join(connection, message, m_now);
    Send(connection, StartMessage{peer->Actor, m_tick, LacksDeletedTicks(*peer), peer->Slots}, true);
    if (LacksDeletedTicks(*peer) && HasStateFor(*peer)) SendState(*peer);
}

void SessionRelay::OnInput(Peer& peer, InputMessage message) {
    if (message.Epoch != peer.Epoch && !peer.TryNewEpoch(m_tick))
        return; // rate limited; the peer repeats the new epoch
    peer.Check(message, m_tick, {m_options.MaxInput, m_options.MaxSentInput}, m_options.Accept);
    peer.AddInputs(std::move(message), m_tick);
}

void SessionRelay::OnChecksum(Peer& peer, const ChecksumMessage& message) {
    if (message.Tick > m_tick || !m_setup->ChecksumInterval || message.Tick % m_setup->ChecksumInterval)
        throw common::DataError("a checksum of a tick without one");
    peer.Checksums[message.Tick] = message.Value;
    if (peer.Checksums.size() > KeptChecksums) peer.Checksums.erase(peer.Checksums.begin());
    Compare(peer, message.Tick);
}

void SessionRelay::Compare(Peer& peer, int tick) {
    const auto own = peer.Checksums.find(tick);
    const auto right = m_checksums.find(tick);
    if (own == peer.Checksums.end() || right == m_checksums.end() || own->second == right->second) return;
    if (peer.AwaitsSnapshot || peer.WrongChecksums >= MaxWrongChecksums || !HasStateFor(peer)) return;
    ++peer.WrongChecksums, ++Counts.Mismatches;
    Send(peer.Connection, MismatchMessage{tick}, true);
    SendState(peer);
}

void SessionRelay::SetChecksum(int tick, uint64_t checksum) {
    m_checksums[tick] = checksum;
    if (m_checksums.size() > KeptChecksums) m_checksums.erase(m_checksums.begin());
    for (const auto& peer : m_peers) Compare(*peer, tick);
}

void SessionRelay::SetState(TickState state) {
    if (state.Tick <= m_state.Tick || state.Tick > m_tick) return;
    m_state = std::move(state);
    const int begins = std::max(m_historyStart, m_state.Tick - KeptTicks);
    const auto end = m_history.begin() + (begins - m_historyStart);
    for (auto tick = m_history.begin(); tick != end; ++tick) m_historySize -= tick->size() + sizeof *tick;
    m_history.erase(m_history.begin(), end);
    m_historyStart = begins;
    m_old.erase(m_old.begin(), m_old.upper_bound(m_historyStart));
}

bool SessionRelay::WantsState() const {
    return m_state.Tick < m_stateRequested && m_tick - m_stateRequested <= HostTimeout;
}

bool SessionRelay::HasStateFor(const Peer& peer) {
    if (m_now < peer.NextSnapshot) return false; // rate limited, also for peers that keep joining
    if (m_tick - m_stateRequested > StateLifetime) m_stateRequested = m_tick;
    return !m_state.Snapshot.empty() && !WantsState();
}

void SessionRelay::SendState(Peer& peer) {
    peer.NextSnapshot = m_now + m_options.ResyncInterval * 1000;
    peer.AwaitsSnapshot = true;
    ++Counts.Snapshots;
    const std::span<const std::byte> all = m_state.Snapshot;
    for (size_t at = 0; at < all.size(); at += SnapshotPiece) {
        const auto piece = all.subspan(at, std::min(SnapshotPiece, all.size() - at));
        Send(peer.Connection, SnapshotMessage{int32_t(all.size()), int32_t(at), {piece.begin(), piece.end()}}, true);
    }
}

int SessionRelay::ClockTick() const { return m_now < m_due ? m_tick : m_tick + 1 + int((m_now - m_due) / TickTime()); }

bool SessionRelay::IsWaitedFor(const Peer& peer, int tick) const {
    return peer.IsPresent && peer.IsOnTime && m_now >= peer.NoGraceUntil && !peer.HasInputs(tick);
}

// Each peer with an unstable connection would hold up the battle from time to time, and several could take turns. So
// the time spent waiting for all of them together is limited.
bool SessionRelay::MayConfirm() {
    if (m_now < m_due) return false;
    const bool isLate = m_now >= m_due + m_options.InputGrace * 1000, isPatient = m_now >= m_noWaitingUntil;
    for (const auto& peer : m_peers) {
        if (!IsWaitedFor(*peer, m_tick + 1)) continue;
        if (!isLate && isPatient) {
            if (m_waitingSince < 0) m_waitingSince = m_now;
            return false;
        }
        if (isLate) peer->NoGraceUntil = m_now + m_options.GraceCooldown * 1000;
    }
    if (m_waitingSince >= 0)
        m_noWaitingUntil =
            std::max(m_noWaitingUntil, m_now - MaxWaitCredit) + (m_now - std::exchange(m_waitingSince, -1)) * WaitCosts;
    return true;
}

void SessionRelay::Advance(int64_t now) {
    m_now = now;
    for (const auto& peer : m_peers) {
        if (!peer->IsPresent || now - peer->LastMessage <= m_options.RepeatTimeout * 1000) continue;
        peer->StopRepeating();
        peer->IsPresent = now - peer->LastMessage <= m_options.PeerTimeout * 1000;
    }
    if (std::none_of(m_peers.begin(), m_peers.end(), [](const auto& peer) { return peer->IsPresent; })) {
        // The clock stops while no peer is present. It restarts on a multiple of the tick time, so all relays of a host
        // tick together.
        m_due = m_setup ? now - now % TickTime() : now;
        return;
    }
    while (MayConfirm()) Confirm();
}

void SessionRelay::Confirm() {
    // Builds and encodes the tick before changing any state: an exception leaves the relay at the tick before.
    const int tick = m_tick + 1;
    TickPlayers players = std::move(m_spare);
    players = m_ticks.Last();
    players.resize(m_setup->PlayerCount);
    std::vector<int> replaced(m_peers.size());
    // Peers that sent the least data lately come first, and equal ones in rotation, so that no peer starves another.
    std::vector<std::pair<size_t, size_t>> order;
    order.reserve(m_peers.size());
    for (size_t n = 0; n < m_peers.size(); ++n)
        order.emplace_back(m_peers[(n + size_t(tick)) % m_peers.size()]->RecentDataAt(tick), n);
    std::ranges::sort(order);
    const bool isLimited = m_options.LimitsTickData && m_options.LimitsTickData();
    m_tickDataLeft = std::min(m_tickDataLeft + LimitedTickData, MaxLimitedTickData);
    size_t room = isLimited ? m_tickDataLeft : MaxDataPerTick, roomForLargeData = MaxDataPerTick;
    for (const auto& [recentData, n] : order) {
        const size_t i = (n + size_t(tick)) % m_peers.size();
        Peer& peer = *m_peers[i];
        const bool hasLargeData = isLimited && peer.DataAt(tick) > MaxLimitedTickData && peer.MaySendLargeData(m_now);
        size_t& left = hasLargeData ? roomForLargeData : room;
        replaced[i] = peer.WriteInputs(tick, left, players);
        size_t bytes = 0;
        for (uint8_t slot : peer.Slots) bytes += players[slot].Data.size();
        left -= bytes;
        if (hasLargeData && bytes > 0) peer.OnLargeDataSent(m_now);
    }
    if (isLimited) m_tickDataLeft = room;
    m_spare = m_ticks.Add(tick, std::move(players));
    int alone = tick;
    m_history.push_back(m_ticks.Message(&alone));
    m_history.back().shrink_to_fit(); // a battle keeps thousands of these
    m_historySize += m_history.back().size() + sizeof m_history.back();

    m_tick = tick;
    m_due += TickTime();
    m_newest.clear(), m_recent.clear();
    for (size_t i = 0; i < m_peers.size(); ++i) {
        m_peers[i]->OnConfirmed(tick, replaced[i], m_ticks.Last());
        Counts.ReplacedInputs += replaced[i];
    }
    for (const auto& peer : m_peers) SendTicks(*peer);
}

const SessionRelay::Written* SessionRelay::Write(std::map<int, Written>& to, int first, int next, Peer* lacks) {
    if (lacks && !lacks->MayEncodeRecent(m_tick)) lacks = nullptr;
    if (!lacks && m_options.UseEncodingTime && !m_options.UseEncodingTime(0)) return nullptr;
    int count = 0;
    const auto ticks = std::span(m_history).subspan(size_t(first - m_historyStart - 1), size_t(next - first));
    std::vector<std::byte> message = TicksMessage::Joined(ticks, &count);
    message.shrink_to_fit();
    if (lacks)
        lacks->OnRecentEncoded(count, m_tick);
    else if (m_options.UseEncodingTime)
        m_options.UseEncodingTime(count);
    return &(to[first] = {first + count, std::move(message)});
}

// Older ticks are encoded in blocks at fixed ticks, once for all peers, so a message may begin before `tick`. The
// newest ones are encoded from the tick that the peer lacks.
const SessionRelay::Written* SessionRelay::OldAt(int tick, int end, Peer& peer) {
    if (end - tick < TicksPerResend) {
        auto recent = m_recent.find(tick);
        return recent != m_recent.end() ? &recent->second : Write(m_recent, tick, end, &peer);
    }
    const int begin = tick - tick % TicksPerResend;
    int first = std::max(begin, m_historyStart + 1);
    for (auto old = m_old.lower_bound(begin); old != m_old.end() && old->first <= tick; ++old) {
        if (old->second.Next > tick) return &old->second;
        first = old->second.Next;
    }
    const Written* written = nullptr;
    do written = Write(m_old, first, begin + TicksPerResend, nullptr);
    while (written && (first = written->Next) <= tick);
    return written;
}

const SessionRelay::Newest& SessionRelay::NewestFrom(int wanted) {
    for (const Newest& each : m_newest)
        if (each.Wanted == wanted) return each;
    int first = wanted;
    std::vector<std::byte> message = m_ticks.Message(&first);
    return m_newest.emplace_back(Newest{wanted, first, std::move(message)});
}

void SessionRelay::SendTicks(Peer& peer) {
    int lead = peer.NewestInput ? std::clamp(peer.NewestInput - ClockTick(), -127, 127) : TicksMessage::NoLead;
    const int wanted = std::max({2, m_tick - Redundancy + 1, std::min(peer.Acknowledged + 1, m_tick)});
    const Newest& newest = NewestFrom(wanted);
    // Some wanted ticks didn't fit into the datagram: the last of them is sent on its own, as it may have been lost.
    if (newest.First > wanted && newest.First > m_historyStart + 1) {
        const std::vector<std::byte>& before = TickAt(newest.First - 1);
        if (before.size() <= MaxDatagram) m_send(peer.Connection, TicksMessage::Code, before, false);
    }
    std::vector<std::byte> bytes = TicksMessage::WithLead(newest.Message, int8_t(lead));
    m_send(peer.Connection, TicksMessage::Code, bytes, bytes.size() > MaxDatagram);

    // Retransmission after packet loss. Without acknowledgements it slows down, but always includes the tick that the
    // peer needs next. It covers TicksPerResend ticks, or twice as many as the peer has acknowledged since the last
    // retransmission if that is more: peers that process ticks slowly get fewer.
    if (peer.Acknowledged >= peer.ResentTo) peer.UnansweredResends = 0;
    const int backoff = std::clamp(peer.UnansweredResends - ResendsBeforeBackoff, 0, 4);
    const int64_t pause = ResendInterval << std::min(backoff, 2);
    if (peer.NewestReceived <= peer.Acknowledged || peer.AwaitsSnapshot || m_now - peer.LastResend < pause) return;
    if (LacksDeletedTicks(peer)) return HasStateFor(peer) ? SendState(peer) : void();
    int tick = std::max(2, peer.Acknowledged + 1);
    const int taken = peer.Acknowledged - peer.ResentFrom;
    const int end = std::min(newest.First, tick + std::max(TicksPerResend, 2 * taken));
    size_t sent = 0;
    for (int i = 0; i < MessagesPerResend >> backoff && tick < end && peer.MayResend(tick, m_now); ++i) {
        const Written* missing = OldAt(tick, newest.First, peer);
        if (!missing || sent >= BytesPerResend) return;
        sent += missing->Message.size();
        m_send(peer.Connection, TicksMessage::Code, missing->Message, missing->Message.size() > MaxDatagram);
        peer.OnResent(tick, {missing->Next - tick, missing->Message.size()}, {m_tick, m_historySize}, m_now);
        tick = missing->Next;
        if (i > 0) continue;
        peer.LastResend = m_now;
        peer.ResentFrom = peer.Acknowledged, peer.ResentTo = tick - 1;
        ++peer.UnansweredResends;
    }
}

} // namespace lockstep
