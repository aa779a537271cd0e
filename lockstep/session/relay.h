#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "lockstep/session/relay_peer.h"

// The relay's half of the session protocol. It uses no sockets and no clock: its host passes in messages and time, and
// sends what the relay hands it. A server has one relay for each battle.
namespace lockstep {

struct RelayOptions {
    int InputGrace = 60;      // jitter tolerance: ms that a due tick waits for inputs of a peer that was in time before
    int GraceCooldown = 3000; // ms without InputGrace for a peer that has exceeded it
    int RepeatTimeout = 500;  // ms without a message after which a peer's inputs aren't repeated any more
    int PeerTimeout = 2000;   // ms without a message
    int SlotsPerPeer = 1;
    size_t MaxInput = MaxTickInput;    // bytes of a player's input
    size_t MaxSentInput = SIZE_MAX;    // bytes of a player's input as encoded in a message
    std::optional<SessionSetup> Setup; // none: the setup of the first peer that joins
    // Validates each tick input that carries commands or join data, as the peer sent it. False drops the message.
    RelayPeer::Accept Accept = {};
    // Whether to limit the data per tick, as in a running battle, so that a datagram mostly holds two ticks, and each
    // tick is sent twice. A peer may still send much data, within a rate limit.
    std::function<bool()> LimitsTickData = {};
};

class SessionRelay {
  public:
    using Sender =
        std::function<void(int connection, SessionMessage code, std::span<const std::byte> message, bool reliable)>;
    SessionRelay(RelayOptions options, Sender send) : m_options(std::move(options)), m_send(std::move(send)) {}

    // Returns the number of a new connection. The transport has authenticated its user. A new connection of the same
    // user replaces the earlier one. Closed connections needn't be reported: silent peers time out.
    int Connect(std::string user);
    void Receive(int connection, uint8_t code, std::span<const std::byte> message);
    void Advance(int64_t now); // microseconds since any fixed time; call it often, from the start on

    int Tick() const { return m_history.Last(); } // the last confirmed tick
    // A confirmed tick after State().Tick, as a message of its own.
    std::vector<std::byte> TickAt(int tick) const { return m_history.Message(tick, tick); }
    size_t HistorySize() const { return m_history.Size(); } // bytes

    // What the host knows if it simulates the session, too. Without it checksums aren't compared, and peers that are
    // far behind get all ticks.
    void SetChecksum(int tick, uint64_t checksum); // the right one of a checksum tick
    // The state of a tick. Ticks long before it are deleted; peers that lack them get the snapshot.
    struct TickState {
        int Tick = 1;
        std::vector<std::byte> Snapshot = {};
    };
    void SetState(TickState state);
    const TickState& State() const { return m_state; } // the latest one
    bool WantsState() const;                           // a peer waits for a newer one
    struct {
        int Dropped = 0;        // invalid messages
        int Mismatches = 0;     // wrong checksums
        int Snapshots = 0;      // sent to a peer whole
        int ReplacedInputs = 0; // missing inputs that were replaced
    } Counts;

  private:
    using TickPlayers = RelayPeer::TickPlayers;
    using Peer = RelayPeer;

    template <class M>
    void Send(int connection, M message, bool reliable);
    Peer* PeerOf(int connection);
    void OnJoin(int connection, const JoinMessage& message);
    Peer* FindOrAddPeer(const std::string& user, int players); // null: no slot is free
    void OnInput(Peer& peer, InputMessage message);
    void OnChecksum(Peer& peer, const ChecksumMessage& message);
    void Compare(Peer& peer, int tick); // its checksum with the right one, once both are known
    void Refuse(int connection, RefusedMessage::Why reason);

    bool IsWaitedFor(const Peer& peer, int tick) const;
    bool MayConfirm(); // whether the next tick is due and waits for no input
    void Confirm();
    struct Newest { // the message of the newest ticks, shared by all peers that need the same ones
        int Wanted, First;
        std::vector<std::byte> Message;
    };
    const Newest& NewestFrom(int wanted);
    void SendTicks(Peer& peer);
    int ClockTick() const;
    int64_t TickTime() const { return 1'000'000 / m_setup->UpdateRate; }
    void Retransmit(Peer& peer, int end); // the ticks that it lacks before this one
    bool LacksDeletedTicks(const Peer& peer) const { return peer.Acknowledged + 1 < m_history.First(); }
    bool HasStateFor(const Peer& peer); // else the host is asked for it
    void SendState(Peer& peer);

    RelayOptions m_options;
    Sender m_send;
    std::optional<SessionSetup> m_setup;
    std::vector<std::string> m_users; // by connection
    std::vector<std::unique_ptr<Peer>> m_peers;
    int64_t m_now = 0, m_due = 0; // microseconds; m_due: when the next tick is due
    int64_t m_waitingSince = -1;  // when the next tick began to wait for late inputs; -1: it doesn't wait
    // Microseconds for which ticks may wait for late inputs: 100 ms at once, and a twentieth of the battle's time.
    common::TokenBucket m_waitingTime{100'000, 50'000};
    TickState m_state;
    int m_stateRequested = INT32_MIN / 2; // the tick at which the host was last asked for a state
    std::map<int, uint64_t> m_checksums;  // the right ones of the latest checksum ticks
    TickHistory m_history;
    size_t m_tickDataLeft = 0;    // bytes of all peers' data that fit into the next tick, while LimitsTickData
    std::vector<Newest> m_newest; // messages of the newest ticks, cleared with each tick
    TickPlayers m_spare;          // scratch, kept for its memory
};

} // namespace lockstep
