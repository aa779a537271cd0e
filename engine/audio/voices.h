#pragma once
#include <glm/vec3.hpp>
#include <mutex>

#include "engine/audio/audio_source.h"
#include "engine/audio/mixer.h"

// Shared by audio sources and the global sound functions. Private to this folder.
namespace engine::Voices {

Mixer& GetMixer();
std::mutex& DeviceLock(); // SDL opens only one device at a time
bool IsInUse();           // whether any sound was played; until then, Audio::Step isn't called
// How the volume decreases with the distance.
struct Falloff {
    Rolloff Kind = Rolloff::Logarithmic;
    float MinDistance = 5, MaxDistance = 500; // units
    const Curve* Custom = nullptr;
};
// Computes volume, panning and distance for a sound at a position, relative to the listener.
VoiceSettings Spatialize(VoiceSettings how, glm::vec3 place, const Falloff& falloff);
// All sounds are started here, where tests can record them.
int Start(const SoundRef& clip, std::string_view group, const VoiceSettings& how, float fromSeconds = 0,
          float fadeSeconds = 0);

void Add(AudioSource& source);
void Remove(AudioSource& source);

} // namespace engine::Voices
