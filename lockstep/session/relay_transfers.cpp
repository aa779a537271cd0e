#include "lockstep/session/relay_transfers.h"

#include <algorithm>

namespace lockstep {

static constexpr int64_t Pause = 3'000'000; // microseconds without a piece after which a transfer has failed
// Microseconds for the whole snapshot, as a source could send many tiny pieces.
static constexpr int64_t Longest = 10'000'000;

uint32_t RelayTransfers::Begin(RelayPeer& source, RelayPeer& target, int64_t now) {
    m_transfers.push_back({++m_last, &source, &target, now, now});
    return m_last;
}

void RelayTransfers::Give(RelayPeer& target, std::vector<std::byte> snapshot, int64_t now) {
    const int total = int(snapshot.size());
    m_transfers.push_back({++m_last, nullptr, &target, now, now, total, 0, std::move(snapshot)});
}

const RelayTransfers::Transfer* RelayTransfers::Take(const RelayPeer& source, const SnapshotMessage& piece,
                                                     int64_t now) {
    auto transfer = std::find_if(m_transfers.begin(), m_transfers.end(), [&](const Transfer& each) {
        return each.Id == piece.Transfer && each.Source == &source;
    });
    if (transfer == m_transfers.end()) return nullptr;
    if (piece.Offset != transfer->Offset || (piece.Offset && piece.Total != transfer->Total))
        throw common::DataError("a snapshot piece out of order");
    transfer->Total = piece.Total;
    transfer->Offset += int(piece.Data.size());
    transfer->Moved = now;
    return &*transfer;
}

std::optional<SnapshotMessage> RelayTransfers::NextPiece(RelayPeer** target) {
    auto transfer = std::find_if(m_transfers.begin(), m_transfers.end(), [](const Transfer& t) { return !t.Source; });
    if (transfer == m_transfers.end()) return std::nullopt;
    const int size = std::min(int(SnapshotPiece), transfer->Total - transfer->Offset);
    auto from = transfer->Data.begin() + transfer->Offset;
    SnapshotMessage piece{transfer->Id, transfer->Total, transfer->Offset, {from, from + size}};
    *target = transfer->Target;
    transfer->Offset += size;
    if (transfer->Offset == transfer->Total) m_transfers.erase(transfer);
    return piece;
}

void RelayTransfers::End(uint32_t id) {
    std::erase_if(m_transfers, [id](const Transfer& each) { return each.Id == id; });
}
void RelayTransfers::EndTo(const RelayPeer& target) {
    std::erase_if(m_transfers, [&target](const Transfer& each) { return each.Target == &target; });
}

bool RelayTransfers::HasTo(const RelayPeer& target) const {
    return std::any_of(m_transfers.begin(), m_transfers.end(),
                       [&target](const Transfer& each) { return each.Target == &target; });
}
std::vector<RelayTransfers::Transfer> RelayTransfers::From(const RelayPeer& source) const {
    std::vector<Transfer> found;
    std::copy_if(m_transfers.begin(), m_transfers.end(), std::back_inserter(found),
                 [&source](const Transfer& each) { return each.Source == &source; });
    return found;
}
std::vector<RelayTransfers::Transfer> RelayTransfers::Stuck(int64_t now) const {
    std::vector<Transfer> found;
    for (const Transfer& each : m_transfers)
        if (each.Source && (!each.Source->IsPresent || now - each.Moved > Pause || now - each.Begun > Longest))
            found.push_back(each);
    return found;
}

} // namespace lockstep
