#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "lockstep/frame/bit_packer.h"
#include "lockstep/frame/input.h"

// What the peers of an online session and their relay say to each other.
//
// The relay simulates nothing. It owns the clock: tick T of all players is confirmed when its time has come, and every
// peer simulates the confirmed ticks, so all agree. Peers send inputs some ticks ahead. What is missing when a tick is
// due is waited for a moment, but only for peers that were in time before and weren't waited for in vain lately, then
// stood in for: the newest repeatable input that has come counts on, until nothing is heard of its peer; commands never
// do. A peer sees in the confirmed tick whether its own data got through and sends them again when not.
//
// Peer to relay:
// - Join: version, the session's setup (the same for all), how far the peer is.
// - Input: acknowledges confirmed ticks, brings the inputs after them: each goes out several times.
// - Checksum: of a verified frame.
//
// Relay to peer:
// - Start: actor number and slots, the relay's tick, whether a snapshot will follow.
// - Ticks: the newest confirmed ticks, or those after the last acknowledged one; how early inputs come.
// - Wanted: asks for a snapshot: of the frame that was checked at a tick, or of any.
// - Mismatch: the peer's checksum at a tick is not what the others have; a snapshot follows.
// - Refused: the peer can't take part.
//
// Both: Snapshot, a piece of a peer's frame, passed on by the relay.
//
// Join, Start and what belongs to snapshots and checksums goes reliably, inputs and ticks don't, unless one grows
// larger than a datagram. The relay keeps all confirmed ticks. A peer that joins late or was away gets a snapshot from
// another peer when it is far behind, and the ticks after it; with no other peer there, all ticks from where it stands.
//
// Who a peer is, the relay knows from the connection, never from a message: a peer that returns finds its slots again,
// and speaks only for them. Actor numbers in join data are written by the relay. Every message is decoded and checked
// whole before any of it counts.
namespace lockstep {

constexpr uint8_t SessionProtocolVersion = 3;
constexpr size_t MaxDatagram = 1100; // bytes of an unreliable message
constexpr size_t MaxTickInput = 255; // bytes of a player's input
constexpr size_t MaxTickData = 8192; // bytes of a player's commands or join data in one tick,
constexpr size_t DataPerTick = 100;  // and of all his ticks on the average
constexpr size_t MaxSetup = 512;
constexpr int MaxTicksAhead = 120; // that an input may be ahead of the confirmed tick
constexpr int MaxTicksPerMessage = 256;
constexpr size_t SnapshotPiece = 960; // bytes
constexpr size_t MaxSnapshotBytes = 20u << 20;

// The event codes.
enum class SessionMessage : uint8_t {
    Join = 1,
    Input = 2,
    Checksum = 3,
    Snapshot = 4,
    Start = 5,
    Ticks = 6,
    Wanted = 7,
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
    int32_t Tick = 0; // the last one that the peer has
    SessionSetup Setup;
    void Serialize(BitPacker& s);
};

struct InputMessage {
    static constexpr SessionMessage Code = SessionMessage::Input;
    struct Player {
        uint8_t Slot = 0;
        std::vector<PlayerTickInput> Ticks; // from First on
    };
    uint8_t Epoch = 0;        // counts its snapshots and its ways back in time: what it said before is void
    int32_t Acknowledged = 0; // all confirmed ticks up to here have come
    int32_t Newest = 0;       // and this is the newest one that has: between them some are missing
    int32_t First = 1;
    std::vector<Player> Players = {};       // each once
    size_t MostPlayers = MaxSessionPlayers; // for so many the sender speaks: whoever reads it may know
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
    uint32_t Transfer = 0;
    int32_t Total = 0;  // bytes; 0: there is none
    int32_t Offset = 0; // pieces come in order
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
    int32_t Newest = 0;   // confirmed by the relay
    int32_t First = 1;
    std::vector<std::vector<PlayerTickInput>> Ticks; // by player
    void Serialize(BitPacker& s);
    // The same message with another lead, without writing all ticks anew.
    static std::vector<std::byte> WithLead(std::span<const std::byte> sealed, int8_t lead);
    // Ticks that are a message each, one after the other: as many of them together as a datagram takes, and at least
    // one.
    static std::vector<std::byte> Joined(std::span<const std::vector<std::byte>> ticks, int* count);
};

// Messages of the newest ticks. Each tick is written once, in however many of them it goes out.
class TicksWriter {
  public:
    static constexpr int Kept = 3; // ticks
    // Returns the tick before, whose memory can be used again. DataError: they can't be written, and all is as it was.
    std::vector<PlayerTickInput> Add(int tick, std::vector<PlayerTickInput> players);
    const std::vector<PlayerTickInput>& Last() const { return m_last; }
    // From that tick on, with fewer of the first ones when they don't fit into a datagram.
    std::vector<std::byte> Message(int* first) const;

  private:
    struct Written {
        BitPacker Alone, Behind; // as the first tick of a message, and as one after the tick before
    };
    int m_newest = 0;
    std::vector<PlayerTickInput> m_last;
    Written m_ticks[Kept]; // by tick
    Written m_next;        // keeps its memory
};

struct WantedMessage {
    static constexpr SessionMessage Code = SessionMessage::Wanted;
    uint32_t Transfer = 0;
    int32_t Tick = 0; // 0: any
    void Serialize(BitPacker& s);
};

struct MismatchMessage {
    static constexpr SessionMessage Code = SessionMessage::Mismatch;
    int32_t Tick = 0;
    void Serialize(BitPacker& s);
};

struct RefusedMessage {
    static constexpr SessionMessage Code = SessionMessage::Refused;
    enum class Why : uint8_t { Version = 1, Setup = 2, Full = 3, NoState = 4 };
    Why Reason = Why::Version;
    void Serialize(BitPacker& s);
};

// A hash behind the message: what was damaged on its way is dropped whole.
std::vector<std::byte> SealMessage(std::vector<std::byte> message);
std::span<const std::byte> OpenMessage(std::span<const std::byte> sealed);

template <class M>
std::vector<std::byte> EncodeMessage(M& message) {
    BitPacker stream;
    message.Serialize(stream);
    return SealMessage(stream.Take());
}
// DataError unless the bytes are exactly one sound message.
template <class M>
M DecodeMessage(std::span<const std::byte> bytes, M message = {}) {
    BitPacker stream(OpenMessage(bytes));
    message.Serialize(stream);
    if (stream.BitsLeft() >= 8) throw common::DataError("a session message is longer than it should be");
    return message;
}

// The bytes that a player's input takes on its way.
size_t SentSize(std::span<const std::byte> input);
// What stands in for an input that hasn't come. Prediction and relay use the same rule, so a player who does nothing
// new is predicted rightly.
PlayerTickInput Repeated(const PlayerTickInput& last);
// Join data end with the sender's actor number.
void AppendActor(PlayerTickInput& input, int32_t actor);

} // namespace lockstep
