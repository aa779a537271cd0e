#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <span>
#include <vector>

#include "sim/model/fov_obstacle.h"

// Computes which parts of the ground obstacles hide from a viewer. Vectors are the world's X and Z. Each obstacle has
// two outermost points as seen by the viewer, and between them a near outline that blocks the view.
namespace client {

struct BlindSpotBox {
    glm::vec2 SampleMin{0}, SampleMax{0}; // the outermost points by angle, seen from the viewer
    // The other two corners. NormalMin: the nearer one; if the viewer faces one side, the one behind SampleMin.
    glm::vec2 NormalMin{0}, NormalMax{0};
};
struct BlindSpotCylinder {
    glm::vec2 SampleMin{0}, SampleMax{0}, Center{0};
    float Radius = 0;
};

namespace BlindSpotJobUtils {

constexpr float Threshold = 0.0001f;
constexpr float Nothing = 1000; // the distance where nothing blocks the view
constexpr int Bins = 1080;      // directions of a third of a degree each, from -180 degrees

// Computes the boxes' shapes as seen from this position, and updates the cylinders' outermost points.
void ScheduleJob(glm::vec3 position, const std::vector<sim::QFovObstacle>& boxList, std::span<BlindSpotBox> boxes,
                 std::span<BlindSpotCylinder> cylinders);
// The distance to the nearest obstacle in each direction.
void ScheduleConvertToPolarMapJob(glm::vec3 position, std::span<const BlindSpotBox> boxes,
                                  std::span<const BlindSpotCylinder> cylinders, std::span<float> polarMap);

BlindSpotBox GenerateBlindSpotBox(glm::vec3 position, glm::vec3 center, std::span<const glm::vec3> corners);
BlindSpotCylinder UpdateBlindSpotCylinder(glm::vec2 position, glm::vec2 center, float radius);
glm::vec2 Cartesian2DToPolar(glm::vec2 point); // distance, and degrees from X towards Z
// Intersects the line at this angle through the viewer, who is at the origin, with the near outline. False: no
// intersection.
bool TryGetBoxDepth(float degrees, glm::vec2 sampleMin, glm::vec2 sampleMax, glm::vec2 corner, glm::vec2& point);
bool TryGetCylinderDepth(float degrees, glm::vec2 center, float radius, glm::vec2& point);
bool FindIntersection(glm::vec2 from, float degrees, glm::vec2 a, glm::vec2 b, glm::vec2& point);
bool FindIntersection(glm::vec2 from, float degrees, glm::vec2 center, float radius, glm::vec2& point);

} // namespace BlindSpotJobUtils
} // namespace client
