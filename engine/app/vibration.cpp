#include "engine/app/vibration.h"

#include <SDL.h>

#include <algorithm>
#include <array>

#include "engine/app/device.h"

namespace engine {
namespace {

struct Shake {
    float Strength;  // 0 to 1
    float Sharpness; // 0: a game pad's slow, heavy motor; 1: its fast, light one; 0.5: both
    uint32_t Milliseconds;
};
constexpr std::array<Shake, 9> Shakes = {{{0.3f, 0.8f, 15},
                                          {0.5f, 0.5f, 60},
                                          {0.6f, 0.5f, 90},
                                          {0.9f, 0.4f, 150},
                                          {0.3f, 0.7f, 25},
                                          {0.6f, 0.5f, 35},
                                          {1, 0.3f, 50},
                                          {0.9f, 1, 20},
                                          {0.4f, 0, 50}}};
static_assert(Shakes.size() == size_t(Haptic::SoftImpact) + 1);

class RumbleVibration : public Device::Vibration {
  public:
    explicit RumbleVibration(SDL_Haptic* haptic) : m_haptic(haptic) {}
    ~RumbleVibration() override {
        SDL_HapticClose(m_haptic);
        SDL_QuitSubSystem(SDL_INIT_HAPTIC);
    }
    void Vibrate() override { Run({1, 0.5f, 400}); }
    void Play(Haptic pattern) override { Run(Shakes[size_t(pattern)]); }
    // Higher frequencies give shorter pulses.
    void Pulse(float amplitude, float frequency) override {
        Run({amplitude, frequency, uint32_t(60 - 40 * frequency)});
    }

  private:
    void Run(const Shake& shake) {
        if ((SDL_HapticQuery(m_haptic) & SDL_HAPTIC_LEFTRIGHT) == 0) { // a single motor
            SDL_HapticRumblePlay(m_haptic, shake.Strength, shake.Milliseconds);
            return;
        }
        const auto motor = [&](float share) { return uint16_t(0xffff * shake.Strength * std::min(1.f, 2 * share)); };
        SDL_HapticEffect effect = {};
        effect.leftright = {SDL_HAPTIC_LEFTRIGHT, shake.Milliseconds, motor(1 - shake.Sharpness),
                            motor(shake.Sharpness)};
        if (m_effect < 0)
            m_effect = SDL_HapticNewEffect(m_haptic, &effect);
        else
            SDL_HapticUpdateEffect(m_haptic, m_effect, &effect);
        SDL_HapticRunEffect(m_haptic, m_effect, 1);
    }
    SDL_Haptic* m_haptic;
    int m_effect = -1; // for both motors; -1: none yet
};

} // namespace

void StartVibration() {
    if (SDL_InitSubSystem(SDL_INIT_HAPTIC) != 0) return;
    for (int i = 0; i < SDL_NumHaptics(); ++i) {
        SDL_Haptic* haptic = SDL_HapticOpen(i);
        if (haptic && SDL_HapticRumbleInit(haptic) == 0)
            return Device::SetVibration(std::make_unique<RumbleVibration>(haptic));
        if (haptic) SDL_HapticClose(haptic);
    }
    SDL_QuitSubSystem(SDL_INIT_HAPTIC);
}
void StopVibration() { Device::SetVibration(nullptr); }

} // namespace engine
