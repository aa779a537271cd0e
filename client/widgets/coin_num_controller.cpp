#include "client/widgets/coin_num_controller.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(CoinNumController, engine::Component, numText, itemInterval, totalInterval, animation, Play, PlayAn)

void CoinNumController::Play(int32_t startVal, int32_t val, std::function<void()> callback) {
    if (val == 0) return;
    m_callback = std::move(callback);
    m_sVal = startVal;
    m_eVal = startVal + val;
    m_tVal = val;
    m_timer = 0;
    constexpr float Rounding = 1e-4f; // tolerance, so that 1 / 0.2 gives five steps
    m_maxNum = itemInterval > 0 ? std::min(std::abs(val), int32_t(totalInterval / itemInterval + Rounding)) : 0;
    m_itemVal = m_maxNum > 0 ? float(val) / float(m_maxNum) : 0;
    m_currNum = 0;
    m_isPlaying = m_maxNum > 0;
}
void CoinNumController::PlayAn() {
    if (animation && !animation->IsPlaying()) animation->Play();
}

void CoinNumController::OnFrame() {
    if (!m_isPlaying) return;
    m_timer += engine::Time::Delta();
    if (m_timer < itemInterval) return;
    m_timer -= itemInterval;
    ++m_currNum;
    const auto reached = int32_t(m_itemVal * float(m_currNum) + float(m_sVal));
    int32_t value = m_tVal >= 1 ? std::min(reached, m_eVal) : std::max(reached, m_eVal);
    if (m_currNum >= m_maxNum) {
        value = m_eVal;
        m_isPlaying = false;
    }
    if (numText) numText->text = std::to_string(value);
    if (m_isPlaying) return;
    if (auto callback = std::exchange(m_callback, nullptr)) callback();
}

} // namespace client
