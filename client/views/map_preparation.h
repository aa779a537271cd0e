#pragma once
#include <memory>
#include <string>

namespace client {

class MapScene;

// Builds the look of the next battle's map piece by piece while the loading screen stands, so that no frame of the way
// into the battle takes long.
namespace MapPreparation {

void Begin(const std::string& map);                       // "Harbour"; nothing for a scene without such a map
bool Step(double seconds);                                // for about so long; false: there is nothing left to do
std::unique_ptr<MapScene> Finish(const std::string& map); // what is missing, if only now begun, is built at once

} // namespace MapPreparation
} // namespace client
