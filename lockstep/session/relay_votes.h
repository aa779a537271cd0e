#pragma once
#include <map>
#include <optional>

#include "lockstep/session/relay_peer.h"

namespace lockstep {

// Detects desyncs: holds the checksums that the peers reported for the last few checksum ticks.
class RelayVotes {
  public:
    using Values = std::map<RelayPeer*, uint64_t>; // checksums by peer

    // Records a peer's checksum. Returns all checksums of the tick; null: the tick is too old.
    const Values* Add(int tick, RelayPeer& voter, uint64_t checksum);
    static bool Agree(const Values& values);
    // The checksum of more than half of `peers`, if there is one. With two peers they must agree.
    static std::optional<uint64_t> Majority(const Values& values, size_t peers);

  private:
    std::map<int, Values> m_ticks;
};

} // namespace lockstep
