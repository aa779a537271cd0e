#pragma once
#include <glm/mat3x3.hpp>

// Through what the interface is looked at. As a rule it lies flat on the screen; a camera may see it as a board that
// stands in its scene. Presses follow what one sees.
namespace engine::Interface {

// From the flat picture to the one on the screen: x, y (-1 to 1) and 1, the result divided by its third number.
const glm::mat3& Lens();
void SetLens(const glm::mat3& lens);
inline bool IsFlat() { return Lens() == glm::mat3(1); }

} // namespace engine::Interface
