#pragma once

namespace lockstep {
class AssetRegistry;
}

namespace sim {

struct IAIData;

namespace AICoreSystem {

// Throws DataError if a character's planner uses an entry that its blackboard doesn't declare. Call it after all
// blackboards are merged.
void CheckBlackboardKeys(const lockstep::AssetRegistry& assets, const IAIData& data);

} // namespace AICoreSystem
} // namespace sim
