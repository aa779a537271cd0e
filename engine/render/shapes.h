#pragma once
#include <glm/vec2.hpp>

#include "engine/render/mesh.h"

// Basic shapes of models, centred at the origin.
namespace engine::shapes {

MeshData Box(glm::vec3 size, float bevel, glm::vec2 taper); // taper: width of the top relative to the bottom
MeshData Ball(glm::vec3 radii, int sides);
MeshData Tube(float below, float above, float length, float bevel, int sides);
MeshData Lathe(const std::vector<glm::vec2>& profile, int sides); // around Y
MeshData Limb(glm::vec3 from, glm::vec3 to, float fromRadius, float toRadius, int sides, int arcs);
// Extrudes an outline in x and z along Y. All its points must be visible from the centre.
MeshData Slab(const std::vector<glm::vec2>& outline, float height, float bevel, float taper);

} // namespace engine::shapes
