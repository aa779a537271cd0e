#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <optional>

#include "engine/ui/rectangle.h"

namespace engine {
struct Camera;
}

// Converts positions in the battle to positions on the screen, for markers over things and at the screen's edge. Points
// behind the camera are mirrored through the screen's lower left corner.
namespace client::UIViewTools {

glm::vec2 GetViewPoint(const engine::Object& rect, glm::vec3 world); // relative to the rectangle's pivot
// Shifts a position on the ground, the more the farther it is from the view's centre: a marker high above it would
// otherwise seem to lean away from there.
glm::vec3 Correct(const engine::Camera& camera, glm::vec3 world, float correctLeft, float correctUp = 0);
// Corrects the position, and converts it to units from the canvas's centre. Nullopt: there is no camera.
std::optional<glm::vec2> WordToViewPoint(glm::vec3 world, float correctLeft = 0, float correctUp = 0);

struct LimitedPoint {
    glm::vec2 Point;
    bool IsCorrected; // the given point was outside
};
// Moves a point outside the rectangle, less the inset, to its edge, along the line to the view's centre.
LimitedPoint LimitV2(const engine::Object& rect, glm::vec2 point, float inset);

} // namespace client::UIViewTools
