#include "engine/render/light.h"

#include "engine/reflect/register.h"

namespace engine {

COMPONENT(Light, Component, color, intensity)

Light* Light::Main;

glm::vec3 Light::Forward() const { return glm::normalize(glm::vec3(Owner().World()[2])); }
void Light::OnDisable() {
    if (Main == this) Main = nullptr;
}

} // namespace engine
