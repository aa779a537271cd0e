#pragma once
#include <functional>

#include "engine/animation/animation.h"

namespace engine {
struct Text;
}
namespace client {

// Counts a displayed number up or down in a few steps.
class CoinNumController : public engine::Component {
  public:
    engine::Ref<engine::Text> numText;
    float itemInterval = 0.2f, totalInterval = 1; // seconds between two steps, and for all steps
    engine::Ref<engine::Animation> animation;     // plays at each step

    void Play(int32_t startVal, int32_t val, std::function<void()> callback);
    void PlayAn();
    void OnFrame() override;

  private:
    int32_t m_maxNum = 0, m_currNum = 0; // number of steps, and the current one
    int32_t m_sVal = 0, m_eVal = 0, m_tVal = 0;
    float m_itemVal = 0, m_timer = 0;
    bool m_isPlaying = false;
    std::function<void()> m_callback;
};

} // namespace client
