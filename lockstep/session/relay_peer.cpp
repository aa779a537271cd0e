#include "lockstep/session/relay_peer.h"

#include <algorithm>
#include <utility>

namespace lockstep {

// Bytes of pending data per player: more can't be confirmed within MaxTicksAhead.
static constexpr size_t MaxPendingData = MaxTickData + DataPerTick * MaxTicksAhead;

void RelayPeer::Join(int connection, const JoinMessage& message, int64_t now) {
    Connection = connection;
    LastMessage = now;
    IsPresent = true;
    IsOnTime = false;
    Epoch = message.Epoch;
    Acknowledged = NewestReceived = message.Tick;
    AwaitsSnapshot = false;
}

size_t RelayPeer::IndexOf(uint8_t slot) const {
    auto found = std::find(Slots.begin(), Slots.end(), slot);
    if (found == Slots.end()) throw common::DataError("an input for another peer's player");
    return size_t(found - Slots.begin());
}

void RelayPeer::Check(const InputMessage& message, int confirmed, MaxSize max, const Accept& accept) const {
    if (message.Acknowledged > confirmed || message.Newest > confirmed)
        throw common::DataError("an acknowledgement of an unconfirmed tick");
    const bool isNewEpoch = message.Epoch != Epoch; // AddInputs will discard the pending inputs
    for (const InputMessage::Player& player : message.Players) {
        const auto& pending = m_pending[IndexOf(player.Slot)];
        int tick = message.First;
        for (const PlayerTickInput& input : player.Ticks) {
            if (input.Input.size() > max.Input || SentSize(input.Input) > max.Sent)
                throw common::DataError("an input that is too long");
            // Without the actor number, which AddInputs appends to join data.
            if (input.Data.size() > MaxTickData) throw common::DataError("more data than a tick carries");
            const bool isNew =
                tick > confirmed && tick <= confirmed + MaxTicksAhead && (isNewEpoch || !pending.contains(tick));
            if (isNew && !input.Data.empty() && accept && !accept(User, input))
                throw common::DataError("data refused by the host");
            ++tick;
        }
    }
}

// Without this limit, a peer could send much data ahead and go silent: the data would stay in memory until their tick.
static bool HasRoomFor(const PlayerTickInput& input, const std::map<int, PlayerTickInput>& pending) {
    size_t bytes = input.Data.size();
    if (bytes == 0) return true;
    for (const auto& [tick, other] : pending) bytes += other.Data.size();
    return bytes <= MaxPendingData;
}

void RelayPeer::AddInputs(InputMessage message, int confirmed) {
    if (message.Epoch != Epoch) {
        if (uint8_t(message.Epoch - Epoch) > 100) return; // an earlier epoch, delayed by the network
        Epoch = message.Epoch;
        NewestInput = 0;
        for (auto& pending : m_pending) pending.clear(); // the peer polls these ticks again
        Acknowledged = message.Acknowledged;
        AwaitsSnapshot = false;
        Checksums.clear(); // of the state that a snapshot has replaced
    }
    Acknowledged = std::max(Acknowledged, message.Acknowledged);
    NewestReceived = std::max(NewestReceived, message.Newest);
    const int last = confirmed + MaxTicksAhead;
    for (InputMessage::Player& player : message.Players) {
        const size_t place = IndexOf(player.Slot);
        int tick = message.First;
        for (PlayerTickInput& input : player.Ticks) {
            // Late inputs, too: the peer learns its lead from this.
            NewestInput = std::max(NewestInput, std::min(tick, last));
            input.Flags = TickInputFlags(uint8_t(input.Flags) & ~uint8_t(TickInputFlags::Absent));
            if (tick <= confirmed) {
                if (tick > m_known[place].Tick) m_known[place] = {tick, Repeated(input)};
            } else if (tick <= last && !m_pending[place].contains(tick) && HasRoomFor(input, m_pending[place])) {
                AppendActor(input, Actor);
                m_pending[place].emplace(tick, std::move(input));
            }
            ++tick;
        }
    }
}

bool RelayPeer::HasInputs(int tick) const {
    return std::all_of(m_pending.begin(), m_pending.end(),
                       [tick](const auto& pending) { return pending.contains(tick); });
}

size_t RelayPeer::DataAt(int tick) const {
    size_t bytes = 0;
    for (const auto& pending : m_pending)
        if (auto input = pending.find(tick); input != pending.end()) bytes += input->second.Data.size();
    return bytes;
}

int RelayPeer::WriteInputs(int tick, size_t room, TickPlayers& players) const {
    int replaced = 0;
    room = std::min(room, m_allowance);
    for (size_t i = 0; i < Slots.size(); ++i) {
        PlayerTickInput& input = players[Slots[i]];
        auto pending = m_pending[i].find(tick);
        if (!IsPresent) {
            input = {};
        } else if (pending != m_pending[i].end()) {
            input = pending->second;
            if (input.Data.size() > room) { // the input itself still counts
                input.Data.clear();
                input.Flags = TickInputFlags(uint8_t(input.Flags) & ~uint8_t(TickInputFlags::Command));
                ++replaced;
            }
            room -= input.Data.size();
        } else {
            input = m_known[i].Substitute;
            ++replaced;
        }
    }
    return replaced;
}

void RelayPeer::OnConfirmed(int tick, int replaced, const TickPlayers& players) {
    IsOnTime = replaced == 0;
    for (size_t i = 0; i < Slots.size(); ++i) {
        auto& pending = m_pending[i];
        if (!IsPresent)
            m_known[i] = {tick};
        else if (auto input = pending.find(tick); input != pending.end())
            m_known[i] = {tick, Repeated(std::move(input->second))};
        pending.erase(pending.begin(), pending.upper_bound(tick));
    }
    m_recentData = m_recentData * 31 / 32;
    for (uint8_t slot : Slots) {
        m_allowance -= players[slot].Data.size();
        m_recentData += players[slot].Data.size();
    }
    m_allowance = std::min(m_allowance + DataPerTick, MaxTickData + sizeof(int32_t));
}

void RelayPeer::StopRepeating() {
    for (Known& each : m_known) each.Substitute = {TickInputFlags::None, {}, {}};
}

} // namespace lockstep
