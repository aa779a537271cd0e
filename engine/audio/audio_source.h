#pragma once
#include "common/enum_names.h"
#include "engine/animation/curve.h"
#include "engine/audio/sound_clip.h"
#include "engine/reflect/kind.h"
#include "engine/scene/component.h"

// An object that sounds, one clip at a time.
//     "AudioSource": {"clip": "Machine", "loop": true, "playOnAwake": true, "spatialBlend": 1}
namespace engine {

enum class Rolloff : uint8_t { Logarithmic, Linear, Custom };
ENUM_NAMES(Rolloff, Logarithmic, Linear, Custom)

class AudioSource : public Component {
  public:
    Asset<SoundClip> clip;
    float volume = 1, pitch = 1;
    bool loop = false, playOnAwake = false, mute = false;
    float spatialBlend = 0; // 0: the same everywhere, 1: from its object's place
    Rolloff rolloff = Rolloff::Logarithmic;
    Curve rolloffCurve = Curve::EaseInOut(0, 1, 1, 0); // loudness by distance over maxDistance
    float minDistance = 10, maxDistance = 500;         // full within the first, no longer falling beyond the second
    bool isOwn = true;                                 // see PlaySettings
    std::string group;                                 // empty: the clip's
    float fadeIn = 0;                                  // seconds, when it starts

    SoundRef Clip() const; // as set, else by the stored name
    void SetClip(SoundRef clip);

    void Play(); // from the beginning, without a click when it is playing already
    void Stop();
    void Pause();
    void Resume();
    bool IsPlaying() const; // false as soon as a clip that doesn't loop has ended, and while it pauses
    float Time() const;     // seconds
    void SetTime(float seconds);
    void FadeTo(float volume, float seconds, bool stopsAtEnd = false);

    void OnEnable() override;
    void OnDisable() override; // stops

    void Update(float seconds); // for the sound's step

  private:
    struct VoiceSettings Settings() const;
    SoundRef m_clip;
    int m_voice = 0;
    bool m_isPaused = false;
    float m_fadeTo = 0, m_fadeLeft = 0;
    bool m_stopsAfterFade = false;
};

// Ears, on the camera's object or where the followed player stands; the last one enabled counts.
struct AudioListener : Component {
    void OnLateFrame() override;
};

} // namespace engine
