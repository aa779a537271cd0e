#include "engine/audio/audio_source.h"

#include <algorithm>

#include "engine/audio/audio.h"
#include "engine/audio/voices.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"

namespace engine {

COMPONENT(AudioSource, Component, clip, volume, pitch, loop, playOnAwake, mute, spatialBlend, rolloff, rolloffCurve,
          minDistance, maxDistance, isOwn, group, fadeIn, Play, Stop, Pause, Resume)
COMPONENT(AudioListener, Component)

SoundRef AudioSource::Clip() const { return m_clip ? m_clip : FindSound(clip.Path); }
void AudioSource::SetClip(SoundRef clip) {
    Stop();
    m_clip = std::move(clip);
}

VoiceSettings AudioSource::Settings() const {
    VoiceSettings how{.Volume = mute ? 0 : volume, .Pitch = pitch, .IsLoop = loop, .IsOwn = isOwn};
    if (spatialBlend <= 0) return how;
    float part = std::min(spatialBlend, 1.f);
    VoiceSettings placed =
        Voices::Spatialize(how, Owner().WorldPosition(), {rolloff, minDistance, maxDistance, &rolloffCurve});
    placed.Volume = how.Volume + (placed.Volume - how.Volume) * part;
    placed.Pan *= part;
    placed.Distance *= part;
    return placed;
}

void AudioSource::Play() {
    if (!IsLive()) return;
    Stop();
    m_voice = Voices::Start(Clip(), group, Settings(), 0, fadeIn);
}

void AudioSource::Stop() {
    if (m_voice) Voices::GetMixer().Stop(m_voice);
    m_voice = 0;
    m_isPaused = false;
    m_fadeLeft = 0;
}

void AudioSource::Pause() {
    if (!IsPlaying()) return;
    m_isPaused = true;
    Voices::GetMixer().Pause(m_voice, true);
}
void AudioSource::Resume() {
    if (!m_isPaused) return;
    m_isPaused = false;
    Voices::GetMixer().Pause(m_voice, false);
}

bool AudioSource::IsPlaying() const { return m_voice && !m_isPaused && Voices::GetMixer().IsPlaying(m_voice); }
float AudioSource::Time() const { return m_voice ? Voices::GetMixer().Seconds(m_voice) : 0; }
void AudioSource::SetTime(float seconds) {
    if (!m_voice || !Voices::GetMixer().IsPlaying(m_voice)) return;
    Voices::GetMixer().Stop(m_voice);
    m_voice = Voices::Start(Clip(), group, Settings(), std::max(seconds, 0.f));
    if (m_isPaused) Voices::GetMixer().Pause(m_voice, true);
}

void AudioSource::FadeTo(float volume, float seconds, bool stopsAtEnd) {
    m_fadeTo = volume;
    m_fadeLeft = std::max(seconds, 1e-3f);
    m_stopsAfterFade = stopsAtEnd;
}

void AudioSource::Update(float seconds) {
    if (!m_voice) return;
    if (m_fadeLeft > 0) {
        volume += (m_fadeTo - volume) * std::min(seconds / m_fadeLeft, 1.f);
        m_fadeLeft -= seconds;
        if (m_fadeLeft <= 0 && m_stopsAfterFade) return Stop();
    }
    Voices::GetMixer().Change(m_voice, Settings());
}

void AudioSource::OnEnable() {
    Voices::Add(*this);
    if (playOnAwake) Play();
}
void AudioSource::OnDisable() {
    Voices::Remove(*this);
    Stop();
}

void AudioListener::OnLateFrame() {
    glm::vec3 right = Owner().World() * glm::vec4(1, 0, 0, 0);
    Audio::SetListener(Owner().WorldPosition(), right);
}

} // namespace engine
