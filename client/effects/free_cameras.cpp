#include "client/effects/free_cameras.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/pointer.h"

namespace client {

using namespace engine;

COMPONENT(CameraMove, Component, entity, boundsCenter, boundsExtents, speed, inertia)
COMPONENT(CameraFollow3D, Component, entity, editMode, keepDir, keepFocus, enableRotate, enableLerp, autoRotate,
          moveSpeed, rotateSpeed, scaleEnabled, scalePCSpeed, scaleMSpeed, scaleMinLimit, scaleMaxLimit,
          scaleSmoothTime, yMinLimit, yMaxLimit)

namespace {

constexpr float WindowInches = 5; // assumed height of the window: drags are measured in inches

// A current touch, in inches, y up.
struct Finger {
    glm::vec2 At{0}, Delta{0};
    bool HasMoved = false;
};
auto& s_fingers = common::PerGame<std::map<int64_t, Finger>>();
glm::vec2 ToInches(glm::vec2 at) { return {at.x * WindowInches * 16 / 9, (1 - at.y) * WindowInches}; }

void UpdateFingers() {
    static auto& taken = common::PerGame<int>(-1);
    if (std::exchange(taken, Time::Frame()) == Time::Frame()) return;
    for (auto& [id, finger] : s_fingers) {
        finger.Delta = glm::vec2(0);
        finger.HasMoved = false;
    }
    for (const Press& press : Input::Presses()) {
        if (press.Finger == MouseFinger) continue;
        if (press.Phase == PressPhase::Ended || press.Phase == PressPhase::Cancelled) {
            s_fingers.erase(press.Finger);
            continue;
        }
        Finger& finger = s_fingers[press.Finger];
        const glm::vec2 at = ToInches(press.At);
        if (press.Phase == PressPhase::Moved) {
            finger.Delta += at - finger.At;
            finger.HasMoved = true;
        }
        finger.At = at;
    }
}

bool IsOverInterface(glm::vec2 at) { // at: fraction of the window, y down
    const Object* object = Pointers::At({at.x * float(Screen::Width()), (1 - at.y) * float(Screen::Height())});
    return object && object->Layer == Layers::Number("UI");
}

// Obstacles are approximated by their bounding spheres. One that contains the camera or its target, as the ground's
// does, hides nothing.
bool IsFreeBetween(glm::vec3 from, const Object& target) {
    const glm::vec3 to = target.WorldPosition(), offset = to - from;
    const float length = glm::dot(offset, offset);
    return std::ranges::none_of(Renderer::Live, [&](const Renderer* each) {
        if (each->Owner().IsBelow(target)) return false;
        const Bounds bounds = each->WorldBounds();
        auto holds = [&](glm::vec3 point) { return glm::distance(bounds.Center, point) < bounds.Radius; };
        const float nearest = length > 0 ? Clamp01(glm::dot(bounds.Center - from, offset) / length) : 0;
        return holds(from + offset * nearest) && !holds(from) && !holds(to);
    });
}

} // namespace

bool CameraMove::IsCameraMoving(float threshold) const {
    const glm::vec3 size = glm::abs(m_velocity);
    return std::max({size.x, size.y, size.z}) >= threshold;
}

void CameraMove::OnFrame() {
    UpdateFingers();
    if (!entity) return;
    const bool isHeld = Input::IsMouseHeld(0) || (!s_fingers.empty() && s_fingers.begin()->second.HasMoved);
    if (isHeld && IsOverInterface(Input::Mouse())) return;
    m_isDragging = DragByTouch() || DragByMouse();
    if (!m_isDragging) MoveByKeys();
}

bool CameraMove::DragByTouch() {
    if (s_fingers.size() != 1) return false;
    const Finger& finger = s_fingers.begin()->second;
    if (finger.HasMoved) {
        const glm::vec2 pan = finger.Delta * speed * 0.5f;
        Pan(pan);
        if (Time::Delta() > 0) m_velocity = glm::vec3(pan.x, 0, pan.y) / Time::Delta();
        m_heldStill = 0;
    } else if ((m_heldStill += Time::Delta() * 1000) > 100) {
        m_velocity = glm::vec3(0);
    }
    return true;
}

bool CameraMove::DragByMouse() {
    static glm::vec2 last(0);
    const glm::vec2 now = ToInches(Input::Mouse()), delta = now - std::exchange(last, now);
    if (!Input::IsMouseHeld(0) || Input::IsMouseHeld(1) || s_fingers.size() > 1) return false;
    const glm::vec2 pan = delta * speed * 0.5f;
    Pan(pan);
    if (Time::Delta() > 0) m_velocity = glm::vec3(pan.x, 0, pan.y) / Time::Delta();
    return true;
}

void CameraMove::MoveByKeys() {
    auto axis = [](Key back, Key back2, Key ahead, Key ahead2) {
        return float(int(Input::IsHeld(ahead) || Input::IsHeld(ahead2)) -
                     int(Input::IsHeld(back) || Input::IsHeld(back2)));
    };
    const glm::vec2 move(axis(Key::A, Key::Left, Key::D, Key::Right), axis(Key::S, Key::Down, Key::W, Key::Up));
    if (move != glm::vec2(0)) Pan(-move * speed * Time::Delta()); // a drag pulls the ground, a key moves the camera
}

void CameraMove::Pan(glm::vec2 delta) {
    glm::vec3 at = entity->WorldPosition() - entity->Forward() * delta.y - entity->Right() * delta.x;
    const glm::vec3 low = boundsCenter - boundsExtents, high = boundsCenter + boundsExtents;
    at.x = std::clamp(at.x, low.x, high.x);
    at.z = std::clamp(at.z, low.z, high.z);
    entity->SetWorldPosition(at);
}

void CameraMove::OnLateFrame() {
    if (!Owner().GetAbove<CameraFollow3D>()) ApplyInertia();
}

void CameraMove::ApplyInertia() {
    if (!entity || m_isDragging || glm::dot(m_velocity, m_velocity) < 1e-10f) return;
    m_velocity *= std::pow(inertia, Time::Delta());
    Pan(glm::vec2(m_velocity.x, m_velocity.z) * Time::Delta());
}

void CameraFollow3D::SetEntity(Object* target) {
    if (entity) entity->Tag.clear();
    entity = target;
    BeginFollow();
}
void CameraFollow3D::SetEditMode(bool on) {
    editMode = on;
    BeginFollow();
}

void CameraFollow3D::BeginFollow() {
    if (!entity) return common::SimLog::Warn("camera follow entity is null");
    entity->Tag = EntityTag;
    if (auto* model = entity->Get<Renderer>()) model->SetEnabled(editMode);
    FollowYaw();
    m_curOffset = m_originOffset = entity->WorldPosition() - Owner().WorldPosition();
    m_distance = glm::length(m_curOffset);
}

void CameraFollow3D::FollowYaw() {
    if (keepDir && !editMode) entity->SetWorldRotation(FromAngles({0, ToAngles(Owner().WorldRotation()).y, 0}));
}

void CameraFollow3D::Rescale(float distance) {
    m_distance = distance;
    m_originOffset = Normalized(m_originOffset) * distance;
    m_curOffset = Normalized(m_curOffset) * distance;
}

void CameraFollow3D::SetDistance(float distance, std::function<void(float)> callback) {
    if (callback) m_onDistance = std::move(callback);
    Rescale(std::max(distance, 0.1f));
    common::SimLog::Info("dis->{0}", m_distance);
    OnLateFrame();
}

void CameraFollow3D::OnFrame() {
    UpdateFingers();
    const bool isUsed = Input::Wheel() != 0 || (!s_fingers.empty() && s_fingers.begin()->second.HasMoved);
    if (!entity || (isUsed && IsOverInterface(Input::Mouse()))) return;
    if (scaleEnabled) Zoom();
    if (enableRotate) Rotate();
}

void CameraFollow3D::Zoom() {
    float change = Input::Wheel() * scalePCSpeed;
    if (s_fingers.size() >= 2) {
        const Finger &a = s_fingers.begin()->second, &b = std::next(s_fingers.begin())->second;
        const float span = glm::distance(a.At, b.At);
        if (m_lastSpan > 0 && a.HasMoved && b.HasMoved) change += (m_lastSpan - span) * scaleMSpeed;
        m_lastSpan = span;
    } else {
        m_lastSpan = 0;
    }
    if (change == 0) return;
    Rescale(std::max(m_distance + change, 0.1f));
    if (m_onDistance) m_onDistance(m_distance);
    common::SimLog::Info("dis->{0}", m_distance);
}

void CameraFollow3D::Rotate() {
    const glm::vec2 now = ToInches(Input::Mouse()), delta = now - std::exchange(m_lastMouse, now);
    if (!Input::IsMouseHeld(1)) return;
    m_rotated += delta * rotateSpeed;
    if (std::abs(m_rotated.y) > 360) m_rotated.y -= std::copysign(360.f, m_rotated.y);
    m_rotated.y = std::clamp(m_rotated.y, yMinLimit, yMaxLimit);
    m_curOffset = FromAngles({0, m_rotated.x, 0}) * (FromAngles({0, 0, m_rotated.y}) * m_originOffset);
}

// The first position with a free view, on the arc from the wanted one to the one straight above the entity; if there is
// none, the wanted one.
glm::vec3 CameraFollow3D::FreePlace(glm::vec3 wanted) const {
    const glm::vec3 center = entity->WorldPosition(), low = wanted - center, high = low + WorldUp * m_distance;
    for (const float share : {0.f, 0.25f, 0.5f, 0.75f, 1.f})
        if (const glm::vec3 place = center + Slerp(low, high, share); IsFreeBetween(place, *entity)) return place;
    return wanted;
}

void CameraFollow3D::OnLateFrame() {
    if (!entity) return;
    if (auto* pan = Owner().GetBelow<CameraMove>()) pan->ApplyInertia();
    if (editMode) BeginFollow();
    const float limit = std::clamp(m_distance, scaleMinLimit, scaleMaxLimit);
    if (limit != m_distance) Rescale(SmoothDamp(m_distance, limit, m_damping, scaleSmoothTime, Time::UnscaledDelta()));

    const float dt = Time::Delta();
    glm::vec3 wanted = entity->WorldPosition() - m_curOffset;
    if (keepFocus) wanted = FreePlace(wanted);
    const glm::quat look = LookAlong(entity->WorldPosition() - wanted);
    Owner().SetWorldRotation(enableLerp ? Slerp(Owner().WorldRotation(), look, dt * rotateSpeed) : look);
    Owner().SetWorldPosition(enableLerp ? Lerp(Owner().WorldPosition(), wanted, dt * moveSpeed) : wanted);
    FollowYaw();
    if (autoRotate) {
        Owner().SetWorldRotation(Slerp(Owner().WorldRotation(), look, dt * rotateSpeed));
    } else {
        const glm::vec3 angles = ToAngles(Owner().WorldRotation());
        Owner().SetWorldRotation(FromAngles({angles.x, angles.y, 0}));
    }
}

} // namespace client
