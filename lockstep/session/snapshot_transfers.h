#pragma once
#include <deque>
#include <optional>

#include "lockstep/session/protocol.h"

// A peer's side of snapshot transfers: splits the snapshots that others requested into pieces, and joins the pieces of
// the one that it receives.
namespace lockstep {

class SnapshotTransfers {
  public:
    bool IsBusy() const { return m_outgoing.size() >= MaxOutgoing; }
    void Give(uint32_t transfer, std::vector<std::byte> snapshot);
    std::optional<SnapshotMessage> NextPiece(); // the next piece to send; none: all were sent
    // Returns the snapshot with its last piece.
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
