#include "client/hud/count_down.h"

#include <cmath>
#include <cstdio>

#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/widgets/widget_tools.h"
#include "engine/animation/curve.h"
#include "engine/ui/text.h"
#include "sim/model/frame.h"
#include "sim/tables/prototype_config.h"

namespace client {

std::string ClockText(int32_t seconds) {
    char text[16];
    std::snprintf(text, sizeof text, "%d:%02d", seconds / 60, seconds % 60);
    return text;
}

void CountDown::Start(engine::Text& text, int32_t ticks, bool pulses) {
    Stop();
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    m_text = &text;
    m_end = frame->Number() + ticks;
    m_pulses = pulses;
    SetShown(m_text, true);
    Update();
}

void CountDown::Update() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!m_text || !frame) return;
    if (frame->Number() >= m_end) return Stop();
    const float left = float(m_end - frame->Number()) / float(sim::PrototypeConfig::UpdateFPS());
    const float second = std::ceil(left);
    m_text->text = GetNumStr(int32_t(second));
    constexpr float Large = 1.5f; // text scale at the beginning of each second
    if (m_pulses) m_text->Owner().Scale = glm::vec3(glm::mix(Large, 1.f, Eased(engine::Ease::OutCubic, second - left)));
}

void CountDown::Stop() {
    if (!m_text) return;
    SetShown(m_text, false);
    m_text->Owner().Scale = glm::vec3(1);
    m_text = nullptr;
}

} // namespace client
