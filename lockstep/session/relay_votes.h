#pragma once
#include <map>
#include <optional>

#include "lockstep/session/relay_peer.h"

namespace lockstep {

// What the peers' frames were at the ticks that all check.
class RelayVotes {
  public:
    using Values = std::map<RelayPeer*, uint64_t>; // checksums

    const Values* Add(int tick, RelayPeer& voter, uint64_t checksum); // null: too long ago
    static bool Agree(const Values& values);
    // What more than half of so many peers have. Two of them can't outvote each other.
    static std::optional<uint64_t> Majority(const Values& values, size_t peers);

  private:
    std::map<int, Values> m_ticks;
};

} // namespace lockstep
