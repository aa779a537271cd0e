#pragma once
#include <cstdint>
#include <string>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

std::string ClockText(int32_t seconds); // 3:07

// The seconds that are left of something in the battle. It counts the battle's ticks: while that waits, so does this.
class CountDown {
  public:
    void Start(engine::Text& text, int32_t ticks, bool pulses); // shows the text
    void Update();                                              // in each frame
    void Stop();                                                // hides it

  private:
    engine::Ref<engine::Text> m_text; // null: nothing is counted
    int32_t m_end = 0;                // the tick
    bool m_pulses = false;
};

} // namespace client
