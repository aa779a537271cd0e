#pragma once
#include "client/framework/object_tools.h"
#include "common/errors.h"
#include "engine/scene/object.h"

namespace client {

// The one overlay of its class, made at first need under the topmost root, which survives every change of scenes.
template <class T>
T& OverlayOf(engine::Ref<T>& held) {
    if (held) return *held;
    engine::Object* made = ObjectTools::AddUIGameObject(T::Path, "UILoading");
    T* found = made ? made->Get<T>() : nullptr;
    if (!found) throw common::DataError(std::string("There is no ") + T::Path);
    held = found; // it wakes later when that root doesn't show
    return *found;
}

} // namespace client
