#pragma once
#include <string>

#include "engine/render/mesh.h"

namespace engine {

// Reads a .gltf or .glb file and converts it to the left-handed world. Vertex colours combine the material's colour,
// vertex colours and the texture's colour at each vertex. Vertices are bound rigidly to the joint ("Body", "Head",
// "ArmL", ...) of their node, or to the strongest of their skin weights. Throws DataError.
MeshData ReadGltf(const std::string& file);

} // namespace engine
