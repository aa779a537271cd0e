#pragma once
#include <string>

namespace sim {

// Path of the simulation map for a battle scene: "HarbourGame" and "Harbour" use Maps/Harbour. The scenes for training
// use another scene's map, most of them Maps/Drill.
std::string MapAssetPath(const std::string& mapName);

} // namespace sim
