#pragma once
#include "client/framework/singleton.h"
#include "common/lasting.h"
#include "engine/app/device.h"
#include "sim/model/event_values.h"

// Lets the phone shake: by patterns, or plainly for a time. What happens to the player's own character is felt by
// itself.
namespace client {

class HandheldManager : public UGlobalSingleton<HandheldManager> {
  public:
    static inline auto& OpenHandheld = common::PerGame<bool>(true); // as the player has it in the settings

    void Haptic(sim::VibrateType type); // Simple: nothing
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
