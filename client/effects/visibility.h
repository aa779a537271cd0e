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

using namespace engine;

// Beside a renderer: whether a camera sees it.
class CameraVisibility : public Component, public VisibilityListener {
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
void UpdateFollowPosition(Camera& camera, Object& view, Canvas& canvas, const Object& entity, glm::vec3 offset,
                          float correct);
} // namespace IFollowInfo

// Draws particles and models in the UI in the order of their canvas.
struct RendererLayerController : Component {
    Ref<Canvas> _canvas;                   // none: the next one above
    Ref<Renderer> _renderer;               // none: the one beside it
    std::vector<Ref<Renderer>> _renderers; // none: all below
    void SetParticleLayer();
    void OnAwake() override { SetParticleLayer(); }
    void OnEnable() override { SetParticleLayer(); }
};

// For animations: shows another sprite by its index.
struct ImageReplace : Component {
    Ref<Image> _image;
    std::vector<std::string> sprites;
    void SetSprite(int32_t index); // an invalid index changes nothing

  private:
    int32_t _index = -1;
};

// The grass around a player, and the ground below it.
class PlayerGrassFOV : public Component {
  public:
    Ref<Object> m_Grass, m_Floor;
    Renderer* GrassRenderer() const { return m_GrassRenderer.Get(); } // null: it has none
    Renderer* FloorRenderer() const { return m_FloorRenderer.Get(); }
    void OnStart() override;

  private:
    Ref<Renderer> m_GrassRenderer, m_FloorRenderer;
};

} // namespace client
