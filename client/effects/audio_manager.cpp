#include "client/effects/audio_manager.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/framework/res_manager.h"
#include "engine/app/settings.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/script/bind.h"

namespace client {

using engine::AudioSource;

COMPONENT(AudioManager, engine::Component, SetMusicVolume, SetSoundVolume, StopBGM, LuaTest)
SCRIPT_TYPE(AudioManager)
    .Properties(SCRIPT_MEMBERS(AudioManager, Instance))
    .Function("PlaySound", +[](AudioManager& manager, const std::string& path) { manager.PlaySound(path); });

void AudioManager::Init() {
    s_AudioObjPrefab = engine::TryLoad<engine::Object>(s_AudioObjPath);
    m_music.Init(Owner());
    SetMusicVolume(engine::Settings::GetInt("OpenMusic", 1) * engine::Settings::GetFloat("MusicVolume", 1));
    SetSoundVolume(engine::Settings::GetInt("OpenSound", 1) * engine::Settings::GetFloat("SoundVolume", 1));
}

// The volumes apply to whole mixer groups, so also to sounds without an AudioSourceInfo.
void AudioManager::SetMusicVolume(float volume) {
    m_MusicVolume = volume;
    engine::Audio::SetVolume(MusicPlayer::Group, volume);
}
void AudioManager::SetSoundVolume(float volume) {
    m_SoundVolume = volume;
    for (const std::string& group : engine::Audio::Groups())
        if (group != MusicPlayer::Group) engine::Audio::SetVolume(group, volume);
}

AudioSource* AudioManager::TakeSource() {
    while (!m_ASPool.empty()) {
        AudioSource* source = m_ASPool.back().Get();
        m_ASPool.pop_back();
        if (source) return source;
    }
    if (!s_AudioObjPrefab) return nullptr;
    return engine::Instantiate(*s_AudioObjPrefab, &Owner()).Get<AudioSource>();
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
    const engine::SoundRef clip = asInfo.LoadClip();
    asInfo.m_end = engine::Time::Now() + (clip && !asInfo.m_Loop ? clip->Seconds() : 0);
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
    m_playing.emplace_back(&asInfo);
    if (!clip) return 0; // OnLateFrame ends it
    asInfo.Configure(*source);
    source->isOwn = isOwn;
    source->SetClip(clip);
    source->Owner().SetWorldPosition(asInfo.Owner().WorldPosition());
    source->Play();
    asInfo.IsPlaying = true;
    return 0;
}

void AudioManager::PlaySound(const std::string& path) { engine::Audio::Play(path); }

void AudioManager::StopSound(AudioSourceInfo& asInfo) {
    AudioSource* source = asInfo.m_Voice.Get();
    if (!source) return;
    source->SetClip(nullptr); // stops it
    asInfo.m_Voice = nullptr;
    std::erase(m_playing, engine::Ref<AudioSourceInfo>(&asInfo));
    if (m_ASPool.size() < AsPoolCount)
        m_ASPool.emplace_back(source);
    else
        source->Owner().Destroy();
    asInfo.NotifyEnd();
}

// Audio sources are children of the manager, so that hiding an object doesn't cut off its sound. Those with a position
// follow their objects.
void AudioManager::OnLateFrame() {
    std::vector<engine::Ref<AudioSourceInfo>> ended;
    std::erase_if(m_playing, [](const auto& info) { return !info || !info->m_Voice; });
    for (const auto& info : m_playing) {
        if (!info->m_Voice->IsPlaying() && engine::Time::Now() >= info->m_end)
            ended.push_back(info);
        else if (info->m_SpatialBlend > 0.01f)
            info->m_Voice->Owner().SetWorldPosition(info->Owner().WorldPosition());
    }
    for (const auto& info : ended)
        if (info) StopSound(*info);
    m_music.Step();
}

void AudioManager::LuaTest() { PlayBGM("Assets/Res/Audio/BGM/music_logo.mp3", true); }

} // namespace client
