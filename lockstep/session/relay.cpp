#include "lockstep/session/relay.h"

#include <algorithm>

namespace lockstep {

namespace {
constexpr int Redundancy = TicksWriter::Kept; // ticks in each message
constexpr int64_t RepairPause = 100'000;      // microseconds
constexpr int MessagesPerRepair = 16;
constexpr int64_t TransferPause = 3'000'000;
constexpr size_t ChecksumTicksKept = 8;
constexpr size_t MaxDataPerTick = 40'000; // of all players, so that a tick's message stays below 60,000 bytes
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
            OnInput(*peer, DecodeMessage<InputMessage>(message));
            break;
        case SessionMessage::Checksum:
            OnChecksum(*peer, DecodeMessage<ChecksumMessage>(message));
            break;
        case SessionMessage::Snapshot:
            OnSnapshot(*peer, DecodeMessage<SnapshotMessage>(message));
            break;
        default:
            throw common::DataError("a message that only a relay sends");
        }
        peer->Heard = m_now;
        peer->IsPresent = true;
    } catch (const common::NotSupportedError&) {
        Refuse(connection, RefusedMessage::Why::Version);
    } catch (const common::DataError&) {
        ++Counts.Dropped;
    }
}

void SessionRelay::OnJoin(int connection, const JoinMessage& message) {
    if (!m_setup) m_setup = m_options.Setup ? *m_options.Setup : message.Setup;
    if (message.Setup != *m_setup) return Refuse(connection, RefusedMessage::Why::Setup);
    if (message.Tick > m_tick) return Refuse(connection, RefusedMessage::Why::NoState);
    const std::string& user = m_users[size_t(connection)];
    auto found = std::find_if(m_peers.begin(), m_peers.end(), [&](const auto& peer) { return peer->User == user; });
    if (found == m_peers.end()) {
        std::vector<uint8_t> free;
        for (int slot = 0; slot < m_setup->PlayerCount; ++slot)
            if (std::none_of(m_peers.begin(), m_peers.end(), [&](const auto& peer) {
                    return std::find(peer->Slots.begin(), peer->Slots.end(), slot) != peer->Slots.end();
                }))
                free.push_back(uint8_t(slot));
        if (message.Players > m_options.SlotsPerPeer || message.Players > free.size())
            return Refuse(connection, RefusedMessage::Why::Full);
        free.resize(message.Players);
        auto peer = std::make_unique<Peer>();
        peer->User = user;
        peer->Actor = int(m_peers.size()) + 1;
        peer->Pending.resize(free.size());
        peer->Slots = std::move(free);
        m_peers.push_back(std::move(peer));
        found = m_peers.end() - 1;
    }
    Peer& peer = **found;
    peer.Connection = connection;
    peer.Heard = m_now;
    peer.IsPresent = true;
    peer.IsOnTime = false;
    peer.Epoch = message.Epoch;
    peer.Acknowledged = peer.NewestReceived = message.Tick;
    // A transfer under way was for what ran on that device before, or came from it: then another peer is asked. So it
    // is when this one couldn't take what it got.
    const Peer* lastSource = peer.AwaitsSnapshot ? peer.LastSource : nullptr;
    std::erase_if(m_transfers, [&](const Transfer& each) { return each.Target == &peer; });
    peer.AwaitsSnapshot = false;
    for (const Transfer& each : std::vector(m_transfers))
        if (each.Source == &peer) Abandon(each);
    bool snapshot = m_tick - message.Tick > m_options.SnapshotBehind && RequestSnapshot(peer, 0, lastSource);
    Send(connection, StartMessage{peer.Actor, m_tick, snapshot, peer.Slots}, true);
}

