#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/reflect/class_info.h"
#include "engine/scene/object.h"

// Cameras for scenes outside the battle: one goes round an object, the other over a piece of ground. On one camera
// they work together. By finger or mouse; what the interface takes doesn't move them.
namespace client {

using namespace engine;

// Moves its entity over the ground, and lets it run on a little.
class CameraMove : public Component {
  public:
    Ref<Object> entity;
    glm::vec3 boundsCenter{0}, boundsExtents{1000}; // where the entity may go
    float speed = 10, inertia = 0.1f;               // what is left of its speed after a second

    void SetMoveBounds(glm::vec3 center, glm::vec3 extents) { boundsCenter = center, boundsExtents = extents; }
    bool IsCameraMoving(float threshold) const;
    void RunOn(); // the late step; an orbit camera above it calls it

    void OnStart() override { m_velocity = glm::vec3(0); }
    void OnFrame() override;
    void OnLateFrame() override;

  private:
    bool DragByTouch();
    bool DragByMouse();
    void MoveByKeys();
    void Pan(glm::vec2 way);
    glm::vec3 m_velocity{0};
    float m_heldStill = 0; // ms
    bool m_isDragging = false;
};

// Looks at its entity from around, nearer or farther.
class CameraFollow3D : public Component {
  public:
    static constexpr const char* EntityTag = "TAG_CAMERA_ENTITY"; // what some camera looks at
    Ref<Object> entity;
    bool editMode = false;  // the entity's model is seen, and it keeps its direction
    bool keepDir = true;    // else it turns with the camera
    bool keepFocus = false; // it rises until nothing hides the entity
    bool enableRotate = false, enableLerp = false, autoRotate = false;
    float moveSpeed = 5, rotateSpeed = 10;
    bool scaleEnabled = true;
    float scalePCSpeed = 5, scaleMSpeed = 15; // by wheel and by fingers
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
