#pragma once
#include "client/framework/object_tools.h"
#include "common/errors.h"
#include "engine/scene/object.h"

namespace client {

// Returns the single overlay of its class, created on first use below the topmost root, which survives scene changes.
template <class T>
T& OverlayOf(engine::Ref<T>& held) {
    if (held) return *held;
    engine::Object* made = ObjectTools::AddUIGameObject(T::Path, "UILoading");
    T* found = made ? made->Get<T>() : nullptr;
    if (!found) throw common::DataError(std::string("There is no ") + T::Path);
    held = found; // its OnAwake runs later if that root is hidden
    return *found;
}

} // namespace client
