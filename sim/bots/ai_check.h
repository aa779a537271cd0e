#pragma once

namespace lockstep {
class AssetRegistry;
}

namespace sim {

struct IAIData;

namespace AICoreSystem {

// DataError when a character's planner uses a blackboard entry that the board it runs with doesn't declare. For after
// all boards are merged.
void CheckBlackboardKeys(const lockstep::AssetRegistry& assets, const IAIData& data);

} // namespace AICoreSystem
} // namespace sim
