#pragma once
#include <optional>

#include "lockstep/session/relay_peer.h"

namespace lockstep {

// Snapshots on their way to a peer: from another one, piece by piece as they come, or from the relay's host.
class RelayTransfers {
  public:
    struct Transfer {
        uint32_t Id = 0;
        RelayPeer* Source = nullptr; // null: the host
        RelayPeer* Target = nullptr;
        int64_t Begun = 0, Moved = 0;
        int Total = 0, Offset = 0;
        std::vector<std::byte> Data = {}; // the host's
    };

    uint32_t Begin(RelayPeer& source, RelayPeer& target, int64_t now);
    void Give(RelayPeer& target, std::vector<std::byte> snapshot, int64_t now);

    // Whose piece this is; null: that transfer has been given up. DataError: it comes in the wrong order.
    const Transfer* Take(const RelayPeer& source, const SnapshotMessage& piece, int64_t now);
    // The next piece of the host's.
    std::optional<SnapshotMessage> NextPiece(RelayPeer** target);
    void End(uint32_t id);
    void EndTo(const RelayPeer& target);

    bool HasTo(const RelayPeer& target) const;
    std::vector<Transfer> From(const RelayPeer& source) const;
    std::vector<Transfer> Stuck(int64_t now) const; // their sources have gone, or are too slow

  private:
    std::vector<Transfer> m_transfers;
    uint32_t m_last = 0;
};

} // namespace lockstep
