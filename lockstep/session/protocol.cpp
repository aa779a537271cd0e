#include "lockstep/session/protocol.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include <bitset>
#include <cstring>

namespace lockstep {
namespace {

void Check(bool sound) {
    if (!sound) throw common::DataError("a session message is damaged");
}

// Sign-extends the lowest bytes of a word.
int32_t LowBytes(int32_t word, uint64_t bytes) {
    uint64_t shift = 32 - 8 * bytes;
    return int32_t(uint32_t(word) << shift) >> shift;
}

// Inputs are mostly small numbers in wide fields, so each 32-bit word is sent in as few bytes as it needs. Code 0 means
// the word 0, code 5 the word -1.
uint64_t BytesOf(int32_t word) {
    if (word == 0 || word == -1) return word ? 5 : 0;
    uint64_t bytes = 1;
    while (bytes < 4 && LowBytes(word, bytes) != word) ++bytes;
    return bytes;
}

void SerializeInput(BitPacker& s, std::vector<std::byte>& input) {
    uint8_t length = uint8_t(input.size());
    s.Serialize(length);
    if (!s.Writing()) input.assign(length, {});
    size_t at = 0;
    for (; at + 4 <= length; at += 4) {
        int32_t word = 0;
        std::memcpy(&word, &input[at], 4);
        uint64_t size = BytesOf(word);
        s.Bits(size, 3);
        Check(size <= 5);
        uint64_t low = uint32_t(word);
        if (size % 5) s.Bits(low, int(8 * size));
        word = size == 5 ? -1 : size == 0 ? 0 : LowBytes(int32_t(low), size);
        std::memcpy(&input[at], &word, 4);
    }
    for (; at < length; ++at) s.Serialize(input[at]);
}

// Delta encoding: an input equal to the one before takes one bit.
void SerializeTick(BitPacker& s, PlayerTickInput& input, const PlayerTickInput& before) {
    bool writing = s.Writing();
    bool same = writing && input.Data.empty() && input.Flags == before.Flags && input.Input == before.Input;
    s.Serialize(same);
    if (same) {
        if (!writing) input = {before.Flags, before.Input, {}};
        Check(!HasFlag(input.Flags, TickInputFlags::Command));
        return;
    }
    uint64_t flags = uint64_t(input.Flags);
    s.Bits(flags, 4);
    Check((flags & 4) == 0);
    input.Flags = TickInputFlags(flags);
    bool sameInput = writing && input.Input == before.Input;
    s.Serialize(sameInput);
    if (!sameInput)
        SerializeInput(s, input.Input);
    else if (!writing)
        input.Input = before.Input;
    bool hasData = !input.Data.empty();
    s.Serialize(hasData);
    Check(hasData || !HasFlag(input.Flags, TickInputFlags::Command));
    if (!hasData) return;
    uint16_t length = uint16_t(input.Data.size());
    s.Serialize(length);
    Check(length > 0 && length <= MaxTickData + 4);
    if (!writing) {
        Check(size_t(length) * 8 <= s.BitsLeft());
        input.Data.assign(length, {});
    }
    s.Raw(input.Data.data(), length);
}

void Append(BitPacker& to, std::span<const std::byte> from, size_t bits) {
    for (size_t at = 0; at < bits; at += 64) {
        uint64_t word = 0;
        std::memcpy(&word, &from[at / 8], std::min<size_t>(from.size() - at / 8, 8));
        to.Bits(word, int(std::min<size_t>(bits - at, 64)));
    }
}

void CheckTick(int32_t tick, int32_t least = 1) { Check(tick >= least && tick <= MaxTick); }

// For lists of up to 255 elements.
template <class T>
void SerializeCount(BitPacker& s, std::vector<T>& list, size_t limit) {
    uint8_t count = uint8_t(list.size());
    s.Serialize(count);
    Check(count <= limit);
    if (!s.Writing()) list.resize(count);
}

} // namespace

std::vector<std::byte> SealMessage(std::vector<std::byte> message) {
    uint32_t hash = XXH32(message.data(), message.size(), 0);
    auto bytes = std::as_bytes(std::span(&hash, 1));
    message.insert(message.end(), bytes.begin(), bytes.end());
    return message;
}

std::span<const std::byte> OpenMessage(std::span<const std::byte> sealed) {
    uint32_t hash = 0;
    Check(sealed.size() >= sizeof hash);
    auto message = sealed.first(sealed.size() - sizeof hash);
    std::memcpy(&hash, sealed.data() + message.size(), sizeof hash);
    Check(hash == XXH32(message.data(), message.size(), 0));
    return message;
}

void JoinMessage::Serialize(BitPacker& s) {
    s.Serialize(Version);
    if (Version != SessionProtocolVersion) throw common::NotSupportedError("a session protocol of another version");
    s.Serialize(Players, Epoch, Tick, Setup.PlayerCount, Setup.UpdateRate, Setup.ChecksumInterval, Setup.Game);
    CheckTick(Tick, 0);
    Check(Players >= 1 && Setup.Game.size() <= MaxSetup);
    Check(Setup.PlayerCount >= 1 && Setup.PlayerCount <= MaxSessionPlayers && Setup.UpdateRate >= 1);
}

void InputMessage::Serialize(BitPacker& s) {
    s.Serialize(Epoch, Acknowledged, Newest, First);
    CheckTick(Acknowledged, 0);
    CheckTick(Newest, 0);
    CheckTick(First);
    SerializeCount(s, Players, MaxPlayers);
    const PlayerTickInput none;
    std::bitset<256> named;
    for (Player& player : Players) {
        s.Serialize(player.Slot);
        Check(!named[player.Slot]);
        named[player.Slot] = true;
        SerializeCount(s, player.Ticks, MaxTicksAhead);
        const PlayerTickInput* before = &none;
        for (PlayerTickInput& tick : player.Ticks) {
            SerializeTick(s, tick, *before);
            before = &tick;
        }
    }
}

void ChecksumMessage::Serialize(BitPacker& s) {
    s.Serialize(Tick, Value);
    CheckTick(Tick);
}

void SnapshotMessage::Serialize(BitPacker& s) {
    s.Serialize(Total, Offset, Data);
    Check(Total > 0 && size_t(Total) <= MaxSnapshotBytes && Offset >= 0);
    Check(!Data.empty() && Data.size() <= SnapshotPiece && size_t(Offset) + Data.size() <= size_t(Total));
}

void StartMessage::Serialize(BitPacker& s) {
    s.Serialize(Actor, Tick, Snapshot);
    SerializeCount(s, Slots, MaxSessionPlayers);
    for (uint8_t& slot : Slots) s.Serialize(slot);
    CheckTick(Tick);
    Check(!Slots.empty());
}

void TicksMessage::Serialize(BitPacker& s) {
    s.Serialize(Lead, Newest, First);
    uint8_t players = Ticks.empty() ? 0 : uint8_t(Ticks[0].size());
    s.Serialize(players);
    CheckTick(Newest, 0);
    CheckTick(First);
    Check(players <= MaxSessionPlayers);
    const std::vector<PlayerTickInput> none(players);
    for (size_t i = 0;; ++i) {
        bool more = i < Ticks.size();
        s.Serialize(more);
        if (!more) break;
        Check(players > 0 && i < MaxTicksPerMessage);
        if (!s.Writing()) Ticks.emplace_back(players);
        const auto& before = i ? Ticks[i - 1] : none;
        for (size_t player = 0; player < players; ++player) SerializeTick(s, Ticks[i][player], before[player]);
    }
    Check(Ticks.empty() || Newest - First >= int(Ticks.size()) - 1);
}

std::vector<PlayerTickInput> TickHistory::Add(std::vector<PlayerTickInput> players) {
    const std::vector<PlayerTickInput> none(players.size());
    auto encode = [&](const std::vector<PlayerTickInput>& before) {
        m_encoder.Clear();
        for (size_t i = 0; i < players.size(); ++i) SerializeTick(m_encoder, players[i], before[i]);
        const std::span<const std::byte> bytes = m_encoder.Bytes();
        return Encoded{{bytes.begin(), bytes.end()}, m_encoder.BitsUsed()};
    };
    m_ticks.push_back({encode(none), m_lastInputs.empty() ? Encoded() : encode(m_lastInputs)});
    m_size += SizeOf(m_ticks.back());
    std::swap(m_lastInputs, players);
    return players;
}

void TickHistory::DeleteBefore(int tick) {
    const auto end = m_ticks.begin() + std::clamp(tick - m_first, 0, int(m_ticks.size()));
    for (auto each = m_ticks.begin(); each != end; ++each) m_size -= SizeOf(*each);
    m_first += int(end - m_ticks.begin());
    m_ticks.erase(m_ticks.begin(), end);
}

std::vector<std::byte> TickHistory::Message(int first, int last) const {
    BitPacker stream;
    int8_t lead = TicksMessage::NoLead;
    uint8_t players = uint8_t(m_lastInputs.size());
    bool more = true, end = false;
    stream.Serialize(lead, last, first, players);
    for (int tick = first; tick <= last; ++tick) {
        const Encoded& encoded = tick == first ? At(tick).Alone : At(tick).Behind;
        stream.Serialize(more);
        Append(stream, encoded.Bytes, encoded.Bits);
    }
    stream.Serialize(end);
    return SealMessage(stream.Take());
}

// Bits of the ticks in a datagram, each with one in front: all but lead, Newest, First, number of players, end mark and
// hash.
static constexpr size_t MaxTickBits = 8 * (MaxDatagram - sizeof(uint32_t)) - (8 + 32 + 32 + 8 + 1);

int TickHistory::FirstThatFits(int first, int last) const {
    size_t behind = 0;
    int fits = last;
    while (fits > first) {
        behind += 1 + At(fits).Behind.Bits;
        if (behind + 1 + At(fits - 1).Alone.Bits > MaxTickBits) break;
        --fits;
    }
    return fits;
}

int TickHistory::LastThatFits(int first, int last) const {
    last = std::min(last, first + MaxTicksPerMessage - 1);
    size_t bits = 1 + At(first).Alone.Bits;
    int fits = first;
    while (fits < last && (bits += 1 + At(fits + 1).Behind.Bits) <= MaxTickBits) ++fits;
    return fits;
}

std::vector<std::byte> TicksMessage::WithLead(std::span<const std::byte> sealed, int8_t lead) {
    std::span<const std::byte> message = sealed.first(sealed.size() - sizeof(uint32_t));
    std::vector<std::byte> other;
    other.reserve(sealed.size());
    other.assign(message.begin(), message.end());
    other[0] = std::byte(lead); // the first field
    return SealMessage(std::move(other));
}

void MismatchMessage::Serialize(BitPacker& s) {
    s.Serialize(Tick);
    CheckTick(Tick);
}

void RefusedMessage::Serialize(BitPacker& s) {
    s.Serialize(Reason);
    Check(Reason >= Why::Version && Reason <= Why::NoState);
}

size_t SentSize(std::span<const std::byte> input) {
    size_t bits = 8 + 8 * (input.size() % 4); // the length, and bytes after the last whole word
    for (size_t at = 0; at + 4 <= input.size(); at += 4) {
        int32_t word = 0;
        std::memcpy(&word, &input[at], 4);
        bits += 3 + 8 * (BytesOf(word) % 5);
    }
    return (bits + 7) / 8;
}

PlayerTickInput Repeated(PlayerTickInput last) {
    if (HasFlag(last.Flags, TickInputFlags::Absent)) return {};
    if (HasFlag(last.Flags, TickInputFlags::Repeatable)) return {TickInputFlags::Repeatable, std::move(last.Input), {}};
    return {TickInputFlags::None, {}, {}};
}

void AppendActor(PlayerTickInput& input, int32_t actor) {
    if (input.Data.empty() || HasFlag(input.Flags, TickInputFlags::Command)) return;
    for (const std::byte each : std::as_bytes(std::span(&actor, 1))) input.Data.push_back(each);
}

} // namespace lockstep
