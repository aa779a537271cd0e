#include "client/effects/audio_manager.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/framework/res_manager.h"
#include "engine/app/settings.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/script/bind.h"

namespace client {

using engine::AudioSource;

COMPONENT(AudioManager, engine::Component, SetMusicVolume, SetSoundVolume, StopBGM, LuaTest)
SCRIPT_TYPE(AudioManager)
    .Properties(SCRIPT_MEMBERS(AudioManager, Instance))
    .Function(
        "PlaySound", +[](AudioManager& manager, const std::string& path) { manager.PlaySound(path); });

static constexpr const char* MusicGroup = "Music";
static constexpr float MusicFade = 1.5f; // seconds

void AudioManager::Init() {
    s_AudioObjPrefab = engine::TryLoad<engine::Object>(s_AudioObjPath);
    for (auto* source : {&m_BGMAudioSource, &m_LastBGMAudioSource}) {
        *source = &Owner().Add<AudioSource>();
        (*source)->group = MusicGroup;
        (*source)->fadeIn = MusicFade;
    }
    SetMusicVolume(engine::Settings::GetFloat("MusicVolume", 1));
    SetSoundVolume(engine::Settings::GetFloat("SoundVolume", 1));
}

// The player's volumes hold for whole groups, so also for what plays without a record.
void AudioManager::SetMusicVolume(float volume) {
    m_MusicVolume = volume;
    if (m_BGMAudioSourceInfo) m_MusicVolumeCache = m_BGMAudioSourceInfo->m_AudioVolume;
    if (m_BGMAudioSource) m_BGMAudioSource->volume = m_MusicVolumeCache;
    engine::Audio::SetVolume(MusicGroup, volume);
}
void AudioManager::SetSoundVolume(float volume) {
    m_SoundVolume = volume;
    for (const std::string& group : engine::Audio::Groups())
        if (group != MusicGroup) engine::Audio::SetVolume(group, volume);
}

// --- Sounds

AudioSource* AudioManager::TakeSource() {
    while (!m_ASPool.empty()) {
        AudioSource* source = m_ASPool.back().Get();
        m_ASPool.pop_back();
        if (source) return source;
    }
    if (!s_AudioObjPrefab) return nullptr;
    return engine::Instantiate(*s_AudioObjPrefab, &Owner()).Get<AudioSource>();
}

engine::SoundRef AudioManager::GetAudioPrefab(AudioSourceInfo& asInfo) {
    if (!asInfo.audioClip) asInfo.audioClip = engine::FindSound(asInfo.m_AudioClip.Path);
    return asInfo.audioClip;
}

void AudioManager::Configure(AudioSource& source, const AudioSourceInfo& info) {
    source.loop = info.m_Loop;
    source.spatialBlend = info.m_SpatialBlend;
    source.rolloff = info.m_RolloffMode;
    source.rolloffCurve = info.m_RolloffCure;
    source.minDistance = info.m_MinDistance;
    source.maxDistance = info.m_MaxDistance;
    source.volume = info.m_AudioVolume;
}

int32_t AudioManager::PlaySound(AudioSourceInfo& asInfo, PlayEnd cb) {
    if (cb) asInfo.PlayEnd = std::move(cb);
    EntityViewBase* view = asInfo.AudioSource();
    const bool isOwn = !view || CameraFollow::IsFollow(view->EntityHandle);
    const auto flags = asInfo.m_AudioPlayFlags;
    if (flags != AudioPlayFlags::All && (uint8_t(flags) & uint8_t(AudioPlayFlags::Self)) && !isOwn) {
        if (PlayEnd ended = asInfo.PlayEnd) ended();
        return 1;
    }
    if (asInfo.m_Voice) {
        asInfo.m_Voice->isOwn = isOwn;
        asInfo.m_Voice->Play();
        return 0;
    }
    AudioSource* source = TakeSource();
    if (!source) return 0;
    source->SetEnabled(true);
    source->Owner().SetActive(true);
    asInfo.m_Voice = source;
    m_ASDict.push_back({&asInfo, source});
    engine::SoundRef clip = GetAudioPrefab(asInfo);
    if (!clip) return 0; // the next frame ends it
    Configure(*source, asInfo);
    source->isOwn = isOwn;
    source->SetClip(std::move(clip));
    source->Owner().SetWorldPosition(asInfo.Owner().WorldPosition());
    source->Play();
    asInfo.IsPlaying = true;
    return 0;
}

void AudioManager::PlaySound(const std::string& path) { engine::Audio::Play(path); }

void AudioManager::Finish(AudioSourceInfo& info) {
    info.IsPlaying = false;
    if (PlayEnd ended = std::exchange(info.PlayEnd, nullptr)) ended();
}

void AudioManager::StopSound(AudioSourceInfo& asInfo) {
    AudioSource* source = asInfo.m_Voice.Get();
    if (!source) return;
    source->SetClip(nullptr); // stops it
    asInfo.m_Voice = nullptr;
    std::erase_if(m_ASDict, [source](const Sound& sound) { return sound.Source == source; });
    if (m_ASPool.size() < AsPoolCount)
        m_ASPool.emplace_back(source);
    else
        source->Owner().Destroy();
    Finish(asInfo);
}

// Voices stand below the player, so that hiding an object doesn't cut off its sound, and follow their objects.
void AudioManager::OnLateFrame() {
    std::vector<engine::Ref<AudioSourceInfo>> ended;
    for (const Sound& sound : m_ASDict) {
        if (!sound.Info || !sound.Source) continue;
        if (!sound.Source->IsPlaying())
            ended.push_back(sound.Info);
        else if (sound.Info->m_SpatialBlend > 0.01f)
            sound.Source->Owner().SetWorldPosition(sound.Info->Owner().WorldPosition());
    }
    for (const auto& info : ended)
        if (info) StopSound(*info);
    std::erase_if(m_ASDict, [](const Sound& sound) { return !sound.Info || !sound.Source; });
    CheckBGM();
}

// --- Music

void AudioManager::PlayBGM(AudioSourceInfo& asInfo) {
    engine::SoundRef clip = GetAudioPrefab(asInfo);
    std::erase(m_BGMRecords, engine::Ref<AudioSourceInfo>(&asInfo));
    m_BGMRecords.emplace_back(&asInfo);
    if (m_BGMAudioSourceInfo == &asInfo && m_BGMAudioSource && m_BGMAudioSource->IsPlaying() &&
        m_BGMAudioSource->Clip() == clip)
        return;
    EndBGM();
    m_BGMAudioSourceInfo = &asInfo;
    if (!clip || !m_BGMAudioSource) return;
    Configure(*m_BGMAudioSource, asInfo);
    m_BGMAudioSource->intensity = m_musicIntensity;
    m_BGMAudioSource->SetClip(std::move(clip));
    m_BGMAudioSource->Play();
    asInfo.IsPlaying = true;
}

// A panel's music ends with the panel, and what played before it goes on.
void AudioManager::CheckBGM() {
    if (m_BGMRecords.empty() || (m_BGMRecords.back() && m_BGMRecords.back()->IsLive())) return;
    std::erase_if(m_BGMRecords, [](const auto& record) { return !record || !record->IsLive(); });
    if (!m_BGMRecords.empty()) PlayBGM(*m_BGMRecords.back());
}

void AudioManager::SetMusicIntensity(float intensity) {
    m_musicIntensity = intensity;
    if (m_BGMAudioSource) m_BGMAudioSource->intensity = intensity;
}

void AudioManager::PlayBGM(const std::string& path, bool) {
    StopBGM();
    if (!m_BGMAudioSource) return;
    m_BGMAudioSource->SetClip(engine::FindSound(path));
    m_BGMAudioSource->loop = true;
    m_BGMAudioSource->spatialBlend = 0;
    m_BGMAudioSource->volume = 1;
    m_BGMAudioSource->Play();
}

void AudioManager::StopBGM() {
    m_BGMRecords.clear();
    EndBGM();
}
void AudioManager::EndBGM() { // it fades while the next one begins
    if (m_BGMAudioSource && m_LastBGMAudioSource && m_BGMAudioSource->IsPlaying()) {
        m_BGMAudioSource->FadeTo(0, MusicFade, true);
        std::swap(m_BGMAudioSource, m_LastBGMAudioSource);
        m_BGMAudioSource->SetClip(nullptr);
    }
    if (AudioSourceInfo* info = std::exchange(m_BGMAudioSourceInfo, nullptr).Get()) Finish(*info);
}

void AudioManager::LuaTest() { PlayBGM("Assets/Res/Audio/BGM/music_logo.mp3", true); }

} // namespace client
