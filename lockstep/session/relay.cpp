#include "lockstep/session/relay.h"

#include <algorithm>
#include <utility>

namespace lockstep {

namespace {
constexpr int Redundancy = 3;               // newest ticks in each message, against packet loss
constexpr int64_t ResendInterval = 100'000; // microseconds between two retransmissions to a peer
constexpr int MessagesPerResend = 16;
constexpr size_t BytesPerResend = 20'000; // limits the messages when ticks carry much data
constexpr int TicksPerResend = 64, MaxTicksPerResend = 512;
constexpr int MinHistory = 600;          // ticks; shorter histories count as this long for RelayPeer::Resends
constexpr int ResendsBeforeBackoff = 4;  // unacknowledged retransmissions before they slow down
constexpr size_t MaxDataPerTick = 9'000; // bytes of all players; the join data of a full battle take up to 6,000
// Bytes of all players' data in a tick while LimitsTickData: on average, and at most, if earlier ticks left some
// unused. So two ticks mostly fit into a datagram.
constexpr size_t LimitedTickData = 240, MaxLimitedTickData = 500;
constexpr int KeptTicks = 300;       // before the latest state; peers that lack earlier ones get the state
constexpr int StateLifetime = 150;   // ticks for which a requested state serves other peers, too
constexpr int HostTimeout = 90;      // ticks; then the latest state has to do
constexpr size_t KeptChecksums = 16; // by which the peers and the host may be late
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
    if (message.Tick > Tick()) return Refuse(connection, RefusedMessage::Why::NoState);
    Peer* peer = FindOrAddPeer(m_users[size_t(connection)], message.Players);
    if (!peer) return Refuse(connection, RefusedMessage::Why::Full);
    peer->Join(connection, message, m_now);
    Send(connection, StartMessage{peer->Actor, Tick(), LacksDeletedTicks(*peer), peer->Slots}, true);
    if (LacksDeletedTicks(*peer) && HasStateFor(*peer)) SendState(*peer);
}

void SessionRelay::OnInput(Peer& peer, InputMessage message) {
    peer.Check(message, Tick(), {m_options.MaxInput, m_options.MaxSentInput}, m_options.Accept);
    peer.AddInputs(std::move(message), Tick());
}

void SessionRelay::OnChecksum(Peer& peer, const ChecksumMessage& message) {
    if (message.Tick > Tick() || !m_setup->ChecksumInterval || message.Tick % m_setup->ChecksumInterval)
        throw common::DataError("a checksum of a tick without one");
    peer.Checksums[message.Tick] = message.Value;
    if (peer.Checksums.size() > KeptChecksums) peer.Checksums.erase(peer.Checksums.begin());
    Compare(peer, message.Tick);
}

void SessionRelay::Compare(Peer& peer, int tick) {
    const auto own = peer.Checksums.find(tick);
    const auto right = m_checksums.find(tick);
    if (own == peer.Checksums.end() || right == m_checksums.end() || own->second == right->second) return;
    if (peer.AwaitsSnapshot || !HasStateFor(peer)) return;
    ++Counts.Mismatches;
    Send(peer.Connection, MismatchMessage{tick}, true);
    SendState(peer);
}

void SessionRelay::SetChecksum(int tick, uint64_t checksum) {
    m_checksums[tick] = checksum;
    if (m_checksums.size() > KeptChecksums) m_checksums.erase(m_checksums.begin());
    for (const auto& peer : m_peers) Compare(*peer, tick);
}

void SessionRelay::SetState(TickState state) {
    if (state.Tick <= m_state.Tick || state.Tick > Tick()) return;
    m_state = std::move(state);
    m_history.DeleteBefore(m_state.Tick - KeptTicks);
}

bool SessionRelay::WantsState() const {
    return m_state.Tick < m_stateRequested && Tick() - m_stateRequested <= HostTimeout;
}

bool SessionRelay::HasStateFor(const Peer& peer) {
    if (peer.Snapshots.Left(m_now) < 1) return false;
    if (Tick() - m_stateRequested > StateLifetime) m_stateRequested = Tick();
    return !m_state.Snapshot.empty() && !WantsState();
}

void SessionRelay::SendState(Peer& peer) {
    peer.Snapshots.Charge(1, m_now);
    peer.AwaitsSnapshot = true;
    ++Counts.Snapshots;
    const std::span<const std::byte> all = m_state.Snapshot;
    for (size_t at = 0; at < all.size(); at += SnapshotPiece) {
        const auto piece = all.subspan(at, std::min(SnapshotPiece, all.size() - at));
        Send(peer.Connection, SnapshotMessage{int32_t(all.size()), int32_t(at), {piece.begin(), piece.end()}}, true);
    }
}

int SessionRelay::ClockTick() const { return m_now < m_due ? Tick() : Tick() + 1 + int((m_now - m_due) / TickTime()); }

bool SessionRelay::IsWaitedFor(const Peer& peer, int tick) const {
    return peer.IsPresent && peer.IsOnTime && m_now >= peer.NoGraceUntil && !peer.HasInputs(tick);
}

// Each peer with an unstable connection would hold up the battle from time to time, and several could take turns. So
// the time spent waiting for all of them together is limited.
bool SessionRelay::MayConfirm() {
    if (m_now < m_due) return false;
    const bool isLate = m_now >= m_due + m_options.InputGrace * 1000, isPatient = m_waitingTime.Left(m_now) > 0;
    for (const auto& peer : m_peers) {
        if (!IsWaitedFor(*peer, Tick() + 1)) continue;
        if (!isLate && isPatient) {
            if (m_waitingSince < 0) m_waitingSince = m_now;
            return false;
        }
        if (isLate) peer->NoGraceUntil = m_now + m_options.GraceCooldown * 1000;
    }
    if (m_waitingSince >= 0) m_waitingTime.Charge(double(m_now - std::exchange(m_waitingSince, -1)), m_now);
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
    const int tick = Tick() + 1;
    TickPlayers players = std::move(m_spare);
    players = m_history.LastInputs();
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
        const bool hasLargeData =
            isLimited && peer.DataAt(tick) > MaxLimitedTickData && peer.LargeData.Left(m_now) >= 1;
        size_t& left = hasLargeData ? roomForLargeData : room;
        replaced[i] = peer.WriteInputs(tick, left, players);
        size_t bytes = 0;
        for (uint8_t slot : peer.Slots) bytes += players[slot].Data.size();
        left -= bytes;
        if (hasLargeData && bytes > 0) peer.LargeData.Charge(1, m_now);
    }
    if (isLimited) m_tickDataLeft = room;
    m_spare = m_history.Add(std::move(players));

