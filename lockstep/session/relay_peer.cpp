#include "lockstep/session/relay_peer.h"

#include <algorithm>
#include <utility>

namespace lockstep {

static constexpr int64_t HistoryPause = 20'000'000; // microseconds between two whole histories
static constexpr int HistoryBurst = 4;              // histories at once, before HistoryPause applies
// Ticks; shorter histories count as this long: packet loss is no lower in them.
static constexpr int MinHistoryTicks = 3600;
static constexpr int64_t ResendRate = 5000;              // bytes per second of ticks that a peer was sent before
static constexpr size_t MinResendBytes = 20'000;         // bytes; smaller histories count as this large
static constexpr int64_t LargeDataInterval = 60'000'000; // microseconds between two ticks with much data
// Ticks with much data at once, before LargeDataInterval applies: a peer that returned to an early tick keeps sending
// its join data until it has caught up.
static constexpr int LargeDataBurst = 8;
// Bytes of pending data per player: more can't be confirmed within MaxTicksAhead.
static constexpr size_t MaxPendingData = MaxTickData + DataPerTick * MaxTicksAhead;

void RelayPeer::Join(int connection, const JoinMessage& message, int64_t now) {
    Connection = connection;
    LastMessage = now;
    IsPresent = true;
    IsOnTime = false;
    Epoch = message.Epoch;
    Acknowledged = NewestReceived = message.Tick;
    m_newestSent = std::max(m_newestSent, Acknowledged);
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

bool RelayPeer::TryNewEpoch(int tick) {
    constexpr int Interval = 30, Burst = 4; // one epoch per 30 ticks, up to 4 at once
    if (m_epochLimit > tick) return false;
    m_epochLimit = std::max(m_epochLimit, tick - Burst * Interval) + Interval;
    return true;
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
    m_newestSent = std::max(m_newestSent, Acknowledged);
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

void RelayPeer::OnResent(int tick, Amount sent, Amount all, int64_t now) {
    m_historyLimit = std::max(m_historyLimit, now - HistoryBurst * HistoryPause) +
                     HistoryPause * sent.Ticks / std::max(all.Ticks, MinHistoryTicks);
    if (tick > std::exchange(m_newestSent, std::max(m_newestSent, tick + sent.Ticks - 1))) return;
    // PerSecond: bytes, several times the usual rate of a battle. BurstTime: microseconds.
    constexpr int64_t PerSecond = 40'000, BurstTime = 100'000;
    m_resendPace = std::max(m_resendPace, now - BurstTime) + int64_t(sent.Bytes) * 1'000'000 / PerSecond;
    auto timeFor = [](size_t bytes) { return int64_t(bytes) * 1'000'000 / ResendRate; };
    m_resendLimit =
        std::max(m_resendLimit, now - timeFor(2 * std::max(all.Bytes, MinResendBytes))) + timeFor(sent.Bytes);
}

void RelayPeer::OnRecentEncoded(int ticks, int now) {
    constexpr int Burst = 240, Share = 2; // one tick for every two that pass, up to 240 at once
    m_recentLimit = std::max(m_recentLimit, now - Burst) + ticks * Share;
}
void RelayPeer::OnLargeDataSent(int64_t now) {
    m_largeDataLimit = std::max(m_largeDataLimit, now - LargeDataBurst * LargeDataInterval) + LargeDataInterval;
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
