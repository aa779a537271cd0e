#include "sim/setup/map_path.h"

namespace sim {

std::string MapAssetPath(const std::string& mapName) {
    std::string map = mapName;
    if (map.ends_with("Game")) map.resize(map.size() - 4); // suffix of battle scenes
    if (map == "AIVersus") return "Maps/Orchard";
    if (map == "AIReward") return "Maps/Quarry";
    const bool isTraining = map == "Train" || map == "AITraining" || map == "AIGetProp";
    return "Maps/" + (isTraining ? "Drill" : map);
}

} // namespace sim
