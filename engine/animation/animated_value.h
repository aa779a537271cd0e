#pragma once
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <string_view>

#include "engine/reflect/kind.h"

// One value of a scene object that animations change, found once by its name:
//     "Position", "Position.y", "Scale", "Rotation" (degrees), "Active", "Size", "Color", "Alpha",
//     "Image.fillAmount", "Text.color.a": any stored field of a component
// "Color" and "Alpha" are those of the object's own group, picture or text.
namespace engine {

class AnimatedValue {
  public:
    AnimatedValue() = default;
    AnimatedValue(Object& object, std::string_view name); // DataError: no such value

    bool IsThere() const { return bool(m_target); } // its object still exists
    bool IsOn(const Referable& target) const;       // that object or component
    bool IsTurn() const { return m_place == Place::Rotation; }
    int Count() const { return m_count; } // how many of the four numbers count
    // A rotation is a quaternion here (x, y, z, w), an on or off 0 or 1, a colour's parts 0 to 1.
    glm::vec4 Get() const;
    void Set(glm::vec4 value) const;
    bool operator==(const AnimatedValue&) const = default;

  private:
    enum class Place : uint8_t { None, Position, RectPosition, RectSize, Scale, Rotation, Active, Field };
    void FindField(Object& object, std::string_view name);
    void FindMember(const Kind& kind, std::string_view name);
    void TakePart(std::string_view part, std::string_view letters);
    float* Floats() const; // none: it isn't made of floats

    AnyRef m_target; // the object or component
    Place m_place = Place::None;
    const Kind* m_kind = nullptr; // of a field
    uint32_t m_offset = 0;
    uint8_t m_first = 0, m_count = 0; // which of its numbers
};
glm::vec4 TurnFromDegrees(glm::vec3 degrees); // as a quaternion's x, y, z, w

} // namespace engine
