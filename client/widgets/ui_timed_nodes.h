#pragma once
#include <vector>

#include "engine/scene/component.h"

namespace engine {
class Object;
}
namespace client {

// Shows its objects after a delay.
class UIDelayShowNode : public engine::Component {
  public:
    std::vector<engine::Ref<engine::Object>> nodes;
    float delayTime = 0, delayTime2 = 0; // range of the random delay in seconds; just delayTime if it is the larger one

    float TempTime() const; // draws a new delay
    void HideNodes() { Show(false); }
    void ShowNodes() { Show(true); }

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override { HideNodes(); }

  private:
    void Show(bool isShown);
    float m_delayTime = 0;
};

// Hides its object after some time.
class UIHideItem : public engine::Component {
  public:
    float showTime = 5; // seconds
    void OnEnable() override { m_showTime = showTime; }
    void OnFrame() override;

  private:
    float m_showTime = 0;
};

} // namespace client
