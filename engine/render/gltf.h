#pragma once
#include <string>

#include "engine/render/mesh.h"

namespace engine {

// An artist's model from a .gltf or .glb file, turned into our left-handed world. Colours come from the materials, the
// vertices' own and, for palettes, the picture at each vertex. Nodes and skins follow the joints of the same names
// ("Body", "Head", "ArmL", ...), each vertex its strongest one. Throws DataError.
MeshData ReadGltf(const std::string& file);

} // namespace engine
