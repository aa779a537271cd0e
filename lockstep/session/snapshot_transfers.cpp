#include "lockstep/session/snapshot_transfers.h"

#include <algorithm>
#include <utility>

namespace lockstep {

void SnapshotTransfers::Give(uint32_t transfer, std::vector<std::byte> snapshot) {
    m_outgoing.push_back({transfer, std::move(snapshot)});
}

std::optional<SnapshotMessage> SnapshotTransfers::NextPiece() {
    if (m_outgoing.empty()) return std::nullopt;
    Outgoing& next = m_outgoing.front();
    size_t size = std::min(SnapshotPiece, next.Data.size() - next.Sent);
    auto from = next.Data.begin() + ptrdiff_t(next.Sent);
    SnapshotMessage piece{next.Transfer, int32_t(next.Data.size()), int32_t(next.Sent), {from, from + ptrdiff_t(size)}};
    next.Sent += size;
    if (next.Sent == next.Data.size()) m_outgoing.pop_front();
    return piece;
}

std::optional<std::vector<std::byte>> SnapshotTransfers::Take(const SnapshotMessage& piece) {
    if (piece.Offset == 0) {
        m_incoming = piece.Transfer;
        m_received.clear();
    }
    if (piece.Transfer != m_incoming || size_t(piece.Offset) != m_received.size()) return std::nullopt;
    m_received.insert(m_received.end(), piece.Data.begin(), piece.Data.end());
    if (m_received.size() < size_t(piece.Total)) return std::nullopt;
    return std::exchange(m_received, {});
}

} // namespace lockstep
