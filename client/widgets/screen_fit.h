#pragma once
#include <glm/vec2.hpp>

#include "engine/scene/object.h"

// Components that fit rectangles to the device's screen.
namespace client {

// Scales its image until it covers the whole interface.
struct UIAdaptImg : engine::Component {
    void OnEnable() override;
};

// Keeps its anchors clear of the notch, plus an offset relative to the parent's width.
class UIAdaptNode : public engine::Component {
  public:
    float offset = 0;
    void UpdateOffset();
    void OnAwake() override;

  private:
    float m_baseMin = 0, m_baseMax = 1;
};

// Scales a background to the interface's width, keeping its proportions.
struct BackgroundUIAdapter : engine::Component {
    void OnStart() override;
};

// Sets its width relative to the interface's width.
struct ScreenPercentage : engine::Component {
    float percentage = 0.2f, offset = 0;
    void OnStart() override;
};

// Keeps its width equal to its parent's.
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
