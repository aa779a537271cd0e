#pragma once
#include <glm/mat4x4.hpp>
#include <optional>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/render/texture.h"
#include "engine/scene/object.h"

// Looks along its object's Z axis. Live base cameras are rendered in order of `depth`, each followed by the overlay
// cameras in its `stack`.
//     vec3 screen = Camera::Main->WorldToScreen(hero.WorldPosition());
namespace engine {

enum class ClearFlags : uint8_t { Sky, Color, Depth, Nothing };
ENUM_NAMES(ClearFlags, Sky, Color, Depth, Nothing)
enum class CameraRole : uint8_t { Base, Overlay };
ENUM_NAMES(CameraRole, Base, Overlay)

struct Ray {
    glm::vec3 Origin{0}, Direction{0, 0, 1};
    // The intersection with the horizontal plane at this height; nullopt: the ray doesn't reach it.
    std::optional<glm::vec3> AtHeight(float y) const;
};

struct Camera : Component {
    static Camera* Main; // the first live base camera that renders to the window

    float fieldOfView = 52; // vertical, in degrees
    bool orthographic = false;
    float orthographicSize = 5; // half of the visible height, in units
    float nearClip = 0.5f, farClip = 500;
    ClearFlags clearFlags = ClearFlags::Sky;
    engine::Color backgroundColor{0, 0, 0, 0};
    float depth = 0; // cameras with a higher depth are rendered later
    std::vector<int> hiddenLayers;
    uint32_t CullingMask = ~0u;     // one bit per layer
    glm::vec4 viewport{0, 0, 1, 1}; // x, y, width, height as fractions of the screen
    CameraRole role = CameraRole::Base;
    std::vector<Ref<Camera>> stack; // overlay cameras, in rendering order
    int rendererIndex = 0;
    TexturePtr TargetTexture; // null: renders to the window

    static glm::vec2 ScreenSize; // size of the window in pixels

    void LookAt(glm::vec3 eye, glm::vec3 target); // only for root objects: moves the camera's object
    glm::vec3 Eye() const;
    glm::vec3 Right() const;
    glm::vec3 Forward() const;
    float Aspect() const;
    glm::mat4 View() const;
    glm::mat4 Projection() const;
    glm::mat4 ViewProjection() const { return Projection() * View(); }

    // Viewport coordinates go from 0 to 1, screen coordinates are pixels, both from the lower left. Z is the distance
    // in front of the camera, negative behind it.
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
