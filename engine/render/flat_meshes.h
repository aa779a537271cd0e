#pragma once
#include "engine/render/mesh.h"

namespace engine {

// The square from -1 to 1 that flat pictures are drawn on: particles, lines, marks.
const Mesh& Square();

} // namespace engine
