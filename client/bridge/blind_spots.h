#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <span>
#include <vector>

#include "sim/model/fov_obstacle.h"

// What things hide from somebody who looks around, on the ground: vectors are the world's X and Z. Each thing has two
// outermost points as he sees it and a near outline between them, behind which nothing is seen.
namespace client {

struct BlindSpotBox {
    glm::vec2 SampleMin{0}, SampleMax{0}; // by angle, seen from the viewer
    glm::vec2 NormalMin{0}, NormalMax{0}; // the first one is the outline's corner between them
};
struct BlindSpotCylinder {
    glm::vec2 SampleMin{0}, SampleMax{0}, Center{0};
    float Radius = 0;
};

namespace BlindSpotJobUtils {

constexpr float Threshold = 0.0001f;
constexpr float Nothing = 1000; // the distance where nothing blocks the view
constexpr int Bins = 1080;      // of a third of a degree, from -180 degrees on

// From the obstacles to shapes as seen from this place; cylinders only get new outermost points.
void ScheduleJob(glm::vec3 position, const std::vector<sim::QFovObstacle>& boxList, std::span<BlindSpotBox> boxes,
                 std::span<BlindSpotCylinder> cylinders);
// The nearest blocked distance in every direction.
void ScheduleConvertToPolarMapJob(glm::vec3 position, std::span<const BlindSpotBox> boxes,
                                  std::span<const BlindSpotCylinder> cylinders, std::span<float> polarMap);

BlindSpotBox GenerateBlindSpotBox(glm::vec3 position, glm::vec3 center, std::span<const glm::vec3> corners);
BlindSpotCylinder UpdateBlindSpotCylinder(glm::vec2 position, glm::vec2 center, float radius);
glm::vec2 Cartesian2DToPolar(glm::vec2 point); // distance, and degrees from X towards Z
// Where the line at this angle through the viewer, who stands at zero, meets the near outline. False: it misses it.
bool TryGetBoxDepth(float degrees, glm::vec2 sampleMin, glm::vec2 sampleMax, glm::vec2 corner, glm::vec2& point);
bool TryGetCylinderDepth(float degrees, glm::vec2 center, float radius, glm::vec2& point);
bool FindIntersection(glm::vec2 from, float degrees, glm::vec2 a, glm::vec2 b, glm::vec2& point);
bool FindIntersection(glm::vec2 from, float degrees, glm::vec2 center, float radius, glm::vec2& point);

} // namespace BlindSpotJobUtils
} // namespace client
