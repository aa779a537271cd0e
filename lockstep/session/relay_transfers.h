#pragma once
#include <optional>

#include "lockstep/session/relay_peer.h"

namespace lockstep {

// Snapshot transfers through the relay: forwarded from another peer piece by piece, or sent by the relay's host.
class RelayTransfers {
  public:
    struct Transfer {
        uint32_t Id = 0;
        RelayPeer* Source = nullptr; // null: the host
        RelayPeer* Target = nullptr;
        int64_t Begun = 0, Moved = 0; // microseconds; Moved: time of the last piece
        int Total = 0, Offset = 0;
        std::vector<std::byte> Data = {}; // the whole snapshot, if it is the host's
    };

    uint32_t Begin(RelayPeer& source, RelayPeer& target, int64_t now);
    void Give(RelayPeer& target, std::vector<std::byte> snapshot, int64_t now);

    // The transfer that a piece belongs to; null: it was abandoned. DataError: the piece is out of order.
    const Transfer* Take(const RelayPeer& source, const SnapshotMessage& piece, int64_t now);
    // The next piece of a snapshot from the host, and the peer to send it to.
    std::optional<SnapshotMessage> NextPiece(RelayPeer** target);
    void End(uint32_t id);
    void EndTo(const RelayPeer& target);

    bool HasTo(const RelayPeer& target) const;
    std::vector<Transfer> From(const RelayPeer& source) const;
    std::vector<Transfer> Stuck(int64_t now) const; // transfers whose source has timed out or is too slow

  private:
    std::vector<Transfer> m_transfers;
    uint32_t m_last = 0;
};

} // namespace lockstep
