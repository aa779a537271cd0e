#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/reflect/class_info.h"
#include "engine/scene/object.h"

// Cameras for scenes outside battles: one orbits an object, the other pans over the ground. Both work together on one
// camera. Controlled by touch or mouse; input on the UI doesn't move them.
namespace client {

using engine::Object, engine::Ref;

// Pans its entity over the ground, with inertia.
class CameraMove : public engine::Component {
  public:
    Ref<Object> entity;
    glm::vec3 boundsCenter{0}, boundsExtents{1000}; // where the entity may go
    float speed = 10, inertia = 0.1f;               // inertia: the fraction of the speed that remains after a second

    void SetMoveBounds(glm::vec3 center, glm::vec3 extents) {
        boundsCenter = center;
        boundsExtents = extents;
    }
    bool IsCameraMoving(float threshold) const;
    void ApplyInertia(); // called by an orbit camera above it

    void OnStart() override { m_velocity = glm::vec3(0); }
    void OnFrame() override;
    void OnLateFrame() override;

  private:
    bool DragByTouch();
    bool DragByMouse();
    void MoveByKeys();
    void Pan(glm::vec2 delta);
    glm::vec3 m_velocity{0};
    float m_heldStill = 0; // ms
    bool m_isDragging = false;
};

// Orbits its entity, and zooms.
class CameraFollow3D : public engine::Component {
  public:
    static constexpr const char* EntityTag = "TAG_CAMERA_ENTITY"; // marks the entity that a camera follows
    Ref<Object> entity;
    bool editMode = false;  // shows the entity's model, and leaves its rotation unchanged
    bool keepDir = true;    // the entity turns with the camera
    bool keepFocus = false; // the camera rises until nothing hides the entity
    bool enableRotate = false, enableLerp = false, autoRotate = false;
    float moveSpeed = 5, rotateSpeed = 10;
    bool scaleEnabled = true;
    float scalePCSpeed = 5, scaleMSpeed = 15; // by mouse wheel and by touch
    float scaleMinLimit = 10, scaleMaxLimit = 40, scaleSmoothTime = 0.3f;
    float yMinLimit = -20, yMaxLimit = 80; // degrees

    void SetEntity(Object* target);
    void SetEditMode(bool on);
    void SetDistance(float distance, std::function<void(float)> callback = {});
    float Distance() const { return m_distance; }

    void OnStart() override { BeginFollow(); }
    void OnFrame() override;
    void OnLateFrame() override;

  private:
    void BeginFollow();
    void FollowYaw();
    void Zoom();
    void Rotate();
    void Rescale(float distance);
    glm::vec3 FreePlace(glm::vec3 wanted) const;
    std::function<void(float)> m_onDistance;
    glm::vec3 m_originOffset{0}, m_curOffset{0}; // from the camera to the entity
    glm::vec2 m_rotated{0}, m_lastMouse{0};
    float m_distance = 0, m_damping = 0, m_lastSpan = 0;
};

} // namespace client
