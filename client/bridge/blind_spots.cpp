#include "client/bridge/blind_spots.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "client/bridge/numbers.h"

namespace client::BlindSpotJobUtils {

static constexpr float MaxFloat = std::numeric_limits<float>::max(), ToRadians = 0.017453292f, ToDegrees = 57.29578f;
static constexpr int Segment = 16; // bins between two exactly computed depths
static glm::vec2 Ground(glm::vec3 v) { return {v.x, v.z}; }

void ScheduleJob(glm::vec3 position, const std::vector<sim::QFovObstacle>& boxList, std::span<BlindSpotBox> boxes,
                 std::span<BlindSpotCylinder> cylinders) {
    for (size_t i = 0; i < std::min(boxList.size(), boxes.size()); ++i) {
        const sim::QFovObstacle& obstacle = boxList[i];
        const glm::vec3 center = ToScene(obstacle.Position), half = ToScene(obstacle.BoxExtents);
        const glm::quat turn = ToScene(obstacle.Rotation);
        glm::vec3 corners[4] = {{half.x, 0, half.z}, {-half.x, 0, half.z}, {-half.x, 0, -half.z}, {half.x, 0, -half.z}};
        for (glm::vec3& corner : corners) corner = center + turn * corner;
        boxes[i] = GenerateBlindSpotBox(position, center, corners);
    }
    for (BlindSpotCylinder& each : cylinders)
        each = UpdateBlindSpotCylinder(Ground(position), each.Center, each.Radius);
}

BlindSpotBox GenerateBlindSpotBox(glm::vec3 position, glm::vec3 center, std::span<const glm::vec3> corners) {
    const glm::vec2 ahead = Ground(center - position);
    glm::vec3 least(0), greatest(0), farthest(0), other(0);
    float leastAngle = MaxFloat, greatestAngle = -MaxFloat, greatestDistance = -MaxFloat;
    for (const glm::vec3& corner : corners) {
        const glm::vec2 offset = Ground(corner - position);
        const float along = glm::dot(ahead, offset), size = glm::length(ahead) * glm::length(offset);
        bool isFarthest = false;
        if (along > greatestDistance) {
            if (farthest != least && farthest != greatest) other = farthest;
            farthest = corner;
            greatestDistance = along;
            isFarthest = true;
        }
        // Neither rounding errors nor a viewer at the box's centre may give NaN.
        float angle = size > 0 ? std::acos(std::clamp(along / size, -1.f, 1.f)) : 0;
        if (ahead.x * offset.y - ahead.y * offset.x < 0) angle = -angle;
        const bool isGreatest = angle > greatestAngle;
        if (angle < leastAngle) {
            if (least != farthest) other = least;
            least = corner;
            leastAngle = angle;
        } else if (!isGreatest && !isFarthest) {
            other = corner;
        }
        if (isGreatest) {
            if (greatest != farthest) other = greatest;
            greatest = corner;
            greatestAngle = angle;
        }
    }
    if (other == least || other == greatest) other = farthest;
    const float corner = glm::dot(Ground(least - farthest), Ground(other - farthest));
    const bool isFarthestFirst = corner >= -Threshold && corner <= Threshold;
    return {Ground(least), Ground(greatest), Ground(isFarthestFirst ? farthest : other),
            Ground(isFarthestFirst ? other : farthest)};
}

BlindSpotCylinder UpdateBlindSpotCylinder(glm::vec2 position, glm::vec2 center, float radius) {
    // A viewer exactly at the centre has no direction to it: use any.
    const glm::vec2 back = position == center ? glm::vec2(1, 0) : glm::normalize(position - center);
    const glm::vec2 left = glm::normalize(center + radius * glm::vec2(-back.y, back.x) - position);
    const glm::vec2 right = glm::normalize(center + radius * glm::vec2(back.y, -back.x) - position);
    return {center + radius * glm::vec2(left.y, -left.x), center + radius * glm::vec2(-right.y, right.x), center,
            radius};
}

glm::vec2 Cartesian2DToPolar(glm::vec2 point) { return {glm::length(point), std::atan2(point.y, point.x) * ToDegrees}; }

namespace {

// Writes an obstacle's depths between its outermost points: exact ones every few bins, interpolated ones between them.
template <class Fn>
void Draw(std::span<float> map, glm::vec2 a, glm::vec2 b, const Fn& depthAt) {
    const int start = int(std::ceil((Cartesian2DToPolar(a).y + 180) * 3));
    int end = int(std::floor((Cartesian2DToPolar(b).y + 180) * 3));
    if (start > end) end += Bins; // the obstacle spans -180 degrees
    if (start > end) return;
    auto write = [map](int bin, float depth) {
        float& kept = map[size_t(bin % Bins)];
        kept = std::min(kept, depth);
    };
    if (start == end) return write(start, std::min(glm::length(a), glm::length(b)));
    float depth = glm::length(a);
    for (int cursor = start; cursor < end;) {
        const int next = std::min(cursor + Segment, end);
        float nextDepth = glm::length(b);
        glm::vec2 point;
        if (next < end) nextDepth = depthAt(float(next % Bins) / 3, point) ? glm::length(point) : depth;
        for (int bin = cursor; bin < next + (next == end); ++bin)
            write(bin, depth + (nextDepth - depth) * float(bin - cursor) / float(next - cursor));
        cursor = next;
        depth = nextDepth;
    }
}

} // namespace

void ScheduleConvertToPolarMapJob(glm::vec3 position, std::span<const BlindSpotBox> boxes,
                                  std::span<const BlindSpotCylinder> cylinders, std::span<float> polarMap) {
    std::fill(polarMap.begin(), polarMap.end(), Nothing);
    const glm::vec2 from = Ground(position);
    for (const BlindSpotBox& box : boxes) {
        const glm::vec2 a = box.SampleMin - from, b = box.SampleMax - from, corner = box.NormalMin - from;
        Draw(polarMap, a, b,
             [&](float degrees, glm::vec2& point) { return TryGetBoxDepth(degrees, a, b, corner, point); });
    }
    for (const BlindSpotCylinder& each : cylinders)
        Draw(polarMap, each.SampleMin - from, each.SampleMax - from, [&](float degrees, glm::vec2& point) {
            return TryGetCylinderDepth(degrees, each.Center - from, each.Radius, point);
        });
}

bool TryGetBoxDepth(float degrees, glm::vec2 a, glm::vec2 b, glm::vec2 corner, glm::vec2& point) {
    constexpr glm::vec2 viewer(0);
    if (std::abs(glm::dot(a - b, a - corner)) < Threshold) return FindIntersection(viewer, degrees, a, b, point);
    return FindIntersection(viewer, degrees, a, corner, point) || FindIntersection(viewer, degrees, corner, b, point);
}

bool TryGetCylinderDepth(float degrees, glm::vec2 center, float radius, glm::vec2& point) {
    return FindIntersection(glm::vec2(0), degrees, center, radius, point);
}

bool FindIntersection(glm::vec2 from, float degrees, glm::vec2 a, glm::vec2 b, glm::vec2& point) {
    point = glm::vec2(0);
    const float slope = std::tan(degrees * ToRadians), edge = (b.y - a.y) / (b.x - a.x + 1.1920929e-7f);
    if (edge == slope) return false;
    const float height = from.y - from.x * slope, x = (a.y - a.x * edge - height) / (slope - edge);
    const float y = height + x * slope;
    const glm::vec2 low = glm::min(a, b) - Threshold, high = glm::max(a, b) + Threshold;
    if (x < low.x || x > high.x || y < low.y || y > high.y) return false;
    point = {x, y};
    return true;
}

bool FindIntersection(glm::vec2 from, float degrees, glm::vec2 center, float radius, glm::vec2& point) {
    point = glm::vec2(0);
    const float slope = std::tan(degrees * ToRadians), height = from.y - from.x * slope, off = height - center.y;
    const float a = 1 + slope * slope, b = 2 * slope * off - 2 * center.x;
    const float c = center.x * center.x + off * off - radius * radius, root = b * b - 4 * a * c;
    if (root < 0) return false;
    const float x1 = (-b - std::sqrt(root)) / (2 * a), x2 = (-b + std::sqrt(root)) / (2 * a);
    const float x = std::abs(x1 - from.x) < std::abs(x2 - from.x) ? x1 : x2;
    point = {x, height + slope * x};
    return true;
}

} // namespace client::BlindSpotJobUtils
