#pragma once
#include <glm/vec3.hpp>

#include "engine/audio/audio_source.h"
#include "engine/audio/mixer.h"

// What the sources share with the rest of the sound; for this folder only.
namespace engine::Voices {

Mixer& GetMixer();
bool IsInUse(); // something has sounded: a program that never plays anything makes no sounds
// As loud, as far aside and as dull as it is heard at the ears.
struct Falloff {
    Rolloff Way = Rolloff::Logarithmic;
    float MinDistance = 5, MaxDistance = 500;
    const Curve* Custom = nullptr;
};
VoiceSettings Place(VoiceSettings how, glm::vec3 place, const Falloff& falloff);
// Through here goes all that sounds, and tests hear it.
int Start(const SoundRef& clip, std::string_view group, const VoiceSettings& how, float fromSeconds = 0,
          float fadeSeconds = 0);

void Add(AudioSource& source);
void Remove(AudioSource& source);

} // namespace engine::Voices
