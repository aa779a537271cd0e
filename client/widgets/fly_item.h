#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/animation/animation.h"
#include "engine/scene/object.h"

namespace client {

// A flying reward: plays a clip, which ends with the event OnAnPlayEnd; then its children fly to the target, the
// nearest first.
class FlyItem : public engine::Component {
  public:
    using Call = std::function<void()>;
    float duration = 1.2f;              // of each flight, in seconds
    int32_t delay = 60, endDelay = 320; // ms between two children, and before the end callback
    engine::Curve curve = engine::Curve::EaseInOut(0, 0, 1, 1);

    void Play(glm::vec3 target, Call firstCallback, Call callback);
    void Play(glm::vec3 target, float duration, Call firstCallback, Call callback, int32_t delay, int32_t endDelay);
    void OnAnPlayEnd();

    void OnAwake() override;

  protected:
    virtual bool KeepsCallback() const { return false; } // whether the callback stays set for further flights

  private:
    void StartFlight(size_t index); // then starts the remaining ones
    void FirstInvoke();
    void EndInvoke();
    std::vector<engine::Ref<engine::Object>> m_childList, m_targetList;
    glm::vec2 m_targetPoint{0};
    float m_duration = 0;
    int32_t m_delay = 0, m_endDelay = 0;
    Call m_firstCallback, m_callback;
};

// A faster variant for coins that are part of a screen.
class FlyCoinController : public FlyItem {
  public:
    FlyCoinController() {
        duration = 0.3f;
        delay = 50;
        endDelay = 0;
    }

  private:
    bool KeepsCallback() const override { return true; }
};

} // namespace client
