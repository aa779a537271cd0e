#pragma once
#include <cstdint>
#include <string>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

std::string ClockText(int32_t seconds); // 3:07

// A countdown in whole seconds. It counts the battle's ticks, so it pauses while the battle does.
class CountDown {
  public:
    void Start(engine::Text& text, int32_t ticks, bool pulses); // shows the text; pulses: it grows with each new second
    void Update();                                              // call it in each frame
    void Stop();                                                // hides the text

  private:
    engine::Ref<engine::Text> m_text; // null: no countdown is running
    int32_t m_end = 0;                // tick at which the countdown ends
    bool m_pulses = false;
};

} // namespace client
