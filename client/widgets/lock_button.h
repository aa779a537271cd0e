#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Button;
struct Image;
} // namespace engine
namespace client {

// Disables the button on the same object for some time, shown by a grey overlay.
class LockButton : public engine::Component {
  public:
    engine::Ref<engine::Image> greyImg;
    float lockTime = 0.5f; // in seconds, for Lock(0)
    bool isGrow = false;   // the overlay grows instead of shrinking

    void Lock(float delay);
    void OnAwake() override;
    void OnFrame() override;

  private:
    void SetLocked(bool isLocked);
    float m_totalTime = 0.5f, m_lockTime = 0;
    engine::Ref<engine::Button> m_btn;
};

} // namespace client
