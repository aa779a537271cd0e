#pragma once
#include <glm/vec3.hpp>

#include "engine/ui/graphic.h"

namespace engine {

// Follows a point of the world, through this frame's camera. Its parent has a WorldLayer.
struct WorldPoint : Graphic {
    Ref<Object> target;
    glm::vec3 offset{0};
    glm::vec3 At{0};       // used without a target
    vec2 Shift{0};         // on the canvas
    bool IsInView = false; // what is behind the camera or outside the picture doesn't show
};
struct WorldLayer : Graphic {
    void Arrange() override;
};

} // namespace engine
