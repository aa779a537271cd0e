#pragma once
#include <glm/mat3x3.hpp>

// Projection of the interface onto the screen. By default it is flat; a camera can show it as a panel within the 3D
// scene. Presses use the same projection.
namespace engine::Interface {

// Projective transform from the flat interface to the screen. Coordinates go from -1 to 1; divide the result by z.
const glm::mat3& Lens();
void SetLens(const glm::mat3& lens);
inline bool IsFlat() { return Lens() == glm::mat3(1); }

} // namespace engine::Interface
