#include "client/widgets/ui_time_item.h"

#include "client/framework/engine_object_extend.h"
#include "client/framework/time_utils.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "common/format.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(UITimeItem, engine::Component, time1Node, time1Text, time2Node, time2Text, testTime, needClear, SetTime,
          SetTimeOutAc, day, hour, minute, second)

static constexpr int64_t Day = 86400, Minute = 60;

void UITimeItem::SetTime(int64_t time, bool showTime) {
    m_targetTime = time;
    m_showTime = showTime;
    m_shown = -1;
}

void UITimeItem::OnEnable() {
    m_shown = -1;
    const int64_t now = TimeUtils::NowTimeStamp();
    if (testTime > 0 && (needClear || now >= m_targetTime)) SetTime(now + testTime, true);
}

void UITimeItem::Show(bool days, bool clock) {
    SetShown(time1Node, days);
    SetShown(time2Node, clock);
}

void UITimeItem::OnFrame() {
    const int64_t left = m_targetTime - TimeUtils::NowTimeStamp();
    if (left <= 0) {
        if (std::exchange(m_targetTime, 0) != 0)
            if (auto timeOut = m_timeOutAc) timeOut();
        Show(false, false);
        m_day = m_hour = m_minute = m_second = 0;
        return;
    }
    if (left == m_shown) return; // updated once a second
    m_shown = left;
    m_day = int32_t(left / Day);
    m_hour = int32_t(left / 3600);
    m_minute = int32_t(left / 60 % 60);
    m_second = int32_t(left % 60);
    const bool showsDays = left >= Day + Minute;
    Show(m_showTime && showsDays, m_showTime && !showsDays);
    if (!m_showTime) return;
    if (!showsDays) {
        if (time2Text) time2Text->text = common::Format("{0:D2}:{1:D2}:{2:D2}", m_hour, m_minute, m_second);
    } else if (m_day != m_days) {
        m_days = m_day;
        if (time1Text) time1Text->SetArgs({std::to_string(m_day)});
    }
}

} // namespace client
