#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Image;
}
namespace client {

// Stands at the moving end of the bar that it is a child of.
class HeadFollower : public engine::Component {
  public:
    void OnAwake() override;
    void OnLateFrame() override; // after what fills the bar

  private:
    engine::Ref<engine::Image> m_targetImage;
};

// Turns about its vertical axis.
class Rotate : public engine::Component {
  public:
    void OnStart() override;
    void OnFrame() override;

  private:
    float m_x = 0, m_y = 0, m_z = 0;
};

} // namespace client
