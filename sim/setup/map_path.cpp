#include "sim/setup/map_path.h"

namespace sim {

std::string RulesName(std::string mapName) {
    if (mapName.ends_with("Game")) mapName.resize(mapName.size() - 4); // suffix of battle scenes
    return mapName;
}

std::string MapAssetPath(const std::string& mapName) {
    const std::string rules = RulesName(mapName);
    if (rules == "AIVersus") return "Maps/Orchard";
    if (rules == "AIReward") return "Maps/Quarry";
    const bool isTraining = rules == "Train" || rules == "AITraining" || rules == "AIGetProp";
    return "Maps/" + (isTraining ? "Drill" : rules.substr(0, rules.find('-')));
}

} // namespace sim
