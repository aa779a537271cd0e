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
#include "lockstep/session/relay_transfers.h"
#include "lockstep/session/relay_votes.h"

// The relay's half of the session protocol. It knows no sockets and no clock: whoever hosts it hands in messages and
// time, and carries what it sends. A server has one for each battle.
namespace lockstep {

struct RelayOptions {
    int InputGrace = 60;      // ms that a due tick waits for a peer that was in time before,
    int Distrust = 3000;      // and that none does once that was in vain
    int LetGo = 500;          // ms without a message after which a peer's players stand still,
    int Silence = 2000;       // and after which it counts as gone
    int SnapshotBehind = 300; // ticks from which on a snapshot is better than the ticks themselves
    int ResyncPause = 3000;   // ms between two snapshots for the same peer
    int SlotsPerPeer = 1;
    size_t MaxInput = MaxTickInput;    // bytes of a player's input,
    size_t MaxSentInput = SIZE_MAX;    // and on its way
    std::optional<SessionSetup> Setup; // none: the first peer's
    // Asked about each tick of a player that brings commands or join data, as the peer sent it; false drops the
    // message.
    RelayPeer::Accept Accept = {};
    // Whether nobody has much to say any more: then ticks stay so short that each goes out at once, and twice. Who says
    // much all the same can do so a few times.
    std::function<bool()> IsBrief = {};
    std::function<bool()> IsShortOfMemory = {}; // the host: then whoever says much may say less
    // At a tick the peers' states differ, or one needs a state: whoever can simulates the history up to there and calls
    // Judged. False: he can't now, and is asked again later. Only without him most voices decide, and between equals
    // nobody's state changes.
    std::function<bool(int tick)> Judge = {};
    // Asked, with none, before old ticks are put together for somebody who misses more than a moment's, and then told
    // how many they were: a host with many relays has time for only so much of that. False: he gets them a moment
    // later.
    std::function<bool(int ticks)> HasTime = {};
};

// What a simulation of the history says of a tick.
struct JudgedState {
    uint64_t Checksum = 0;
    std::vector<std::byte> Snapshot;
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
    void Advance(int64_t now);              // microseconds since any fixed moment; often, and from the start on
    void Judged(const JudgedState* answer); // null: nobody can tell now

    int Tick() const { return m_tick; } // the last confirmed one
    // The ticks behind the beginning, each as a message of its own.
    const std::vector<std::vector<std::byte>>& History() const { return m_history; }
    size_t HistorySize() const { return m_historySize; } // bytes
    // Where the history begins: with the frames themselves, or with a state that whoever simulated it has given. The
    // ticks up to there are forgotten; who still needs them gets the state.
    struct Beginning {
        int Tick = 1;
        std::vector<std::byte> Snapshot = {};
    };
    const Beginning& Begins() const { return m_begins; }
    void BeginAt(Beginning later);
    void End(); // nobody comes any more: it keeps the history alone
    struct {
        int Dropped = 0;    // messages
        int Mismatches = 0; // checksums
        int Snapshots = 0;  // passed on whole
        int StoodIn = 0;    // inputs that hadn't come
    } Counts;

  private:
    using TickPlayers = RelayPeer::TickPlayers;
    using Peer = RelayPeer;

    template <class M>
    void Send(int connection, M message, bool reliable);
    Peer* PeerOf(int connection);
    void OnJoin(int connection, const JoinMessage& message);
    Peer* Seat(const std::string& user, int players); // null: no place is free
    void OnInput(Peer& peer, InputMessage message);
    void OnChecksum(Peer& peer, const ChecksumMessage& message);
    void OnSnapshot(Peer& peer, const SnapshotMessage& message);
    void Refuse(int connection, RefusedMessage::Why reason);

    bool IsWaitedFor(const Peer& peer, int tick) const;
    bool MayConfirm(); // the next tick, now
    void Confirm();
    struct Newest { // what goes out after each tick: nearly the same for all
        int Wanted, First;
        std::vector<std::byte> Message;
    };
    const Newest& NewestFrom(int wanted);
    void SendTicks(Peer& peer);
    int ClockTick() const;
    int64_t TickTime() const { return 1'000'000 / m_setup->UpdateRate; }
    struct Written { // a message of old ticks
        int Next;    // behind its last one
        std::vector<std::byte> Message;
    };
    const Written* Write(std::map<int, Written>& to, int first, int next, Peer* lacks);
    const Written* OldAt(int tick, int end, Peer& peer); // null: not now
    bool NeedsBeginning(const Peer& peer) const {        // the ticks that he needs are forgotten
        return !m_begins.Snapshot.empty() && peer.Acknowledged < m_begins.Tick;
    }

    // Gets somebody who is far behind a snapshot: the host's, if he simulates battles. Another player could make one up
    // in which all others have lost. False when nobody can give one now.
    bool Renew(Peer& target, const Peer* notFrom = nullptr);
    void GiveUpHost(Peer& target);
    // Asks another peer for it.
    bool RequestSnapshot(Peer& target, int tick, const Peer* notFrom,
                         const std::function<bool(const Peer&)>& mayGive = {});
    void Abandon(const RelayTransfers::Transfer& transfer);          // tries the next source
    void Give(Peer& target, const std::vector<std::byte>& snapshot); // the host's
    void GiveBeginning(Peer& peer);
    void SendGiven(); // pieces of those

    struct Dispute {
        int Tick;
        RelayVotes::Values Values;
    };
    void Settle(const Dispute& dispute, uint64_t right, const std::vector<std::byte>* snapshot);

    RelayOptions m_options;
    Sender m_send;
    std::optional<SessionSetup> m_setup;
    std::vector<std::string> m_users; // by connection
    std::vector<std::unique_ptr<Peer>> m_peers;
    int64_t m_now = 0, m_due = 0;
    int64_t m_waitsSince = -1, m_impatient = INT64_MIN / 2; // for a late input; nobody is waited for until then
    int m_tick = 1;                                         // the tick on which frames start
    Beginning m_begins;
    std::vector<std::vector<std::byte>> m_history; // from the tick behind it on
    size_t m_briefRoom = 0;                        // bytes of all peers' data for the next tick
    size_t m_historySize = 0;
    std::vector<Newest> m_newest;           // since the last tick
    std::map<int, Written> m_old, m_recent; // by the first tick; the latter since the last one
    TicksWriter m_ticks;
    TickPlayers m_spare; // memory for the next tick
    RelayTransfers m_transfers;
    RelayVotes m_votes;
    std::optional<Dispute> m_dispute; // that is being judged
    int64_t m_nextJudge = 0;
};

} // namespace lockstep
