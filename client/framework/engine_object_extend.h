#pragma once
#include <string_view>

#include "engine/scene/object.h"

// Small helpers for scene objects.
namespace client {
using engine::Object;

Object* FindChild(const Object* object, std::string_view childName, bool recursively = false);
template <class T>
T& GetOrAddComponent(Object& object) {
    T* found = object.Get<T>();
    return found ? *found : object.Add<T>();
}
// Does nothing, and raises no events, if the object has that state already or is null, as optional parts of templates
// may be.
inline void SetShown(Object* object, bool isShown) {
    if (object && object->IsActive() != isShown) object->SetActive(isShown);
}
template <class T> // an object, or a component of it
void SetShown(const engine::Ref<T>& part, bool isShown) {
    if constexpr (std::is_same_v<T, Object>)
        SetShown(part.Get(), isShown);
    else
        SetShown(part ? &part->Owner() : nullptr, isShown);
}

} // namespace client
