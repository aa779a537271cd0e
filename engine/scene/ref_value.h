#pragma once
#include "common/value.h"
#include "engine/scene/ref.h"

// Passes references to scene objects and components as arguments of global events.
namespace engine {

inline common::Value ToValue(const AnyRef& ref) {
    return ref ? common::Value(std::make_shared<AnyRef>(ref)) : common::Value();
}
template <class T>
void FromValue(const common::Value& value, Ref<T>& ref) {
    auto held = value.As<std::shared_ptr<AnyRef>>();
    ref = Ref<T>();
    if (held) static_cast<AnyRef&>(ref) = *held;
}

} // namespace engine
