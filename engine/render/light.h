#pragma once
#include "engine/reflect/kind.h"
#include "engine/scene/object.h"

namespace engine {

// The sun of a scene without a map: it shines along its object's Z axis. The last one that was enabled counts; without
// any, the map's own light does.
struct Light : Component {
    engine::Color color{255, 243, 216};
    float intensity = 1;
    static Light* Main;
    glm::vec3 Forward() const;
    void OnEnable() override { Main = this; }
    void OnDisable() override;
};

} // namespace engine
