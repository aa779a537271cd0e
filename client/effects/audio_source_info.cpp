#include "client/effects/audio_source_info.h"

#include <utility>

#include "client/bridge/entity_view_base.h"
#include "client/effects/audio_manager.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(AudioSourceInfo, engine::Component, m_AudioType, m_AudioPlayFlags, m_AudioClip, m_AudioVolume, m_PlayOnAwake,
          m_PlayOnShow, m_Loop, m_SpatialBlend, m_RolloffMode, m_RolloffCure, m_MinDistance, m_MaxDistance)

void AudioSourceInfo::SetAudioClip(engine::SoundRef ac, float volume) {
    audioClip = std::move(ac);
    m_AudioVolume = volume;
}

engine::SoundRef AudioSourceInfo::LoadClip() {
    if (!audioClip) audioClip = engine::FindSound(m_AudioClip.Path);
    return audioClip;
}

void AudioSourceInfo::Configure(engine::AudioSource& source) const {
    source.loop = m_Loop;
    source.spatialBlend = m_SpatialBlend;
    source.rolloff = m_RolloffMode;
    source.rolloffCurve = m_RolloffCure;
    source.minDistance = m_MinDistance;
    source.maxDistance = m_MaxDistance;
    source.volume = m_AudioVolume;
}

void AudioSourceInfo::NotifyEnd() {
    IsPlaying = false;
    if (client::PlayEnd ended = std::exchange(PlayEnd, nullptr)) ended();
}

EntityViewBase* AudioSourceInfo::AudioSource() {
    if (!m_AudioSource) m_AudioSource = Owner().GetAbove<EntityViewBase>();
    return static_cast<EntityViewBase*>(m_AudioSource.Get());
}

void AudioSourceInfo::SetAudioSource(EntityViewBase* view) { m_AudioSource = view; }

void AudioSourceInfo::OnStart() {
    if (m_PlayOnAwake && !m_PlayOnShow) PlayItself();
}
void AudioSourceInfo::OnEnable() {
    m_AudioSource = nullptr; // a pooled model may belong to another entity now
    if (m_PlayOnShow) PlayItself();
}
void AudioSourceInfo::OnDestroy() {
    if (!m_Voice) return;
    if (auto* player = m_Voice->Owner().GetAbove<AudioManager>()) player->StopSound(*this);
}

void AudioSourceInfo::PlayItself() {
    AudioManager* player = AudioManager::TryInstance();
    if (!player) return;
    switch (m_AudioType) {
    case AudioType::Sound:
        player->PlaySound(*this);
        return;
    case AudioType::Music:
        return player->PlayBGM(*this);
    }
    throw common::ArgumentOutOfRangeError("m_AudioType");
}

// For testing a sound: plays its object's AudioSourceInfo once a second.
struct AudioTest : engine::Component {
    void OnFrame() override {
        auto* info = Owner().Get<AudioSourceInfo>();
        if (!info || engine::Time::Now() < m_next) return;
        m_next = engine::Time::Now() + 1;
        AudioManager::Instance().PlaySound(*info);
    }
    double m_next = 0;
};
COMPONENT(AudioTest, engine::Component)

} // namespace client
