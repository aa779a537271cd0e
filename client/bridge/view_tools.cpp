#include "client/bridge/view_tools.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/world_camera.h"
#include "engine/render/camera.h"
#include "engine/scene/maths.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"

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

LimitedPoint LimitV2(const engine::Object& rect, vec2 point, float inset) {
    const vec2 middle = CameraFollow::Moffset, half = engine::SizeOf(rect) / 2.f - inset;
    vec2 offset = point - middle;
    if (std::abs(offset.x) < 0.1f) {
        const float y = std::clamp(offset.y, -half.y, half.y);
        return {middle + vec2(offset.x, y), y != offset.y};
    }
    const float slope = offset.y / offset.x;
    if (std::abs(offset.x) > half.x) {
        const float x = std::copysign(half.x, offset.x);
        if (std::abs(slope * x) < half.y) return {middle + vec2(x, slope * x), true};
    } else if (std::abs(offset.y) < half.y)
        return {point, false};
    const float y = std::clamp(offset.y, -half.y, half.y);
    return {middle + vec2(y / slope, y), std::abs(offset.x) > half.x || y != offset.y};
}

} // namespace client::UIViewTools
