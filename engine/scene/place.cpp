// Positions, rotations and scales of objects in local and world space.
#include <glm/gtc/quaternion.hpp>

#include "engine/scene/maths.h"
#include "engine/scene/object.h"

namespace engine {

// The parent that the object is placed relative to in the 3D world. Null below an interface object, since those are
// placed on the canvas.
static const Object* Outer(const Object& object) {
    const Object* parent = object.Parent();
    return parent && !parent->Rect ? parent : nullptr;
}

static float OverOr1(float a, float b) { return b == 0 ? a : a / b; } // a scale of 0 can't be inverted: it is left out

glm::mat4 Object::World() const {
    glm::mat4 m = glm::mat4_cast(Rotation);
    m[0] *= Scale.x;
    m[1] *= Scale.y;
    m[2] *= Scale.z;
    m[3] = glm::vec4(Position, 1);
    const Object* outer = Outer(*this);
    return outer ? outer->World() * m : m;
}

glm::vec3 Object::ToWorld(glm::vec3 point) const {
    glm::vec3 placed = Position + Rotation * (Scale * point);
    const Object* outer = Outer(*this);
    return outer ? outer->ToWorld(placed) : placed;
}

glm::vec3 Object::ToLocal(glm::vec3 point) const {
    const Object* outer = Outer(*this);
    glm::vec3 turned = glm::inverse(Rotation) * ((outer ? outer->ToLocal(point) : point) - Position);
    return {OverOr1(turned.x, Scale.x), OverOr1(turned.y, Scale.y), OverOr1(turned.z, Scale.z)};
}

glm::vec3 Object::WorldPosition() const {
    const Object* outer = Outer(*this);
    return outer ? outer->ToWorld(Position) : Position;
}

glm::quat Object::WorldRotation() const {
    const Object* outer = Outer(*this);
    return outer ? outer->WorldRotation() * Rotation : Rotation;
}

glm::vec3 Object::WorldScale() const {
    const Object* outer = Outer(*this);
    return outer ? outer->WorldScale() * Scale : Scale;
}

void Object::SetWorldPosition(glm::vec3 position) {
    const Object* outer = Outer(*this);
    Position = outer ? outer->ToLocal(position) : position;
}

void Object::SetWorldRotation(glm::quat rotation) {
    const Object* outer = Outer(*this);
    Rotation = outer ? glm::normalize(glm::inverse(outer->WorldRotation()) * rotation) : rotation;
}

Object::Placement Object::WorldPlacement() const {
    if (!Rect) return {WorldPosition(), WorldRotation(), WorldScale(), {}};
    return {{}, {}, {}, Rect->World.At((Rect->Pivot - 0.5f) * Rect->Size)};
}

void Object::SetWorldPlacement(const Placement& world) {
    const Object* outer = Outer(*this);
    if (!Rect) {
        SetWorldPosition(world.Position);
        SetWorldRotation(world.Rotation);
        glm::vec3 around = outer ? outer->WorldScale() : glm::vec3(1);
        for (int axis = 0; axis < 3; ++axis) Scale[axis] = OverOr1(world.Scale[axis], around[axis]);
        return;
    }
    if (!m_parent || !m_parent->Rect) return;
    // The pivot keeps its position of the last layout.
    const engine::Rect& parent = *m_parent->Rect;
    glm::vec2 offset = world.Pivot - parent.World.Center;
    const glm::vec2 x = parent.World.X, y = parent.World.Y;
    float area = x.x * y.y - x.y * y.x;
    if (area == 0) return;
    glm::vec2 inParent = glm::vec2(offset.x * y.y - offset.y * y.x, x.x * offset.y - x.y * offset.x) / area;
    glm::vec2 anchor = Rect->AnchorMin + (Rect->AnchorMax - Rect->AnchorMin) * Rect->Pivot;
    Rect->Position = inParent - (anchor - 0.5f) * parent.Size;
}

// --- Directions

glm::vec3 Object::Angles() const { return ToAngles(Rotation); }
void Object::SetAngles(glm::vec3 degrees) { Rotation = FromAngles(degrees); }
glm::vec3 Object::Forward() const { return WorldRotation() * WorldForward; }
glm::vec3 Object::Right() const { return WorldRotation() * WorldRight; }
glm::vec3 Object::Up() const { return WorldRotation() * WorldUp; }
void Object::SetForward(glm::vec3 direction) {
    if (Normalized(direction) != glm::vec3(0)) SetWorldRotation(LookAlong(direction));
}

} // namespace engine