void SessionRelay::OnInput(Peer& peer, InputMessage message) {
    // All of it is looked at before any of it counts.
    std::vector<size_t> places;
    for (const InputMessage::Player& player : message.Players) {
        auto slot = std::find(peer.Slots.begin(), peer.Slots.end(), player.Slot);
        if (slot == peer.Slots.end()) throw common::DataError("an input for another's player");
        places.push_back(size_t(slot - peer.Slots.begin()));
    }
    if (message.Acknowledged > m_tick || message.Newest > m_tick)
        throw common::DataError("a tick acknowledged before it was");
    for (size_t i = 0; i < places.size(); ++i)
        for (size_t t = 0; t < message.Players[i].Ticks.size(); ++t) {
            const PlayerTickInput& input = message.Players[i].Ticks[t];
            int tick = message.First + int(t);
            // The actor number is still to come behind join data.
            if (input.Data.size() > MaxTickData) throw common::DataError("more data than a tick carries");
            bool isNew = tick > m_tick && tick <= m_tick + MaxTicksAhead && !peer.Pending[places[i]].contains(tick);
            if (isNew && !input.Data.empty() && m_options.Accept && !m_options.Accept(peer.User, input))
                throw common::DataError("data that the host doesn't take");
        }
    if (message.Epoch != peer.Epoch) {
        if (uint8_t(message.Epoch - peer.Epoch) > 100) return; // from before the snapshot
        peer.Epoch = message.Epoch;
        peer.Acknowledged = message.Acknowledged;
        peer.AwaitsSnapshot = false;
    }
    peer.Acknowledged = std::max(peer.Acknowledged, message.Acknowledged);
    peer.NewestReceived = std::max(peer.NewestReceived, message.Newest);
    for (size_t i = 0; i < places.size(); ++i) {
        for (size_t t = 0; t < message.Players[i].Ticks.size(); ++t) {
            int tick = message.First + int(t);
            peer.NewestInput = std::max(peer.NewestInput, std::min(tick, m_tick + MaxTicksAhead)); // late ones too
            if (tick <= m_tick || tick > m_tick + MaxTicksAhead) continue;
            PlayerTickInput& input = message.Players[i].Ticks[t];
            input.Flags = TickInputFlags(uint8_t(input.Flags) & ~uint8_t(TickInputFlags::Absent));
            AppendActor(input, peer.Actor);
            peer.Pending[places[i]].try_emplace(tick, std::move(input));
        }
    }
    if (!peer.AwaitsSnapshot && m_tick - peer.Acknowledged > m_options.SnapshotBehind && m_now >= peer.NextSnapshot)
        RequestSnapshot(peer, 0, nullptr);
}

void SessionRelay::OnChecksum(Peer& peer, const ChecksumMessage& message) {
    if (message.Tick > m_tick || !m_setup->ChecksumInterval || message.Tick % m_setup->ChecksumInterval)
        throw common::DataError("a checksum of a tick that has none");
    if (peer.AwaitsSnapshot) return;
    if (m_checksums.size() >= ChecksumTicksKept && message.Tick < m_checksums.begin()->first) return;
    auto& values = m_checksums[message.Tick];
    values[&peer] = message.Value;
    if (m_checksums.size() > ChecksumTicksKept) m_checksums.erase(m_checksums.begin());

    // What most peers have is right; between equals, what the first of them has.
    std::map<uint64_t, int> votes;
    for (const auto& [voter, value] : values) ++votes[value];
    size_t expected = size_t(std::count_if(m_peers.begin(), m_peers.end(),
                                           [](const auto& p) { return p->IsPresent && !p->AwaitsSnapshot; }));
    uint64_t right = 0;
    int most = 0;
    for (const auto& each : m_peers)
        if (auto vote = values.find(each.get()); vote != values.end() && votes[vote->second] > most)
            most = votes[vote->second], right = vote->second;
    if (values.size() < expected && size_t(most) * 2 <= expected) return;
    for (const auto& [voter, value] : std::map(values)) {
        if (value == right || voter->AwaitsSnapshot || m_now < voter->NextSnapshot) continue;
        ++Counts.Mismatches;
        Send(voter->Connection, MismatchMessage{message.Tick}, true);
        RequestSnapshot(*voter, message.Tick, nullptr, [&](const Peer& p) {
            auto vote = values.find(const_cast<Peer*>(&p));
            return vote != values.end() && vote->second == right;
        });
    }
}

bool SessionRelay::RequestSnapshot(Peer& target, int tick, const Peer* notFrom,
                                   const std::function<bool(const Peer&)>& mayGive) {
    // The search begins behind the one that was asked last.
    size_t start = notFrom ? size_t(notFrom->Actor) : 0;
    for (size_t i = 0; i < m_peers.size(); ++i) {
        Peer& source = *m_peers[(start + i) % m_peers.size()];
        if (&source == &target || &source == notFrom || !source.IsPresent || source.AwaitsSnapshot ||
            m_tick - source.Acknowledged > 60)
            continue;
        if (mayGive && !mayGive(source)) continue;
        m_transfers.push_back({++m_lastTransfer, &source, &target, tick, 0, 0, m_now});
        target.AwaitsSnapshot = true;
        target.LastSource = &source;
        target.NextSnapshot = m_now + m_options.ResyncPause * 1000;
        Send(source.Connection, WantedMessage{m_lastTransfer, tick}, true);
        return true;
    }
    return false;
}

void SessionRelay::Abandon(Transfer transfer) {
    std::erase_if(m_transfers, [&](const Transfer& each) { return each.Id == transfer.Id; });
    transfer.Target->AwaitsSnapshot = false; // it gets the ticks themselves when nobody is left to ask
    RequestSnapshot(*transfer.Target, 0, transfer.Source);
}

