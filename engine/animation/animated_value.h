#pragma once
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <string_view>

#include "engine/reflect/kind.h"

// Access to a value of a scene object for animations, resolved once from its name:
//     "Position", "Position.y", "Scale", "Rotation" (degrees), "Active", "Size", "Color", "Alpha",
//     "Image.fillAmount", "Text.color.a": any stored field of a component
// "Color" and "Alpha" belong to the first component of the object that has such a field.
namespace engine {

class AnimatedValue {
  public:
    AnimatedValue() = default;
    AnimatedValue(Object& object, std::string_view name); // throws DataError if there is no such value

    bool IsValid() const { return bool(m_target); } // its object still exists
    bool IsOn(const Referable& target) const;       // whether it belongs to that object or component
    bool IsTurn() const { return m_place == Place::Rotation; }
    int Count() const { return m_count; } // number of vector components in use, 1 to 4
    // Rotations are quaternions (x, y, z, w), booleans 0 or 1, and colour channels 0 to 1.
    glm::vec4 Get() const;
    void Set(glm::vec4 value) const;
    bool operator==(const AnimatedValue&) const = default;

  private:
    enum class Place : uint8_t { None, Position, RectPosition, RectSize, Scale, Rotation, Active, Field };
    void FindField(Object& object, std::string_view name);
    void FindMember(const Kind& kind, std::string_view name);
    void TakePart(std::string_view part, std::string_view letters);
    float* Floats() const; // null: the value isn't stored as floats

    AnyRef m_target; // the object or component
    Place m_place = Place::None;
    const Kind* m_kind = nullptr; // only for fields
    uint32_t m_offset = 0;
    uint8_t m_first = 0, m_count = 0; // the range of vector components that it covers
};
glm::vec4 TurnFromDegrees(glm::vec3 degrees); // as x, y, z, w of a quaternion

} // namespace engine
