#pragma once
#include "client/framework/singleton.h"
#include "common/lifetimes.h"
#include "engine/app/device.h"
#include "sim/model/event_values.h"

// Vibrates the phone: by patterns, or for a time. The vibrations that the simulation triggers for the player's own
// character are played automatically.
namespace client {

class HandheldManager : public UGlobalSingleton<HandheldManager> {
  public:
    static inline auto& OpenHandheld = common::PerGame<bool>(true); // the player's setting

    void Haptic(sim::VibrateType type); // VibrateType::Simple does nothing
    void Haptic(engine::Haptic preset);
    void Vibrate(float time); // seconds, in pulses half a second apart

    void Init() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    static constexpr double m_HapticInterval = 0.01, PulseInterval = 0.5;
    double m_HapticTime = 0, m_Next = 0;
    float m_Time = 0;
};

} // namespace client
