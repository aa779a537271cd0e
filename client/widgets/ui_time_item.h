#pragma once
#include <cstdint>
#include <functional>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

class DuvText;

// A countdown: shows full days first, then a clock.
class UITimeItem : public engine::Component {
  public:
    engine::Ref<engine::Object> time1Node, time2Node; // for days, and for the clock
    engine::Ref<DuvText> time1Text;                   // a text with a placeholder for the number of days
    engine::Ref<engine::Text> time2Text;
    int64_t testTime = 0;   // seconds of a countdown for testing, used without a target time
    bool needClear = false; // restarts the test countdown each time the object is enabled

    void SetTime(int64_t time, bool showTime); // Unix time in seconds; 0: none
    void SetTimeOutAc(std::function<void()> ac) { m_timeOutAc = std::move(ac); }
    int32_t day() const { return m_day; }
    int32_t hour() const { return m_hour; } // total hours
    int32_t minute() const { return m_minute; }
    int32_t second() const { return m_second; }

    void OnEnable() override;
    void OnFrame() override;

  private:
    void Show(bool days, bool clock);
    int64_t m_targetTime = 0, m_days = 0, m_shown = -1;
    bool m_showTime = false;
    int32_t m_day = 0, m_hour = 0, m_minute = 0, m_second = 0;
    std::function<void()> m_timeOutAc;
};

} // namespace client