    m_due += TickTime();
    m_newest.clear();
    for (size_t i = 0; i < m_peers.size(); ++i) {
        m_peers[i]->OnConfirmed(tick, replaced[i], m_history.LastInputs());
        Counts.ReplacedInputs += replaced[i];
    }
    for (const auto& peer : m_peers) SendTicks(*peer);
}

const SessionRelay::Newest& SessionRelay::NewestFrom(int wanted) {
    for (const Newest& each : m_newest)
        if (each.Wanted == wanted) return each;
    const int first = m_history.FirstThatFits(wanted, Tick());
    return m_newest.emplace_back(Newest{wanted, first, m_history.Message(first, Tick())});
}

void SessionRelay::SendTicks(Peer& peer) {
    int lead = peer.NewestInput ? std::clamp(peer.NewestInput - ClockTick(), -127, 127) : TicksMessage::NoLead;
    const int wanted = std::max({2, Tick() - Redundancy + 1, std::min(peer.Acknowledged + 1, Tick())});
    const Newest& newest = NewestFrom(wanted);
    // Some wanted ticks didn't fit into the datagram: the last of them is sent on its own, as it may have been lost.
    if (newest.First > wanted) {
        const std::vector<std::byte> before = TickAt(newest.First - 1);
        if (before.size() <= MaxDatagram) m_send(peer.Connection, TicksMessage::Code, before, false);
    }
    std::vector<std::byte> bytes = TicksMessage::WithLead(newest.Message, int8_t(lead));
    m_send(peer.Connection, TicksMessage::Code, bytes, bytes.size() > MaxDatagram);

    if (peer.NewestReceived > peer.Acknowledged && !peer.AwaitsSnapshot) Retransmit(peer, newest.First);
}

// After packet loss, or when the peer was away. Without acknowledgements retransmissions slow down. They cover
// TicksPerResend ticks, or twice as many as the peer has acknowledged since the last one if that is more: peers that
// process ticks slowly get fewer.
void SessionRelay::Retransmit(Peer& peer, int end) {
    const int acknowledged = peer.Acknowledged - peer.ResentFrom;
    if (acknowledged > 0) peer.UnansweredResends = 0;
    const int backoff = std::clamp(peer.UnansweredResends - ResendsBeforeBackoff, 0, 4);
    if (m_now - peer.LastResend < ResendInterval << std::min(backoff, 2)) return;
    if (LacksDeletedTicks(peer)) return HasStateFor(peer) ? SendState(peer) : void();
    if (peer.Resends.Left(m_now) <= 0) return;
    const int first = std::max(2, peer.Acknowledged + 1);
    end = std::min(end, first + std::clamp(2 * acknowledged, TicksPerResend, MaxTicksPerResend));
    if (first >= end) return; // the newest ticks, which were sent just now, are all that it lacks
    int tick = first;
    size_t bytes = 0;
    for (int i = 0; i < MessagesPerResend >> backoff && tick < end && bytes < BytesPerResend; ++i) {
        const int last = m_history.LastThatFits(tick, end - 1);
        const std::vector<std::byte> message = m_history.Message(tick, last);
        m_send(peer.Connection, TicksMessage::Code, message, message.size() > MaxDatagram);
        tick = last + 1;
        bytes += message.size();
    }
    peer.Resends.Charge(double(tick - first) / std::max(Tick() - m_history.First(), MinHistory), m_now);
    peer.LastResend = m_now;
    peer.ResentFrom = peer.Acknowledged;
    ++peer.UnansweredResends;
}

} // namespace lockstep