void SessionRelay::OnSnapshot(Peer& peer, const SnapshotMessage& message) {
    auto transfer = std::find_if(m_transfers.begin(), m_transfers.end(), [&](const Transfer& each) {
        return each.Id == message.Transfer && each.Source == &peer;
    });
    if (transfer == m_transfers.end()) return; // given up meanwhile
    if (message.Total == 0) return Abandon(*transfer);
    if (message.Offset != transfer->Offset || (message.Offset && message.Total != transfer->Total))
        throw common::DataError("a snapshot in the wrong order");
    transfer->Total = message.Total;
    transfer->Offset += int(message.Data.size());
    transfer->Moved = m_now;
    Send(transfer->Target->Connection, message, true);
    if (transfer->Offset < transfer->Total) return;
    ++Counts.Snapshots;
    m_transfers.erase(transfer);
}

int SessionRelay::ClockTick() const { return m_now < m_due ? m_tick : m_tick + 1 + int((m_now - m_due) / TickTime()); }

bool SessionRelay::AreInputsIn(int tick) const {
    for (const auto& peer : m_peers)
        if (peer->IsPresent && peer->IsOnTime)
            for (const auto& pending : peer->Pending)
                if (!pending.contains(tick)) return false;
    return true;
}

void SessionRelay::Advance(int64_t now) {
    m_now = now;
    for (const auto& peer : m_peers)
        if (now - peer->Heard > m_options.Silence * 1000) peer->IsPresent = false;
    for (const Transfer& transfer : std::vector(m_transfers))
        if (now - transfer.Moved > TransferPause || !transfer.Source->IsPresent) Abandon(transfer);
    if (std::none_of(m_peers.begin(), m_peers.end(), [](const auto& peer) { return peer->IsPresent; })) {
        // The clock stands while nobody is there. All relays of a host that begin on its tick go on together.
        m_due = m_setup ? now - now % TickTime() : now;
        return;
    }
    while (now >= m_due && (AreInputsIn(m_tick + 1) || now >= m_due + m_options.InputGrace * 1000)) Confirm();
}

// What a peer brings for a tick, or what stands in for it.
bool SessionRelay::TakeInput(const Peer& peer, size_t place, int tick, size_t room, PlayerTickInput& input) const {
    if (!peer.IsPresent) {
        input = {};
        return true;
    }
    auto pending = peer.Pending[place].find(tick);
    if (pending != peer.Pending[place].end() && pending->second.Data.size() <= room) {
        input = pending->second;
        return true;
    }
    input =
        HasFlag(input.Flags, TickInputFlags::Absent) ? PlayerTickInput{TickInputFlags::None, {}, {}} : Repeated(input);
    return false;
}

void SessionRelay::Confirm() {
    // The tick is put together and written first: if that fails, the relay still stands on the one before.
    const int tick = m_tick + 1;
    TickPlayers players = m_ticks.Last();
    players.resize(m_setup->PlayerCount);
    std::vector<std::pair<Peer*, int>> stoodIn;
    size_t room = MaxDataPerTick;
    for (size_t n = 0; n < m_peers.size(); ++n) { // another one is first each time: nobody's data can starve another's
        Peer* peer = m_peers[(n + size_t(tick)) % m_peers.size()].get();
        int missing = 0;
        for (size_t i = 0; i < peer->Slots.size(); ++i) {
            PlayerTickInput& input = players[peer->Slots[i]];
            missing += !TakeInput(*peer, i, tick, room, input);
            room -= input.Data.size();
        }
        stoodIn.emplace_back(peer, missing);
    }
    m_ticks.Add(tick, std::move(players));
    int alone = tick;
    m_history.push_back(m_ticks.Message(&alone));

    m_tick = tick;
    m_due += TickTime();
    m_newest.clear();
    for (auto [peer, missing] : stoodIn) {
        peer->IsOnTime = missing == 0;
        Counts.StoodIn += missing;
        for (auto& pending : peer->Pending) pending.erase(pending.begin(), pending.upper_bound(tick));
    }
    for (const auto& peer : m_peers) SendTicks(*peer);
}

SessionRelay::TickPlayers SessionRelay::TickAt(int tick) const {
    return DecodeMessage<TicksMessage>(m_history[size_t(tick - 2)]).Ticks[0];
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
    const Newest& newest = NewestFrom(std::max({2, m_tick - Redundancy + 1, std::min(peer.Acknowledged + 1, m_tick)}));
    std::vector<std::byte> bytes = TicksMessage::WithLead(newest.Message, int8_t(lead));
    m_send(peer.Connection, TicksMessage::Code, bytes, bytes.size() > MaxDatagram);

    if (peer.NewestReceived <= peer.Acknowledged || peer.AwaitsSnapshot || m_now - peer.Repaired < RepairPause) return;
    peer.Repaired = m_now;
    int tick = std::max(2, peer.Acknowledged + 1);
    for (int i = 0; i < MessagesPerRepair && tick < newest.First; ++i) {
        TicksMessage missing{TicksMessage::NoLead, m_tick, tick, {}};
        for (; tick < newest.First && missing.Ticks.size() < 64; ++tick) missing.Ticks.push_back(TickAt(tick));
        missing.Fit();
        tick = missing.First + int(missing.Ticks.size());
        Send(peer.Connection, missing, false);
    }
}

} // namespace lockstep
