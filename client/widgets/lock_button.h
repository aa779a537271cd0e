#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Button;
struct Image;
} // namespace engine
namespace client {

// Locks the button beside it for a time, which a grey cover shows.
class LockButton : public engine::Component {
  public:
    engine::Ref<engine::Image> greyImg;
    float lockTime = 0.5f; // seconds, for Lock(0)
    bool isGrow = false;   // the cover grows instead of shrinking

    void Lock(float delay);
    void OnAwake() override;
    void OnFrame() override;

  private:
    void SetLocked(bool isLocked);
    float m_totalTime = 0.5f, m_lockTime = 0;
    engine::Ref<engine::Button> m_btn;
};

} // namespace client
