#include "engine/render/camera.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace engine {
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

COMPONENT(Camera, Component, fieldOfView, orthographic, orthographicSize, nearClip, farClip, clearFlags,
          backgroundColor, depth, hiddenLayers, viewport, role, stack, rendererIndex)

Camera* Camera::Main;
std::vector<Camera*> Camera::Live;
vec2 Camera::ScreenSize{1280, 720};

std::optional<vec3> Ray::AtHeight(float y) const {
    const float far = (y - Origin.y) / Direction.y;
    if (Direction.y == 0 || far < 0) return std::nullopt;
    return Origin + Direction * far;
}

void Camera::OnAwake() {
    for (int layer : hiddenLayers) CullingMask &= ~(1u << (layer & 31));
}
void Camera::OnEnable() {
    Live.push_back(this);
    ChooseMain();
}
void Camera::OnDisable() {
    std::erase(Live, this);
    ChooseMain();
}
void Camera::ChooseMain() {
    auto shows = [](const Camera* each) { return each->role == CameraRole::Base && !each->TargetTexture; };
    auto first = std::find_if(Live.begin(), Live.end(), shows);
    Main = first == Live.end() ? nullptr : *first;
}

void Camera::LookAt(vec3 eye, vec3 target) {
    const vec3 forward = glm::normalize(target - eye);
    const vec3 up = std::abs(forward.y) > .9999f ? vec3(0, 0, 1) : vec3(0, 1, 0);
    Owner().Position = eye;
    Owner().Rotation = glm::quatLookAtLH(forward, up);
}
vec3 Camera::Eye() const { return Owner().WorldPosition(); }
vec3 Camera::Right() const { return glm::normalize(vec3(Owner().World()[0])); }
vec3 Camera::Forward() const { return glm::normalize(vec3(Owner().World()[2])); }

vec2 Camera::TargetSize() const {
    return TargetTexture ? vec2(TargetTexture->Width(), TargetTexture->Height()) : ScreenSize;
}
float Camera::Aspect() const {
    const vec2 size = TargetSize() * vec2(viewport.z, viewport.w);
    return size.x / std::max(size.y, 1.f);
}
mat4 Camera::View() const {
    const mat4 place = Owner().World();
    const vec3 eye(place[3]);
    return glm::lookAtLH(eye, eye + vec3(place[2]), vec3(place[1]));
}
mat4 Camera::Projection() const {
    if (!orthographic) return glm::perspectiveLH_NO(glm::radians(fieldOfView), Aspect(), nearClip, farClip);
    const float high = orthographicSize, wide = high * Aspect();
    return glm::orthoLH_NO(-wide, wide, -high, high, nearClip, farClip);
}

vec3 Camera::WorldToViewport(vec3 world) const {
    const vec4 inView = View() * vec4(world, 1), clip = Projection() * inView;
    const float by = clip.w != 0 ? clip.w : 1e-6f;
    return {clip.x / by * .5f + .5f, clip.y / by * .5f + .5f, inView.z};
}
vec3 Camera::ViewportToScreen(vec3 point) const {
    const vec2 size = TargetSize();
    return {(viewport.x + point.x * viewport.z) * size.x, (viewport.y + point.y * viewport.w) * size.y, point.z};
}
vec3 Camera::ScreenToViewport(vec3 point) const {
    const vec2 size = TargetSize();
    return {(point.x / size.x - viewport.x) / viewport.z, (point.y / size.y - viewport.y) / viewport.w, point.z};
}
Ray Camera::ViewportToRay(vec2 point) const {
    const mat4 back = glm::inverse(ViewProjection());
    const vec2 at = point * 2.f - 1.f;
    const vec4 near = back * vec4(at, -1, 1), far = back * vec4(at, 1, 1);
    const vec3 from = vec3(near) / near.w;
    return {from, glm::normalize(vec3(far) / far.w - from)};
}
vec3 Camera::ViewportToWorld(vec3 point) const {
    const Ray ray = ViewportToRay(vec2(point));
    const vec3 forward = Forward();
    const float start = glm::dot(ray.Origin - Eye(), forward);
    return ray.Origin + ray.Direction * ((point.z - start) / glm::dot(ray.Direction, forward));
}
Ray Camera::ScreenToRay(vec2 point) const { return ViewportToRay(vec2(ScreenToViewport(vec3(point, 0)))); }

} // namespace engine
