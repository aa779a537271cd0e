#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "lockstep/session/protocol.h"

// The relay's half of the session protocol. It knows no sockets and no clock: whoever hosts it hands in messages and
// time, and carries what it sends. A server has one for each battle.
namespace lockstep {

struct RelayOptions {
    int InputGrace = 60;      // ms that a due tick waits for a peer that was in time before
    int Silence = 2000;       // ms without a message after which a peer counts as gone
    int SnapshotBehind = 300; // ticks from which on a snapshot is better than the ticks themselves
    int ResyncPause = 3000;   // ms between two snapshots for the same peer
    int SlotsPerPeer = 1;
    std::optional<SessionSetup> Setup; // none: the first peer's
    // Asked about each tick of a player that brings commands or join data, as the peer sent it; false drops the
    // message.
    std::function<bool(const std::string& user, const PlayerTickInput& input)> Accept;
};

class SessionRelay {
  public:
    using Sender =
        std::function<void(int connection, SessionMessage code, std::span<const std::byte> message, bool reliable)>;
    SessionRelay(RelayOptions options, Sender send) : m_options(std::move(options)), m_send(std::move(send)) {}

    // The number of a new connection, whose user the transport has made sure of. A later one of the same user takes its
    // place. Nobody needs to tell when a connection ends: who is silent is gone.
    int Connect(std::string user);
    void Receive(int connection, uint8_t code, std::span<const std::byte> message);
    void Advance(int64_t now); // microseconds since any fixed moment; often, and from the start on

    int Tick() const { return m_tick; } // the last confirmed one
    struct {
        int Dropped = 0;    // messages
        int Mismatches = 0; // checksums
        int Snapshots = 0;  // passed on whole
        int StoodIn = 0;    // inputs that hadn't come
    } Counts;

  private:
    using TickPlayers = std::vector<PlayerTickInput>;
    struct Peer {
        std::string User;
        int Connection;
        int Actor;
        std::vector<uint8_t> Slots;
        std::vector<std::map<int, PlayerTickInput>> Pending; // by place in Slots, then tick
        uint8_t Epoch = 0;
        int Acknowledged = 0, NewestReceived = 0, NewestInput = 0;
        int64_t Heard = 0, Repaired = 0, NextSnapshot = 0;
        bool IsPresent = true;
        bool IsOnTime = false;
        bool AwaitsSnapshot = false;
        const Peer* LastSource = nullptr; // of a snapshot for it
    };
    struct Transfer {
        uint32_t Id;
        Peer* Source;
        Peer* Target;
        int Tick;
        int Total = 0, Offset = 0;
        int64_t Moved;
    };

    template <class M>
    void Send(int connection, M message, bool reliable);
    Peer* PeerOf(int connection);
    void OnJoin(int connection, const JoinMessage& message);
    void OnInput(Peer& peer, InputMessage message);
    void OnChecksum(Peer& peer, const ChecksumMessage& message);
    void OnSnapshot(Peer& peer, const SnapshotMessage& message);
    void Refuse(int connection, RefusedMessage::Why reason);

    bool AreInputsIn(int tick) const;
    bool TakeInput(const Peer& peer, size_t place, int tick, size_t room, PlayerTickInput& input) const;
    void Confirm();
    struct Newest { // what goes out after each tick: nearly the same for all
        int Wanted, First;
        std::vector<std::byte> Message;
    };
    const Newest& NewestFrom(int wanted);
    void SendTicks(Peer& peer);
    int ClockTick() const;
    int64_t TickTime() const { return 1'000'000 / m_setup->UpdateRate; }
    TickPlayers TickAt(int tick) const;
    // Asks another peer for a snapshot. False when there is none that could give one.
    bool RequestSnapshot(Peer& target, int tick, const Peer* notFrom,
                         const std::function<bool(const Peer&)>& mayGive = {});
    void Abandon(Transfer transfer); // tries the next source

    RelayOptions m_options;
    Sender m_send;
    std::optional<SessionSetup> m_setup;
    std::vector<std::string> m_users; // by connection
    std::vector<std::unique_ptr<Peer>> m_peers;
    int64_t m_now = 0, m_due = 0;
    int m_tick = 1;                                // the tick on which frames start
    std::vector<std::vector<std::byte>> m_history; // tick 2 and on, each as a message of its own
    std::vector<Newest> m_newest;                  // since the last tick
    TicksWriter m_ticks;
    std::map<int, std::map<Peer*, uint64_t>> m_checksums; // by tick
    std::vector<Transfer> m_transfers;
    uint32_t m_lastTransfer = 0;
};

} // namespace lockstep
