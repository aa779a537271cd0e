#pragma once
#include "engine/reflect/kind.h"
#include "engine/scene/object.h"

namespace engine {

// The directional light of a scene without a map, along its object's Z axis. The latest enabled one is used; without
// any, the map's own light applies.
struct Light : Component {
    engine::Color color{255, 243, 216};
    float intensity = 1;
    static Light* Main;
    glm::vec3 Forward() const;
    void OnEnable() override { Main = this; }
    void OnDisable() override;
};

} // namespace engine
