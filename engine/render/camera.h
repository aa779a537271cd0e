#pragma once
#include <glm/glm.hpp>

#include "engine/scene/component.h"

namespace engine {

struct Camera : Component { // looks along its object's view
    float fov = 52;
    glm::vec3 Eye{0}, Target{0};
    glm::mat4 ViewProjection{1};
    void Aim(glm::vec3 eye, glm::vec3 target, float aspect);
    static Camera* Main;
    void OnEnable() override { Main = this; }
    void OnDisable() override {
        if (Main == this) Main = nullptr;
    }
};

} // namespace engine
