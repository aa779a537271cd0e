#include "engine/animation/animated_value.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "common/errors.h"
#include "common/format.h"
#include "engine/scene/maths.h"
#include "engine/scene/object.h"

namespace engine {

using common::Format;
using glm::vec4;

vec4 TurnFromDegrees(glm::vec3 degrees) {
    glm::quat turn = FromAngles(degrees);
    return {turn.x, turn.y, turn.z, turn.w};
}

AnimatedValue::AnimatedValue(Object& object, std::string_view name) : m_target(&object), m_count(3) {
    std::string_view first = name.substr(0, name.find('.'));
    std::string_view part = first.size() < name.size() ? name.substr(first.size() + 1) : std::string_view();
    if (first == "Position") {
        m_place = object.Rect ? Place::RectPosition : Place::Position;
        if (object.Rect) m_count = 2;
    } else if (first == "Scale") {
        m_place = Place::Scale;
    } else if (first == "Rotation" && part.empty()) {
        m_place = Place::Rotation;
        m_count = 4;
    } else if (first == "Size" && object.Rect) {
        m_place = Place::RectSize;
        m_count = 2;
    } else if (name == "Active") {
        m_place = Place::Active;
        m_count = 1;
    } else {
        FindField(object, name);
        part = {};
    }
    TakePart(part, "xyzw");
}

bool AnimatedValue::IsOn(const Referable& target) const {
    if (m_target == AnyRef(&target)) return true;
    return m_place == Place::Field && IsValid() && &static_cast<Component*>(m_target.Target())->Owner() == &target;
}

void AnimatedValue::TakePart(std::string_view part, std::string_view letters) {
    if (part.empty()) return;
    size_t index = part.size() == 1 ? letters.find(part[0]) : letters.npos;
    if (index >= m_count) throw common::DataError(Format("no part {0}", part));
    m_first = uint8_t(index);
    m_count = 1;
}

// The first component with such a stored field, for the short names "Color" and "Alpha".
static Component* FindOwner(Object& object, std::string_view field) {
    for (Component* component : object.Components()) {
        const Member* member = component->Class().Find(field);
        if (member && member->Type) return component;
    }
    return nullptr;
}

void AnimatedValue::FindField(Object& object, std::string_view name) {
    m_place = Place::Field;
    size_t dot = name.find('.');
    std::string path(dot == name.npos ? std::string_view() : name.substr(dot + 1)); // path within the component
    Component* component = nullptr;
    if (name == "Alpha") {
        component = FindOwner(object, "alpha");
        path = component ? "alpha" : "color.a";
        if (!component) component = FindOwner(object, "color");
    } else if (name.substr(0, dot) == "Color") {
        component = FindOwner(object, "color");
        path = path.empty() ? "color" : "color." + path;
    } else if (const ClassInfo* type = FindClass(name.substr(0, dot))) {
        component = object.Get(*type);
    }
    if (!component) throw common::DataError(Format("{0} has no {1}", object.Name, name));
    std::string field = path.substr(0, path.find('.'));
    const Member* member = component->Class().Find(field);
    if (!member || !member->Type)
        throw common::DataError(Format("{0} has no field {1}", component->Class().Name, field));
    m_target = AnyRef(component);
    m_offset = member->Offset;
    FindMember(*member->Type, std::string_view(path).substr(std::min(path.size(), field.size() + 1)));
}

void AnimatedValue::FindMember(const Kind& kind, std::string_view name) {
    m_kind = &kind;
    m_count = 1;
    switch (kind.Form) {
    case Form::Floats:
        m_count = uint8_t(kind.Size / sizeof(float));
        return TakePart(name, "xyzw");
    case Form::Color:
        m_count = 4;
        return TakePart(name, "rgba");
    case Form::Record:
        for (const Member& member : kind.Members()) {
            if (member.Name != name.substr(0, name.find('.'))) continue;
            m_offset += member.Offset;
            size_t dot = name.find('.');
            return FindMember(*member.Type, dot == name.npos ? std::string_view() : name.substr(dot + 1));
        }
        throw common::DataError(Format("no field {0}", name));
    case Form::Bool:
    case Form::Int:
    case Form::Float:
    case Form::Enum:
        return TakePart(name, "");
    default:
        throw common::DataError("such a field can't be animated");
    }
}

float* AnimatedValue::Floats() const {
    Referable* target = m_target.Target();
    const auto object = [target] { return static_cast<Object*>(target); };
    switch (m_place) {
    case Place::Position:
        return &object()->Position.x;
    case Place::Scale:
        return &object()->Scale.x;
    case Place::RectPosition:
        return &object()->Rect->Position.x;
    case Place::RectSize:
        return &object()->Rect->SizeDelta.x;
    case Place::Field:
        if (m_kind->Form != Form::Floats && (m_kind->Form != Form::Float || m_kind->Size != sizeof(float)))
            return nullptr;
        return reinterpret_cast<float*>(reinterpret_cast<std::byte*>(target) + m_offset);
    default:
        return nullptr;
    }
}

vec4 AnimatedValue::Get() const {
    Referable* target = m_target.Target();
    vec4 value(0);
    if (!target) return value;
    if (const float* floats = Floats()) {
        std::copy_n(floats + m_first, m_count, &value.x);
        return value;
    }
    if (m_place == Place::Rotation) {
        const glm::quat& turn = static_cast<Object*>(target)->Rotation;
        return {turn.x, turn.y, turn.z, turn.w};
    }
    if (m_place == Place::Active) return vec4(float(static_cast<Object*>(target)->IsActive()), 0, 0, 0);
    const std::byte* at = reinterpret_cast<const std::byte*>(target) + m_offset;
    if (m_kind->Form == Form::Color) {
        auto* bytes = reinterpret_cast<const uint8_t*>(at);
        for (int i = 0; i < m_count; ++i) value[i] = float(bytes[m_first + i]) / 255;
    } else if (m_kind->Form == Form::Float) {
        value.x = float(*reinterpret_cast<const double*>(at));
    } else {
        int64_t whole = 0;
        std::memcpy(&whole, at, m_kind->Size); // little-endian, as on every supported device
        int unused = 64 - int(m_kind->Size) * 8;
        if (m_kind->IsSigned) whole = int64_t(uint64_t(whole) << unused) >> unused;
        value.x = float(whole);
    }
    return value;
}

void AnimatedValue::Set(vec4 value) const {
    Referable* target = m_target.Target();
    if (!target) return;
    if (float* floats = Floats()) {
        std::copy_n(&value.x, m_count, floats + m_first);
        return;
    }
    if (m_place == Place::Rotation) {
        static_cast<Object*>(target)->Rotation = glm::normalize(glm::quat(value.w, value.x, value.y, value.z));
        return;
    }
    if (m_place == Place::Active) {
        auto* object = static_cast<Object*>(target);
        bool active = value.x > 0.5f;
        if (object->IsActive() != active) object->SetActive(active);
        return;
    }
    std::byte* at = reinterpret_cast<std::byte*>(target) + m_offset;
    if (m_kind->Form == Form::Color) {
        auto* bytes = reinterpret_cast<uint8_t*>(at);
        for (int i = 0; i < m_count; ++i) bytes[m_first + i] = uint8_t(std::clamp(value[i], 0.f, 1.f) * 255 + 0.5f);
    } else if (m_kind->Form == Form::Bool) {
        *reinterpret_cast<bool*>(at) = value.x > 0.5f;
    } else if (m_kind->Form == Form::Float) {
        *reinterpret_cast<double*>(at) = double(value.x);
    } else {
        int64_t whole = std::llround(value.x);
        std::memcpy(at, &whole, m_kind->Size);
    }
}

} // namespace engine
