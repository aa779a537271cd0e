#pragma once
#include <glm/vec3.hpp>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio/sound_clip.h"

// The sound of the whole program. What belongs to an object is an AudioSource; this is for the rest:
//     Audio::Play("Button");
//     Audio::PlayAt("Explosion", place);
//     Audio::SetVolume("Music", 0.5f);
// Groups and their rules stand in Sounds/Sounds.json. All functions are for the main thread.
namespace engine {

struct PlaySettings {
    float Volume = 1, Pitch = 1;
    bool IsOwn = true;                        // made by the player whom the camera follows; others' sounds step back
    float MinDistance = 5, MaxDistance = 500; // of PlayAt
};

// A sound that code names; it is looked up when it first plays.
//     static const NamedSound Thunder("Thunder");        Thunder.PlayAt(place);
class NamedSound {
  public:
    explicit NamedSound(const char* name);
    void Play(const PlaySettings& how = {}) const;
    void PlayAt(glm::vec3 place, const PlaySettings& how = {.IsOwn = false}) const;
    static const std::vector<const char*>& All(); // in the program, so that a test finds a missing one

  private:
    const SoundRef& Clip() const;
    const char* m_name;
    mutable SoundRef m_clip;
};

namespace Audio {

// Opens the sound card unless there is none or isSilent. Returns at once: the sounds are made on workers, those of the
// interface first. Without Start nothing is heard and all else works: sounds end by the frames' time.
void Start(bool isSilent = false);
void Stop();
void Step(float seconds); // places what moves, ends fades; each frame, by the scene
void WaitUntilMade();     // all sounds

void Play(std::string_view clip, const PlaySettings& how = {});
void PlayAt(std::string_view clip, glm::vec3 place, const PlaySettings& how = {.IsOwn = false});
void Play(const SoundRef& clip, const PlaySettings& how = {});
void PlayAt(const SoundRef& clip, glm::vec3 place, const PlaySettings& how = {.IsOwn = false});

// Volumes from 0 to 1, at once or within some seconds. The group "" is everything.
void SetVolume(std::string_view group, float volume, float fadeSeconds = 0);
float Volume(std::string_view group);
void SetMuted(std::string_view group, bool isMuted);
bool IsMuted(std::string_view group);
std::vector<std::string> Groups(); // their names, without ""
void Pause(bool isPaused);         // everything, while the program is in the background

// Where the ears are; an AudioListener says so each frame.
void SetEars(glm::vec3 place, glm::vec3 right);

// For tests and tools: what was asked for since the last call, in order. Listening begins with the first call.
struct Heard {
    std::string Clip, Group;
    float Loudness; // at the ears, 0 to 1, with all volumes
    float Pan;      // -1 left, 1 right
    float Distance; // 0: it is everywhere
    bool IsDropped; // too faint, or too many of its group
};
std::vector<Heard> TakeHeard();
std::vector<SoundRef> All(); // that recipes describe, by name
// Without a sound card: what one would hear is added there, and what each group gives to it. Null: no longer.
void Record(std::vector<float>* stereo, std::map<std::string, std::vector<float>>* groups = nullptr);
int VoiceCount();

} // namespace Audio
} // namespace engine
