#pragma once
#include <cstdint>
#include <functional>

#include "common/enum_names.h"
#include "engine/audio/audio_source.h"

// A sound of an object: its clip, volume, range and listeners, and whether it plays automatically.
//     "AudioSourceInfo": {"m_AudioClip": "Shotgun", "m_SpatialBlend": 1, "m_PlayOnShow": true}
namespace client {

class AudioManager;
class EntityViewBase;

enum class AudioType : int32_t { Sound, Music };
ENUM_NAMES(AudioType, Sound, Music)
enum class AudioPlayFlags : uint8_t { None = 0, Self = 1, Team = 2, All = 255 };
ENUM_NAMES(AudioPlayFlags, None, Self, Team, All)
using PlayEnd = std::function<void()>;

class AudioSourceInfo : public engine::Component {
  public:
    // Set by templates.
    AudioType m_AudioType = AudioType::Sound;
    AudioPlayFlags m_AudioPlayFlags = AudioPlayFlags::All; // Self: only while the camera follows its entity
    engine::Asset<engine::SoundClip> m_AudioClip;
    float m_AudioVolume = 1;
    bool m_PlayOnAwake = false; // plays once, when the object is created
    bool m_PlayOnShow = false;  // plays whenever the object is shown
    bool m_Loop = false;
    float m_SpatialBlend = 0; // 0: the same everywhere, 1: from the object's position
    engine::Rolloff m_RolloffMode = engine::Rolloff::Logarithmic;
    engine::Curve m_RolloffCure = engine::Curve::EaseInOut(0, 1, 1, 0);
    float m_MinDistance = 10, m_MaxDistance = 500;

    client::PlayEnd PlayEnd; // called when the current sound ends
    bool IsPlaying = false;
    engine::SoundRef audioClip; // null: not loaded yet
    void SetAudioClip(engine::SoundRef ac, float volume);
    engine::SoundRef LoadClip(); // null: none
    void Configure(engine::AudioSource& source) const;
    void NotifyEnd();              // calls PlayEnd
    EntityViewBase* AudioSource(); // the entity view that the object is part of; null: none
    void SetAudioSource(EntityViewBase* view);

    void OnStart() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    friend class AudioManager;
    void PlayItself();
    engine::Ref<engine::Component> m_AudioSource;
    engine::Ref<engine::AudioSource> m_Voice; // plays the current sound; null: none
    double m_end = 0;                         // time when the clip ends, even if the mixer doesn't play it
};

} // namespace client
