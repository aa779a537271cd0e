#include "client/input/simple_joysticks.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/input/stick_control.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"
#include "sim/model/frame.h"
#include "sim/model/weapon.h"
#include "sim/tables/weapon_config.h"

namespace client {
using glm::vec2;

COMPONENT(AttackJoystick, engine::Component, an, background, thumb, cancelImage, cancelTran, moveThreshold)
COMPONENT(GeneralJoystick, engine::Component, thumb, moveThreshold)
COMPONENT(MovableJoystick, engine::Component, an, background, thumb, cancelImage)

vec2 SimpleJoystick::Towards(vec2 at, vec2 middle) {
    vec2 axis = (at - middle) / m_movableRadius;
    if (const float length = glm::length(axis); length > 1) axis /= length;
    if (thumb) engine::SetLocalPosition(*thumb, middle + axis * m_movableRadius);
    return axis;
}
void SimpleJoystick::PlaceAt(vec2 at) {
    if (background) engine::SetLocalPosition(*background, at);
    if (thumb) engine::SetLocalPosition(*thumb, at);
}
void SimpleJoystick::Rest() {
    SetShown(cancelImage, false);
    PlaceAt(m_originPosition);
    Axis = vec2(0);
    IsDown = false;
    SetAlpha(0.5f);
}
void SimpleJoystick::SetAlpha(float alpha) {
    if (auto* group = Owner().Get<engine::Group>()) group->alpha = alpha;
}

// --- Attack

void AttackJoystick::OnAwake() {
    m_originPosition = engine::LocalPosition(*background);
    m_movableRadius = engine::SizeOf(*background).x / 2;
}
void AttackJoystick::OnEnable() {
    ShowCancel(false);
    Rest();
}
void AttackJoystick::ShowCancel(bool isShown) {
    sim::Frame* frame = isShown ? VorlanTools::GetFrameVerified() : nullptr;
    const lockstep::EntityHandle own = CameraFollow::Self();
    const auto* hands = frame ? frame->TryGet<sim::WeaponContainer>(own) : nullptr;
    const int weapon = hands ? sim::WeaponUtils::Weapon(*hands).WeaponId : 0;
    SetShown(cancelTran, weapon != 0 && sim::WeaponConfig::GetData(weapon).OptType != sim::WeaponOptType::Continuation);
}
void AttackJoystick::Update(vec2 at) { Axis = m_moveDistance < moveThreshold ? vec2(0) : Towards(at, m_downPos); }
void AttackJoystick::OnPointerDown(Pointer& pointer) {
    const vec2 at = pointer.In(Owner());
    ShowCancel(true);
    PlaceAt(at);
    m_moveDistance = 0;
    m_downPos = at;
    Update(at);
    IsDown = true;
    onTouchBegin.Raise(Axis);
    SetAlpha(1);
}
void AttackJoystick::OnDrag(Pointer& pointer) {
    ShowCancel(true);
    SetShown(cancelImage, true);
    vec2 offset = pointer.In(Owner()) - m_downPos;
    if (const float length = glm::length(offset); length > m_movableRadius) offset *= m_movableRadius / length;
    m_moveDistance += glm::length(offset) / m_movableRadius;
    Update(m_downPos + offset);
    onTouchMove.Raise(Axis);
}
void AttackJoystick::OnPointerUp(Pointer& pointer) {
    const vec2 at = pointer.In(Owner());
    const bool isOff =
        cancelTran && cancelTran->IsActive() && engine::BoxOf(*cancelTran).Contains(pointer.In(*cancelTran));
    ShowCancel(false);
    m_moveDistance += glm::distance(m_downPos, at);
    Update(at);
    IsDown = false;
    onTouchEnd.Raise(Axis, isOff);
    Rest();
    if (an) an->Play();
}

// --- General

void GeneralJoystick::OnAwake() {
    m_originPosition = engine::LocalPosition(*thumb);
    m_movableRadius = engine::SizeOf(Owner()).x / 2;
    m_thumbRadius = engine::SizeOf(*thumb).x / 2;
}
void GeneralJoystick::OnEnable() {
    PlaceAt(m_originPosition);
    IsDown = false;
}
void GeneralJoystick::Update(vec2 at) {
    Axis = m_moveDistance < moveThreshold ? vec2(0) : Towards(at, m_originPosition);
}
void GeneralJoystick::OnPointerDown(Pointer& pointer) {
    m_moveDistance = 0;
    m_downPos = pointer.In(Owner());
    Update(m_downPos);
    IsDown = true;
    onTouchBegin.Raise(Axis);
}
void GeneralJoystick::OnDrag(Pointer& pointer) {
    if (!m_canDrag) return;
    const vec2 at = pointer.In(Owner());
    m_moveDistance += glm::distance(m_downPos, at) / m_movableRadius;
    m_downPos = at;
    Update(at);
    IsDown = true;
    onTouchMove.Raise(Axis);
}
void GeneralJoystick::OnPointerUp(Pointer& pointer) {
    const vec2 at = pointer.In(Owner());
    m_moveDistance += glm::distance(m_downPos, at);
    m_downPos = at;
    Update(at);
    IsDown = false;
    onTouchEnd.Raise(Axis, !m_canDrag && glm::distance(m_originPosition, at) >= m_thumbRadius);
    Axis = Towards(m_originPosition, m_originPosition);
}

// --- Movable

void MovableJoystick::OnAwake() {
    m_originPosition = engine::LocalPosition(*background);
    m_movableRadius = engine::SizeOf(*background).x / 2;
}
void MovableJoystick::OnEnable() { Rest(); }
void MovableJoystick::OnPointerDown(Pointer& pointer) {
    SetShown(cancelImage, false);
    m_downPos = pointer.In(Owner());
    PlaceAt(m_downPos);
    Axis = Towards(m_downPos, m_downPos);
    onTouchBegin.Raise(Axis);
    SetAlpha(1);
}
void MovableJoystick::OnDrag(Pointer& pointer) {
    SetShown(cancelImage, true);
    const vec2 middle = engine::LocalPosition(*background);
    vec2 offset = pointer.In(Owner()) - middle;
    if (const float length = glm::length(offset); length > m_movableRadius) offset *= m_movableRadius / length;
    Axis = Towards(middle + offset, m_downPos);
    onTouchMove.Raise(middle + offset);
}
void MovableJoystick::OnPointerUp(Pointer& pointer) {
    const vec2 at = pointer.In(Owner());
    Axis = Towards(at, m_downPos);
    onTouchEnd.Raise(at);
    Rest();
    if (an) an->Play();
}

} // namespace client
