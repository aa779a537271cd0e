#pragma once
#include <glm/vec3.hpp>

#include "engine/ui/graphic.h"

namespace engine {

// Keeps an interface element at the screen position of a point in the 3D world. Its parent must have a WorldLayer.
struct WorldPoint : Graphic {
    Ref<Object> target;
    glm::vec3 offset{0};
    glm::vec3 At{0};       // the point, if there is no target
    vec2 Shift{0};         // offset on the canvas
    bool IsInView = false; // false: behind the camera or outside the screen, and hidden
};
struct WorldLayer : Graphic {
    void Arrange() override;
};

} // namespace engine
