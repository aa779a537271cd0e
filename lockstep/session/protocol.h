#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "lockstep/frame/bit_packer.h"
#include "lockstep/frame/input.h"

// The protocol between the peers of an online session and their relay.
//
// The relay owns the clock: it confirms each tick when it is due, and every peer simulates the confirmed ticks, so all
// frames are the same. The relay's host may simulate them, too: then it knows the right state. Peers send inputs some
// ticks ahead. When an input is missing at its tick, the relay waits for a moment, but only for peers that were in time
// before and weren't waited for in vain lately. Then it repeats the player's newest repeatable input, until the peer
// times out. Commands are never repeated. A peer sees in the confirmed tick whether its own data arrived, and resends
// them if not.
//
// Peer to relay:
// - Join: protocol version, the session's setup (the same for all peers), the last tick that the peer has.
// - Input: acknowledges confirmed ticks and carries all inputs after them, so each input is sent several times.
// - Checksum: of a verified frame.
//
// Relay to peer:
// - Start: actor number and slots, the relay's tick, whether a snapshot follows.
// - Ticks: the newest confirmed ticks, or missing ones retransmitted; how early the peer's inputs arrive.
// - Mismatch: the peer's checksum at a tick is wrong (a desync); a snapshot follows.
// - Snapshot: a piece of the host's serialized frame.
// - Refused: the peer can't take part.
//
// Input and Ticks are sent unreliably, unless one is larger than a datagram; all other messages are reliable. A peer
// that joins late or was away gets the ticks that it lacks, or a snapshot and the ticks after it when it is far behind.
//
// The relay identifies a peer by its connection, never by a message: a peer that reconnects gets its slots back and can
// send inputs for no others. The relay writes the actor numbers in join data. Every message is decoded and checked
// whole before any of it is applied.
namespace lockstep {

constexpr uint8_t SessionProtocolVersion = 4;
constexpr size_t MaxDatagram = 1100; // bytes of an unreliable message
constexpr size_t MaxTickInput = 255; // bytes of a player's input
constexpr size_t MaxTickData = 8192; // bytes of a player's commands or join data in one tick
constexpr size_t DataPerTick = 100;  // rate limit of a peer's commands and join data: bytes per tick, on average
constexpr size_t MaxSetup = 512;     // bytes of SessionSetup::Game
constexpr int MaxTicksAhead = 120;   // by which an input may be ahead of the confirmed tick
constexpr int MaxTicksPerMessage = 256;
constexpr size_t SnapshotPiece = 960; // bytes
constexpr size_t MaxSnapshotBytes = 20u << 20;

// Event codes on the wire.
enum class SessionMessage : uint8_t {
    Join = 1,
    Input = 2,
    Checksum = 3,
    Snapshot = 4,
    Start = 5,
    Ticks = 6,
    Mismatch = 8,
    Refused = 9,
};

struct SessionSetup {
    uint8_t PlayerCount = 0;
    uint8_t UpdateRate = 0;
    uint16_t ChecksumInterval = 0;
    std::vector<std::byte> Game;
    bool operator==(const SessionSetup&) const = default;
};

struct JoinMessage {
    static constexpr SessionMessage Code = SessionMessage::Join;
    uint8_t Version = SessionProtocolVersion;
    uint8_t Players = 1;
    uint8_t Epoch = 0;
    int32_t Tick = 0; // the last confirmed one that the peer has
    SessionSetup Setup;
    void Serialize(BitPacker& s);
};

struct InputMessage {
    static constexpr SessionMessage Code = SessionMessage::Input;
    struct Player {
        uint8_t Slot = 0;
        std::vector<PlayerTickInput> Ticks; // from First on
    };
    // Rises when the peer loads a snapshot or its clock jumps back. The relay discards inputs of earlier epochs.
    uint8_t Epoch = 0;
    int32_t Acknowledged = 0; // all confirmed ticks up to here were received
    int32_t Newest = 0;       // newest confirmed tick received; ticks between Acknowledged and it may be missing
    int32_t First = 1;
    std::vector<Player> Players = {}; // no slot twice
    // Decoding limit: the relay sets it to the sender's number of slots. DataError for a message with more players.
    size_t MaxPlayers = MaxSessionPlayers;
    void Serialize(BitPacker& s);
};

struct ChecksumMessage {
    static constexpr SessionMessage Code = SessionMessage::Checksum;
    int32_t Tick = 0;
    uint64_t Value = 0;
    void Serialize(BitPacker& s);
};

struct SnapshotMessage {
    static constexpr SessionMessage Code = SessionMessage::Snapshot;
    int32_t Total = 0;  // bytes of the whole snapshot
    int32_t Offset = 0; // bytes; pieces are sent in order
    std::vector<std::byte> Data;
    void Serialize(BitPacker& s);
};

struct StartMessage {
    static constexpr SessionMessage Code = SessionMessage::Start;
    int32_t Actor = 0;
    int32_t Tick = 0;
    bool Snapshot = false;
    std::vector<uint8_t> Slots;
    void Serialize(BitPacker& s);
};

struct TicksMessage {
    static constexpr SessionMessage Code = SessionMessage::Ticks;
    static constexpr int8_t NoLead = -128;
    int8_t Lead = NoLead; // ticks by which the peer's newest input was ahead of the clock
    int32_t Newest = 0;   // newest tick that the relay has confirmed
    int32_t First = 1;
    std::vector<std::vector<PlayerTickInput>> Ticks; // inputs by tick, then player
    void Serialize(BitPacker& s);
    // Replaces the lead in an encoded message, without encoding the ticks again.
    static std::vector<std::byte> WithLead(std::span<const std::byte> sealed, int8_t lead);
};

// The confirmed ticks. Each is encoded once, however many messages it is sent in.
class TickHistory {
  public:
    int First() const { return m_first; }
    int Last() const { return m_first + int(m_ticks.size()) - 1; }
    size_t Size() const { return m_size; } // bytes
    // Appends a tick. Returns the inputs of the one before, so that their memory can be reused. On a DataError nothing
    // has changed.
    std::vector<PlayerTickInput> Add(std::vector<PlayerTickInput> players);
    const std::vector<PlayerTickInput>& LastInputs() const { return m_lastInputs; }
    void DeleteBefore(int tick);

