#pragma once
#include <string>

namespace sim {

// The simulation's map of a battle scene: "HarbourGame" and "Harbour" are Maps/Harbour, the training ground is the
// drill's.
std::string MapAssetPath(const std::string& mapName);

} // namespace sim
