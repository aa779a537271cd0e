#pragma once
#include <memory>
#include <string>

namespace client {

class MapScene;

// Builds the scene of the next battle's map in short steps while the loading screen is visible, so that no frame takes
// too long.
namespace MapPreparation {

void Begin(const std::string& map);                       // such as "Harbour"; does nothing if there is no such map
bool Step(double seconds);                                // works for about this time; false: finished
std::unique_ptr<MapScene> Finish(const std::string& map); // builds the rest at once; null: there is no such map

} // namespace MapPreparation
} // namespace client
