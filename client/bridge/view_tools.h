#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <optional>

#include "engine/ui/rectangle.h"

namespace engine {
struct Camera;
}

// Where things of the battle stand on the screen, for markers over them and at its edge. What is behind the camera
// comes out mirrored through the screen's lower left corner.
namespace client::UIViewTools {

glm::vec2 GetViewPoint(const engine::Object& rect, glm::vec3 world); // from the rectangle's pivot
// Moves a place on the ground, the more the farther it lies from the camera's middle: what stands high over its thing
// seems to lean away from there.
glm::vec3 Correct(const engine::Camera& camera, glm::vec3 world, float correctLeft, float correctUp = 0);
// In units from the middle of the canvas, for a place that is corrected first. Nothing: there is no camera.
std::optional<glm::vec2> WordToViewPoint(glm::vec3 world, float correctLeft = 0, float correctUp = 0);

struct LimitedPoint {
    glm::vec2 Point;
    bool IsCorrected; // it lay outside
};
// Moves a point that lies outside back to the edge less the inset, along its way to the middle of the view.
LimitedPoint LimitV2(const engine::Object& rect, glm::vec2 point, float inset);

} // namespace client::UIViewTools
