#pragma once
#include "engine/render/camera.h"

namespace client {

// The camera that shows lobby and battle; it survives every scene. Null: there is none. MainCameraControl leads it.
inline engine::Ref<engine::Camera> WorldCamera;

} // namespace client
