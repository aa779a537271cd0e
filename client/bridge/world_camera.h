#pragma once
#include <glm/vec3.hpp>

#include "engine/render/camera.h"

namespace client {

// The camera that shows lobby and battle; it survives every scene. Null: there is none. MainCameraControl leads it.
inline engine::Ref<engine::Camera> WorldCamera;

// On the screen; margins are parts of it, below 0 beyond the rim. The second one takes the camera's own view of a
// point.
inline bool CheckInMainCamera2(glm::vec3 viewport, float disX, float disY) {
    return disX < viewport.x && viewport.x < 1 - disX && disY < viewport.y && viewport.y < 1 - disY && viewport.z >= 0;
}
inline bool CheckInMainCamera(glm::vec3 point, float disX, float disY) {
    return WorldCamera && CheckInMainCamera2(WorldCamera->WorldToViewport(point), disX, disY);
}

} // namespace client
