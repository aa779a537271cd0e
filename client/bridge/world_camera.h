#pragma once
#include <glm/vec3.hpp>

#include "engine/render/camera.h"

namespace client {

// The camera of lobby and battle, which survives scene changes. Null: there is none. Controlled by MainCameraControl.
inline engine::Ref<engine::Camera> WorldCamera;

// Whether a point is on the screen. Margins are fractions of the screen; negative ones accept points beyond its edge.
// CheckInMainCamera2 takes a position in the viewport.
inline bool CheckInMainCamera2(glm::vec3 viewport, float disX, float disY) {
    return disX < viewport.x && viewport.x < 1 - disX && disY < viewport.y && viewport.y < 1 - disY && viewport.z >= 0;
}
inline bool CheckInMainCamera(glm::vec3 point, float disX, float disY) {
    return WorldCamera && CheckInMainCamera2(WorldCamera->WorldToViewport(point), disX, disY);
}

} // namespace client
