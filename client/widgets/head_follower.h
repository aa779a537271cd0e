#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Image;
}
namespace client {

// Stays at the moving end of the parent's progress bar.
class HeadFollower : public engine::Component {
  public:
    void OnAwake() override;
    void OnLateFrame() override; // after the bar is updated

  private:
    engine::Ref<engine::Image> m_targetImage;
};

// Rotates continuously about the Y axis.
class Rotate : public engine::Component {
  public:
    void OnStart() override;
    void OnFrame() override;

  private:
    float m_x = 0, m_y = 0, m_z = 0;
};

} // namespace client
