#pragma once
#include "common/enum_names.h"
#include "engine/animation/curve.h"
#include "engine/audio/sound_clip.h"
#include "engine/reflect/kind.h"
#include "engine/scene/component.h"

// Plays sounds at the position of its object, one clip at a time.
//     "AudioSource": {"clip": "Machine", "loop": true, "playOnAwake": true, "spatialBlend": 1}
namespace engine {

enum class Rolloff : uint8_t { Logarithmic, Linear, Custom };
ENUM_NAMES(Rolloff, Logarithmic, Linear, Custom)

class AudioSource : public Component {
  public:
    Asset<SoundClip> clip;
    float volume = 1, pitch = 1;
    bool loop = false, playOnAwake = false, mute = false;
    float spatialBlend = 0; // 0: not positional, 1: fully positional
    Rolloff rolloff = Rolloff::Logarithmic;
    Curve rolloffCurve = Curve::EaseInOut(0, 1, 1, 0); // volume by distance, relative to maxDistance
    float minDistance = 10, maxDistance = 500; // full volume up to minDistance, constant again beyond maxDistance
    bool isOwn = true;                         // see PlaySettings::IsOwn
    std::string group;                         // empty: the clip's own group
    float fadeIn = 0;                          // in seconds

    SoundRef Clip() const; // the clip from SetClip, otherwise `clip`
    void SetClip(SoundRef clip);

    void Play(); // from the beginning; restarts without a click if it is playing
    void Stop();
    void Pause();
    void Resume();
    bool IsPlaying() const; // false while paused, and once a clip has ended
    float Time() const;     // position in seconds
    void SetTime(float seconds);
    void FadeTo(float volume, float seconds, bool stopsAtEnd = false);

    void OnEnable() override;
    void OnDisable() override; // stops

    void Update(float seconds); // called each frame by the sound system

  private:
    struct VoiceSettings Settings() const;
    SoundRef m_clip;
    int m_voice = 0;
    bool m_isPaused = false;
    float m_fadeTo = 0, m_fadeLeft = 0;
    bool m_stopsAfterFade = false;
};

// The listener's position: on the camera's object, or at the followed player. The last enabled one is used.
struct AudioListener : Component {
    void OnLateFrame() override;
};

} // namespace engine
