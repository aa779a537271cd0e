#pragma once
#include "engine/render/mesh.h"

namespace engine {

// A square from -1 to 1, for particles, lines and ground marks.
const Mesh& Square();

} // namespace engine
