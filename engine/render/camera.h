#pragma once
#include <glm/mat4x4.hpp>
#include <optional>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/render/texture.h"
#include "engine/scene/object.h"

// Looks from its object along the object's Z axis. All live cameras draw, by depth; overlay cameras draw onto the
// picture of the base camera in whose stack they are.
//     vec3 screen = Camera::Main->WorldToScreen(hero.WorldPosition());
namespace engine {

enum class ClearFlags : uint8_t { Sky, Color, Depth, Nothing };
ENUM_NAMES(ClearFlags, Sky, Color, Depth, Nothing)
enum class CameraRole : uint8_t { Base, Overlay };
ENUM_NAMES(CameraRole, Base, Overlay)

struct Ray {
    glm::vec3 From{0}, Way{0, 0, 1};
    // Where it meets the level plane at this height; none: it leads away from it.
    std::optional<glm::vec3> AtHeight(float y) const;
};

struct Camera : Component {
    static Camera* Main; // the first live base camera that draws to the window

    float fieldOfView = 52; // degrees from top to bottom
    bool orthographic = false;
    float orthographicSize = 5; // half the height, in units
    float nearClip = 0.5f, farClip = 500;
    ClearFlags clearFlags = ClearFlags::Sky;
    engine::Color backgroundColor{0, 0, 0, 0};
    float depth = 0; // higher ones draw later
    std::vector<int> hiddenLayers;
    uint32_t CullingMask = ~0u;     // one bit for each layer
    glm::vec4 viewport{0, 0, 1, 1}; // x, y, width, height, in parts of the screen
    CameraRole role = CameraRole::Base;
    std::vector<Ref<Camera>> stack; // overlay cameras, in their order
    int rendererIndex = 0;
    TexturePtr TargetTexture; // null: the window

    static glm::vec2 ScreenSize; // of the window, in pixels

    void LookAt(glm::vec3 eye, glm::vec3 target); // moves the object; it must be a root
    glm::vec3 Eye() const;
    glm::vec3 Right() const;
    glm::vec3 Forward() const;
    float Aspect() const;
    glm::mat4 View() const;
    glm::mat4 Projection() const;
    glm::mat4 ViewProjection() const { return Projection() * View(); }

    // Viewport: 0 to 1 from the lower left. Screen: pixels from the lower left. Z is the distance in front of the
    // camera, negative behind it.
    glm::vec3 WorldToViewport(glm::vec3 world) const;
    glm::vec3 WorldToScreen(glm::vec3 world) const { return ViewportToScreen(WorldToViewport(world)); }
    glm::vec3 ViewportToScreen(glm::vec3 point) const;
    glm::vec3 ScreenToViewport(glm::vec3 point) const;
    glm::vec3 ViewportToWorld(glm::vec3 point) const;
    glm::vec3 ScreenToWorld(glm::vec3 point) const { return ViewportToWorld(ScreenToViewport(point)); }
    Ray ViewportToRay(glm::vec2 point) const;
    Ray ScreenToRay(glm::vec2 point) const;

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    static std::vector<Camera*> Live;

  private:
    glm::vec2 TargetSize() const;
    static void ChooseMain();
};

} // namespace engine
