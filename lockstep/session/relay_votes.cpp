#include "lockstep/session/relay_votes.h"

#include <algorithm>

namespace lockstep {

static constexpr size_t TicksKept = 8;

const RelayVotes::Values* RelayVotes::Add(int tick, RelayPeer& voter, uint64_t checksum) {
    if (m_ticks.size() >= TicksKept && tick < m_ticks.begin()->first) return nullptr;
    Values& values = m_ticks[tick];
    values[&voter] = checksum;
    if (m_ticks.size() > TicksKept) m_ticks.erase(m_ticks.begin());
    return &values;
}

bool RelayVotes::Agree(const Values& values) {
    return std::all_of(values.begin(), values.end(),
                       [&](const auto& vote) { return vote.second == values.begin()->second; });
}

std::optional<uint64_t> RelayVotes::Majority(const Values& values, size_t peers) {
    std::map<uint64_t, size_t> votes;
    for (const auto& [voter, checksum] : values)
        if (++votes[checksum] * 2 > peers) return checksum;
    return std::nullopt;
}

} // namespace lockstep
