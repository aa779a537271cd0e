#pragma once
#include <deque>
#include <optional>

#include "lockstep/session/protocol.h"

// Snapshots travel in pieces: those that other peers asked for, and the one that comes to this peer.
namespace lockstep {

class SnapshotTransfers {
  public:
    bool IsBusy() const { return m_outgoing.size() >= MaxOutgoing; }
    void Give(uint32_t transfer, std::vector<std::byte> snapshot);
    std::optional<SnapshotMessage> NextPiece(); // to be sent; none: all went out
    // The snapshot, once its last piece has come.
    std::optional<std::vector<std::byte>> Take(const SnapshotMessage& piece);

  private:
    struct Outgoing {
        uint32_t Transfer;
        std::vector<std::byte> Data;
        size_t Sent = 0;
    };
    static constexpr size_t MaxOutgoing = 4;

    std::deque<Outgoing> m_outgoing;
    uint32_t m_incoming = 0; // the transfer that m_received belongs to
    std::vector<std::byte> m_received;
};

} // namespace lockstep
