#include "client/widgets/duv_button.h"

#include <algorithm>

#include "client/effects/audio_source_info.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/time_utils.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/shared_clips.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"
#include "engine/ui/image.h"

namespace client {

using engine::Which;

COMPONENT(DuvButtonForbidden, engine::Component, UpdateForbidden)
COMPONENT(DuvButtonShield, engine::Component, shieldImage, minShieldTime, isIncrease)
COMPONENT(DuvButton, engine::Component, withAn, normalClip, pressedClip, releasedClip, withAd, audioClip, m_AudioVolume,
          shieldMs, useForbidden, onPointerDownTriggerBtn, SetForbidden, SetForbiddenAndSwap, IsForbidden)

// --- Indicators

void DuvButtonForbidden::UpdateForbidden(bool isForbidden) { SetShown(&Owner(), isForbidden); }

void DuvButtonShield::UpdateShieldTime(int64_t targetTime) {
    const int64_t left = targetTime - TimeUtils::PassedTime();
    const bool isShown = left >= minShieldTime;
    if (isShown) {
        m_targetTime = targetTime;
        m_totalTime = std::max<int64_t>(10, left);
    }
    SetShown(&Owner(), isShown);
}
void DuvButtonShield::OnFrame() {
    const int64_t left = m_targetTime - TimeUtils::PassedTime();
    if (left < 0) return SetShown(&Owner(), false);
    const float share = std::clamp(float(left) / float(std::max<int64_t>(m_totalTime, 1)), 0.f, 1.f);
    if (shieldImage) shieldImage->fillAmount = isIncrease ? 1 - share : share;
}

// --- The button

engine::Button* DuvButton::Btn() const { return Owner().Get<engine::Button>(); }

void DuvButton::OnAwake() {
    UpdateForbiddenState();
    UpdateShield(0);
    if (withAn) SetUpAnimation();
}

void DuvButton::SetUpAnimation() {
    if (withAd) {
        m_ad = Owner().Get<AudioSourceInfo>();
        if (!m_ad) m_ad = &Owner().Add<AudioSourceInfo>();
        const ResourceAssetConfig* table = ResourceAssetConfig::TryInstance();
        const std::string& sound = audioClip.IsSet() || !table ? audioClip.Path : table->btnAudioRef.Path;
        m_ad->SetAudioClip(engine::FindSound(sound), m_AudioVolume);
    }
    const bool hasOwn = normalClip.IsSet(); // the whole set of clips is overridden together
    auto choose = [hasOwn](const ClipAsset& own, ClipAsset ResourceAssetConfig::* shared) {
        return hasOwn ? engine::FindClip(own.Path) : SharedClip(shared);
    };
    if (auto* before = Owner().Get<AnimationController>()) before->Destroy();
    m_ac = &Owner().Add<AnimationController>();
    m_ac->SetButtonClip(choose(normalClip, &ResourceAssetConfig::btnNormalClip),
                        choose(pressedClip, &ResourceAssetConfig::btnPressedClip),
                        choose(releasedClip, &ResourceAssetConfig::btnReleasedClip), [this] { ClickBack(); });
    m_ac->SetPointerDownTriggerBtn(onPointerDownTriggerBtn);
}

void DuvButton::ClickBack() {
    m_lastUpTime = TimeUtils::PassedTime();
    UpdateShield(m_lastUpTime + shieldMs);
}
void DuvButton::OnPointerUp(engine::Pointer&) {
    if (!withAn && !m_isShield) ClickBack();
}

void DuvButton::OnFrame() {
    if (!m_isForbidden && !m_isShield && m_lastUpTime == 0) return; // nothing to update
    const bool isJustPressed = m_lastUpTime != 0 && TimeUtils::PassedTime() - m_lastUpTime < shieldMs;
    if (!isJustPressed) m_lastUpTime = 0;
    m_isShield = isJustPressed || m_isForbidden;
    if (engine::Button* button = Btn(); button && button->IsEnabled() == m_isShield) button->SetEnabled(!m_isShield);
}

void DuvButton::UpdateShield(int64_t t) {
    if (!m_hasShieldNodes)
        for (DuvButtonShield* mark : Owner().AllBelow<DuvButtonShield>(Which::All)) m_shieldNodes.push_back(mark);
    m_hasShieldNodes = true;
    for (const auto& mark : m_shieldNodes)
        if (mark) mark->UpdateShieldTime(t);
}

// --- Disabled state

void DuvButton::SetForbidden(bool isForbidden) {
    m_isForbidden = isForbidden;
    UpdateForbiddenState();
}

void DuvButton::UpdateForbiddenState() {
    if (useForbidden && m_forbiddenNodes.empty())
        for (DuvButtonForbidden* mark : Owner().AllBelow<DuvButtonForbidden>(Which::All))
            m_forbiddenNodes.push_back(mark);
    for (const auto& mark : m_forbiddenNodes)
        if (mark) mark->UpdateForbidden(m_isForbidden);
}

void DuvButton::SetForbiddenAndSwap(bool isForbidden) {
    UpdateForbiddenState();
    const engine::Button* button = Btn();
    if (auto* image = Owner().Get<engine::Image>())
        image->OverrideSprite = isForbidden && button ? button->disabledSprite : "";
}

} // namespace client
