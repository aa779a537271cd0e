#pragma once
#include <glm/vec2.hpp>

#include "engine/render/mesh.h"

// The shapes that models are made of, around their middle.
namespace engine::shapes {

MeshData Box(glm::vec3 size, float bevel, glm::vec2 taper); // taper: how wide its top is, in parts of the bottom
MeshData Ball(glm::vec3 radii, int sides);
MeshData Tube(float below, float above, float length, float bevel, int sides);
MeshData Turn(const std::vector<glm::vec2>& profile, int sides); // turned around Y
MeshData Limb(glm::vec3 from, glm::vec3 to, float fromRadius, float toRadius, int sides, int arcs);
// An outline in x and z, drawn up. Seen from its middle, every point must be visible.
MeshData Slab(const std::vector<glm::vec2>& outline, float height, float bevel, float taper);

} // namespace engine::shapes
