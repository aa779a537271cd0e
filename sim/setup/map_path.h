#pragma once
#include <string>

namespace sim {

// Name of a battle scene's rules: "HarbourGame" and "Harbour" have the rules Harbour.
std::string RulesName(std::string mapName);

// Path of the simulation map for a battle scene: "HarbourGame" and "Harbour" use Maps/Harbour. Scenes with other rules
// on it are called like "Harbour-NightGame". The scenes for training use another scene's map, most of them Maps/Drill.
std::string MapAssetPath(const std::string& mapName);

} // namespace sim
