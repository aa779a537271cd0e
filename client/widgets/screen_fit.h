#pragma once
#include <glm/vec2.hpp>

#include "engine/scene/object.h"

// Small things that make a rectangle fit the device.
namespace client {

// Scales its picture until it covers the whole interface.
struct UIAdaptImg : engine::Component {
    void OnEnable() override;
};

// Keeps its anchors clear of the notch, and further in by an offset (a part of the parent's width).
class UIAdaptNode : public engine::Component {
  public:
    float offset = 0;
    void UpdateOffset();
    void OnAwake() override;

  private:
    float m_baseMin = 0, m_baseMax = 1;
};

// Widens a background to the interface's width, its height along with it.
struct BackgroundUIAdapter : engine::Component {
    void OnStart() override;
};

// As wide as a part of the interface.
struct ScreenPercentage : engine::Component {
    float percentage = 0.2f, offset = 0;
    void OnStart() override;
};

// As wide as its parent.
class UIAdaptWidth : public engine::Component {
  public:
    void UpdateWidth();
    void OnStart() override { m_isStarted = true; }
    void OnEnable() override { UpdateWidth(); }
    void OnFrame() override { UpdateWidth(); }

  private:
    bool m_isStarted = false;
};

} // namespace client
