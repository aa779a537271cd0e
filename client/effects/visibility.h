#pragma once
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "engine/render/renderer.h"

// What is visible on the screen, and where.
namespace engine {
struct Camera;
struct Canvas;
struct Image;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

// Beside a renderer: whether a camera sees it.
class CameraVisibility : public engine::Component, public engine::VisibilityListener {
  public:
    bool IsVisible() const { return m_isVisible; }
    void SetIsVisible(bool isVisible) { m_isVisible = isVisible; }
    void OnVisible(bool isVisible) override { m_isVisible = isVisible; }

  private:
    bool m_isVisible = false;
};

// Parts of a view that are paused while it isn't visible.
struct IVisibility {
    virtual void UpdateVisibility(bool visible, bool force) = 0;

  protected:
    ~IVisibility() = default;
};

namespace IFollowInfo {
// Places a UI object above an object of the scene. `correct`: how much it is shifted to the left the farther the
// scene's object is to the right of the camera.
void UpdateFollowPosition(engine::Camera& camera, Object& view, engine::Canvas& canvas, const Object& entity,
                          glm::vec3 offset, float correct);
} // namespace IFollowInfo

// Draws particles and models in the UI in the order of their canvas.
struct RendererLayerController : engine::Component {
    Ref<engine::Canvas> _canvas;                   // none: the next one above
    Ref<engine::Renderer> _renderer;               // none: the one beside it
    std::vector<Ref<engine::Renderer>> _renderers; // none: all below
    void SetParticleLayer();
    void OnAwake() override { SetParticleLayer(); }
    void OnEnable() override { SetParticleLayer(); }
};

// For animations: shows another sprite by its index.
struct ImageReplace : engine::Component {
    Ref<engine::Image> _image;
    std::vector<std::string> sprites;
    void SetSprite(int32_t index); // an invalid index changes nothing

  private:
    int32_t _index = -1;
};

// The grass around a player, and the ground below it.
class PlayerGrassFOV : public engine::Component {
  public:
    Ref<Object> m_Grass, m_Floor;
    engine::Renderer* GrassRenderer() const { return m_GrassRenderer.Get(); } // null: it has none
    engine::Renderer* FloorRenderer() const { return m_FloorRenderer.Get(); }
    void OnStart() override;

  private:
    Ref<engine::Renderer> m_GrassRenderer, m_FloorRenderer;
};

} // namespace client
