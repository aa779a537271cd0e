#pragma once
#include "engine/reflect/kind.h"
#include "engine/scene/object.h"

namespace engine {

// A directional light along its object's Z axis. The last one enabled replaces the sun of the map or the default
// daylight.
struct Light : Component {
    engine::Color color{255, 243, 216};
    float intensity = 1;
    static Light* Main;
    glm::vec3 Forward() const;
    void OnEnable() override { Main = this; }
    void OnDisable() override;
};

} // namespace engine
