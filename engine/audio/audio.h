#pragma once
#include <glm/vec3.hpp>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio/sound_clip.h"

// Global sound functions. Sounds that belong to an object are played by an AudioSource; these are for all others:
//     Audio::Play("Button");
//     Audio::PlayAt("Explosion", place);
//     Audio::SetVolume("Music", 0.5f);
// Groups and their rules are defined in Sounds/Sounds.json. Main thread only.
namespace engine {

struct PlaySettings {
    float Volume = 1, Pitch = 1;
    bool IsOwn = true;                        // caused by the followed player; sounds of others are attenuated
    float MinDistance = 5, MaxDistance = 500; // in metres, only for PlayAt
};

// A sound used by code, looked up when first played.
//     static const NamedSound Thunder("Thunder");        Thunder.PlayAt(place);
class NamedSound {
  public:
    explicit NamedSound(const char* name);
    void Play(const PlaySettings& how = {}) const;
    void PlayAt(glm::vec3 place, const PlaySettings& how = {.IsOwn = false}) const;
    static const std::vector<const char*>& All(); // all instances in the program, so that a test finds missing sounds

  private:
    const SoundRef& Clip() const;
    const char* m_name;
    mutable SoundRef m_clip;
};

namespace Audio {

// Opens the sound card, unless isSilent. Returns at once: worker threads render the sounds, those of the interface
// first. Without Start nothing is audible, but everything else works, and sounds still end after their duration.
void Start(bool isSilent = false);
void Stop();
void Step(float seconds); // called each frame by the scene: updates positions and fades
void WaitUntilRendered(); // blocks until all sounds are rendered

void Play(std::string_view clip, const PlaySettings& how = {});
void PlayAt(std::string_view clip, glm::vec3 place, const PlaySettings& how = {.IsOwn = false});
void Play(const SoundRef& clip, const PlaySettings& how = {});
void PlayAt(const SoundRef& clip, glm::vec3 place, const PlaySettings& how = {.IsOwn = false});

// Volumes go from 0 to 1, optionally with a fade. The group "" is the master volume.
void SetVolume(std::string_view group, float volume, float fadeSeconds = 0);
float Volume(std::string_view group);
std::vector<std::string> Groups(); // without ""
void Pause(bool isPaused);         // pauses everything while the program is in the background

// Position of the listener; set by an AudioListener each frame.
void SetListener(glm::vec3 place, glm::vec3 right);

// A requested sound, for tests and tools.
struct PlayedSound {
    std::string Clip, Group;
    float Loudness; // at the listener, 0 to 1, including all volumes
    float Pan;      // -1: left, 1: right
    float Distance; // units beyond the range of full volume
    bool IsDropped; // not played: too quiet, or too many in its group
};
// All sounds requested since the last call, in order. The first call starts the recording.
std::vector<PlayedSound> TakePlayedSounds();
std::vector<SoundRef> All(); // all sounds with recipes, by name
// Records the mix into a buffer, and separately by group; only without a sound card. Null: stops.
void Record(std::vector<float>* stereo, std::map<std::string, std::vector<float>>* groups = nullptr);
int VoiceCount();

} // namespace Audio
} // namespace engine