    std::vector<std::byte> Message(int first, int last) const; // an encoded TicksMessage
    // Of the ticks from first to last, a datagram holds those from FirstThatFits on, or those up to LastThatFits; in
    // any case one.
    int FirstThatFits(int first, int last) const;
    int LastThatFits(int first, int last) const;

  private:
    struct Encoded {
        std::vector<std::byte> Bytes;
        size_t Bits = 0;
    };
    struct Tick {
        Encoded Alone, Behind; // as the first tick of a message, and as the difference to the tick before
    };
    const Tick& At(int tick) const { return m_ticks[size_t(tick - m_first)]; }
    static size_t SizeOf(const Tick& tick) { return sizeof tick + tick.Alone.Bytes.size() + tick.Behind.Bytes.size(); }

    int m_first = 2; // frames start on tick 1
    std::vector<Tick> m_ticks;
    size_t m_size = 0;
    std::vector<PlayerTickInput> m_lastInputs;
    BitPacker m_encoder; // scratch, kept for its memory
};

struct MismatchMessage {
    static constexpr SessionMessage Code = SessionMessage::Mismatch;
    int32_t Tick = 0;
    void Serialize(BitPacker& s);
};

struct RefusedMessage {
    static constexpr SessionMessage Code = SessionMessage::Refused;
    // NoState: the peer has newer ticks than the relay.
    enum class Why : uint8_t { Version = 1, Setup = 2, Full = 3, NoState = 4 };
    Why Reason = Why::Version;
    void Serialize(BitPacker& s);
};

// SealMessage appends a hash to a message. OpenMessage checks and removes it; DataError: the message is damaged.
std::vector<std::byte> SealMessage(std::vector<std::byte> message);
std::span<const std::byte> OpenMessage(std::span<const std::byte> sealed);

template <class M>
std::vector<std::byte> EncodeMessage(M& message) {
    BitPacker stream;
    message.Serialize(stream);
    return SealMessage(stream.Take());
}
// DataError unless the bytes are exactly one valid message.
template <class M>
M DecodeMessage(std::span<const std::byte> bytes, M message = {}) {
    BitPacker stream(OpenMessage(bytes));
    message.Serialize(stream);
    if (stream.BitsLeft() >= 8) throw common::DataError("a session message is longer than it should be");
    return message;
}

// Bytes of a player's input as encoded in a message.
size_t SentSize(std::span<const std::byte> input);
// The input that replaces a missing one. Prediction and relay use the same rule, so a player whose input doesn't change
// is predicted correctly.
PlayerTickInput Repeated(PlayerTickInput last);
// Appends the sender's actor number to join data; commands have none.
void AppendActor(PlayerTickInput& input, int32_t actor);

} // namespace lockstep
