#pragma once
#include <cstdint>
#include <functional>

#include "common/enum_names.h"
#include "engine/audio/audio_source.h"

// One sound of an object: which clip, how loud, who hears it, and when it plays by itself.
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
    // Stored.
    AudioType m_AudioType = AudioType::Sound;
    AudioPlayFlags m_AudioPlayFlags = AudioPlayFlags::All; // Self: only while the camera follows its entity
    engine::Asset<engine::SoundClip> m_AudioClip;
    float m_AudioVolume = 1;
    bool m_PlayOnAwake = false, m_PlayOnShow = false, m_Loop = false; // once at the start, or whenever it is shown
    float m_SpatialBlend = 0;                                         // 0: everywhere, 1: from its object's place
    engine::Rolloff m_RolloffMode = engine::Rolloff::Logarithmic;
    engine::Curve m_RolloffCure = engine::Curve::EaseInOut(0, 1, 1, 0);
    float m_MinDistance = 10, m_MaxDistance = 500;

    client::PlayEnd PlayEnd; // of the sound that plays now
    bool IsPlaying = false;
    engine::SoundRef audioClip; // once it is loaded
    void SetAudioClip(engine::SoundRef ac, float volume);
    engine::SoundRef LoadClip(); // null: none
    void Configure(engine::AudioSource& source) const;
    void TellEnd();                // of its sound
    EntityViewBase* AudioSource(); // the view that it belongs to; null: none
    void SetAudioSource(EntityViewBase* view);

    void OnStart() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    friend class AudioManager;
    void PlayItself();
    engine::Ref<engine::Component> m_AudioSource;
    engine::Ref<engine::AudioSource> m_Voice; // that plays it now
    double m_end = 0;                         // of its clip: it plays until then, also unheard
};

} // namespace client
