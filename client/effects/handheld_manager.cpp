#include "client/effects/handheld_manager.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/script/bind.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"

namespace client {

using engine::Time::Now;

COMPONENT(HandheldManager, engine::Component, Vibrate)

void HandheldManager::Init() {
    lockstep::SimEventDispatcher::Subscribe<sim::EventTriggerVibration>(
        this, [this](sim::EventTriggerVibration& event) {
            if (!OpenHandheld || !CameraFollow::IsSelf(event.Entity)) return;
            auto part = [](lockstep::FixedNum number) { return std::clamp(ToFloat(number), 0.f, 1.f); };
            if (event.Param == sim::VibrateParam::Custom)
                engine::Device::GetVibration().Pulse(part(event.Intensity), part(event.Sharpness));
            else if (event.Param == sim::VibrateParam::Preset)
                Haptic(event.Type);
        });
}
void HandheldManager::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

void HandheldManager::Haptic(sim::VibrateType type) {
    static_assert(int(sim::VibrateType::SoftImpact) == int(engine::Haptic::SoftImpact));
    if (type < sim::VibrateType::Simple) Haptic(engine::Haptic(type));
}
void HandheldManager::Haptic(engine::Haptic preset) {
    if (!OpenHandheld || Now() < m_HapticTime) return;
    m_HapticTime = Now() + m_HapticInterval;
    engine::Device::GetVibration().Play(preset);
}

void HandheldManager::Vibrate(float time) {
    m_Time = time;
    m_Next = Now();
}
void HandheldManager::OnFrame() {
    if (m_Time <= 0 || Now() < m_Next) return;
    m_Time = std::max(m_Time - float(PulseInterval), 0.f);
    m_Next = Now() + PulseInterval;
    if (OpenHandheld) engine::Device::GetVibration().Vibrate();
}

SCRIPT_TYPE(HandheldManager)
    .Function("Haptic", +[](HandheldManager& hand, engine::Haptic preset) { hand.Haptic(preset); });

} // namespace client
