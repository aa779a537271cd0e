#include "engine/render/camera.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/reflect/register.h"

namespace engine {
COMPONENT(Camera, Component, fov)

Camera* Camera::Main;

void Camera::Aim(glm::vec3 eye, glm::vec3 target, float aspect) {
    Eye = eye, Target = target;
    ViewProjection =
        glm::perspectiveLH_NO(glm::radians(fov), aspect, .5f, 1500.f) * glm::lookAtLH(eye, target, glm::vec3(0, 1, 0));
}

} // namespace engine
