#include "client/bridge/view_tools.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <vector>

#include "client/bridge/camera_follow.h"
#include "client/bridge/world_camera.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/scene/maths.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"

namespace client {

COMPONENT(KeptClear, engine::Component)
static std::vector<engine::Ref<KeptClear>> s_keptClear;
void KeptClear::OnEnable() { s_keptClear.emplace_back(this); }
void KeptClear::OnDisable() {
    std::erase_if(s_keptClear, [this](const auto& each) { return !each || each == this; });
}

} // namespace client
namespace client::UIViewTools {

using glm::vec2, glm::vec3;

static const engine::Camera* MainCamera() {
    if (const engine::Camera* camera = WorldCamera.Get()) return camera;
    return engine::Camera::Main;
}
static vec2 ToScreen(const engine::Camera& camera, vec3 world) {
    const vec3 point = camera.WorldToScreen(world);
    return point.z < 0 ? -vec2(point) : vec2(point);
}

vec2 GetViewPoint(const engine::Object& rect, vec3 world) {
    const engine::Camera* camera = MainCamera();
    return camera ? engine::ScreenToLocal(rect, ToScreen(*camera, world)) : vec2(0);
}

vec3 Correct(const engine::Camera& camera, vec3 world, float correctLeft, float correctUp) {
    const vec3 direction = engine::Normalized(world - camera.Eye());
    world.x -= glm::dot(camera.Right(), direction) * correctLeft;
    world.z += glm::dot(camera.Forward(), direction) * correctUp;
    return world;
}

std::optional<vec2> WordToViewPoint(vec3 world, float correctLeft, float correctUp) {
    const engine::Camera* camera = MainCamera();
    if (!camera) return {};
    return engine::Screen::ToCanvas(ToScreen(*camera, Correct(*camera, world, correctLeft, correctUp)));
}

// Towards the middle until it stands before the box.
static bool StepBefore(vec2 low, vec2 high, vec2 middle, vec2& point) {
    if (point.x <= low.x || point.y <= low.y || point.x >= high.x || point.y >= high.y) return false;
    float part = 0; // of the way out from the middle
    for (int axis : {0, 1}) {
        const float edge = middle[axis] < low[axis] ? low[axis] : high[axis];
        if (middle[axis] < low[axis] || middle[axis] > high[axis])
            part = std::max(part, (edge - middle[axis]) / (point[axis] - middle[axis]));
    }
    if (part == 0) return false; // the middle itself is covered
    point = middle + (point - middle) * part;
    return true;
}

std::vector<ClearArea> ClearAreas(const engine::Object& rect) {
    std::vector<ClearArea> areas;
    for (const auto& clear : s_keptClear) {
        if (!engine::ShowsInScene(clear->Owner())) continue;
        const auto corners = engine::CornersOf(clear->Owner());
        const vec2 low = engine::ToLocal(rect, corners[0]), high = engine::ToLocal(rect, corners[2]);
        if (low.x < high.x && low.y < high.y) areas.push_back({low, high}); // an empty list covers nothing
    }
    return areas;
}

LimitedPoint LimitV2(const engine::Object& rect, vec2 point, float inset) {
    return LimitV2(engine::SizeOf(rect), ClearAreas(rect), point, inset);
}

LimitedPoint LimitV2(vec2 size, std::span<const ClearArea> areas, vec2 point, float inset) {
    LimitedPoint limited = LimitV2(size, point, inset);
    const float room = inset * 0.6f;       // a sign is smaller than what it keeps from the edge
    for (int pass = 0; pass < 3; ++pass) { // beside one thing may be the next
        bool hasMoved = false;
        for (const auto& [low, high] : areas)
            hasMoved |= StepBefore(low - room, high + room, CameraFollow::Moffset, limited.Point);
        if (!hasMoved) break;
        limited.IsCorrected = true;
    }
    return limited;
}

LimitedPoint LimitV2(vec2 size, vec2 point, float inset) {
    const vec2 middle = CameraFollow::Moffset, half = size / 2.f - inset;
    vec2 way = point - middle;
    if (std::abs(way.x) < 0.1f) {
        const float y = std::clamp(way.y, -half.y, half.y);
        return {middle + vec2(way.x, y), y != way.y};
    }
    const float slope = way.y / way.x;
    if (std::abs(way.x) > half.x) {
        const float x = std::copysign(half.x, way.x);
        if (std::abs(slope * x) < half.y) return {middle + vec2(x, slope * x), true};
    } else if (std::abs(way.y) < half.y)
        return {point, false};
    const float y = std::clamp(way.y, -half.y, half.y);
    return {middle + vec2(y / slope, y), std::abs(way.x) > half.x || y != way.y};
}

} // namespace client::UIViewTools
