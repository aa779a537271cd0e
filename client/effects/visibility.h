#pragma once
#include <glm/vec3.hpp>

#include "engine/render/renderer.h"

// What views need to know of the picture: is a thing on the screen, and where.
namespace engine {
struct Camera;
struct Canvas;
} // namespace engine
namespace client {

using namespace engine;

// Beside a renderer: some camera sees it.
class CameraVisibility : public Component, public VisibilityListener {
  public:
    bool IsVisible() const { return m_isVisible; }
    void SetIsVisible(bool isVisible) { m_isVisible = isVisible; }
    void OnVisible(bool isVisible) override { m_isVisible = isVisible; }

  private:
    bool m_isVisible = false;
};

// Parts of a view that rest while nobody sees it.
struct IVisibility {
    virtual void UpdateVisibility(bool visible, bool force) = 0;

  protected:
    ~IVisibility() = default;
};

namespace IFollowInfo {
// Puts an object of the interface over one of the scene.
void UpdateFollowPosition(Camera& camera, Object& view, Canvas& canvas, const Object& entity, glm::vec3 offset,
                          float correct);
} // namespace IFollowInfo

} // namespace client
