#include "engine/app/vibration.h"

#include <SDL.h>

#include <array>

#include "engine/app/device.h"

namespace engine {
namespace {

struct Shake {
    float Strength; // 0 to 1
    uint32_t Milliseconds;
};
constexpr std::array<Shake, 9> Shakes = {
    {{0.3f, 15}, {0.5f, 60}, {0.6f, 90}, {0.9f, 150}, {0.3f, 25}, {0.6f, 35}, {1, 50}, {0.9f, 20}, {0.4f, 50}}};
static_assert(Shakes.size() == size_t(Haptic::SoftImpact) + 1);

class RumbleVibration : public Device::Vibration {
  public:
    explicit RumbleVibration(SDL_Haptic* haptic) : m_haptic(haptic) {}
    ~RumbleVibration() override {
        SDL_HapticClose(m_haptic);
        SDL_QuitSubSystem(SDL_INIT_HAPTIC);
    }
    void Vibrate() override { Run({1, 400}); }
    void Play(Haptic pattern) override { Run(Shakes[size_t(pattern)]); }
    // Higher frequencies give shorter pulses.
    void Pulse(float amplitude, float frequency) override { Run({amplitude, uint32_t(60 - 40 * frequency)}); }

  private:
    void Run(Shake shake) { SDL_HapticRumblePlay(m_haptic, shake.Strength, shake.Milliseconds); }
    SDL_Haptic* m_haptic;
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
