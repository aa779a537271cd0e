#include "client/effects/music_player.h"

#include <algorithm>
#include <functional>

#include "engine/scene/object.h"

namespace client {

static constexpr float MusicFadeTime = 1.5f; // seconds

void MusicPlayer::Init(engine::Object& owner) {
    for (auto* source : {&m_source, &m_fading}) {
        *source = &owner.Add<engine::AudioSource>();
        (*source)->group = Group;
        (*source)->fadeIn = MusicFadeTime;
    }
}

void MusicPlayer::Play(AudioSourceInfo& info) {
    engine::SoundRef clip = info.LoadClip();
    const bool goesOn = Current() == &info && m_source && m_source->IsPlaying() && m_source->Clip() == clip;
    if (!goesOn) End();
    std::erase(m_infos, engine::Ref<AudioSourceInfo>(&info));
    m_infos.emplace_back(&info);
    if (goesOn || !clip || !m_source) return;
    info.Configure(*m_source);
    m_source->SetClip(std::move(clip));
    m_source->Play();
    info.IsPlaying = true;
}

void MusicPlayer::Play(const std::string& path) {
    Stop();
    if (!m_source) return;
    m_source->SetClip(engine::FindSound(path));
    m_source->loop = true;
    m_source->spatialBlend = 0;
    m_source->volume = 1;
    m_source->Play();
}

void MusicPlayer::Stop() {
    End();
    m_infos.clear();
}
void MusicPlayer::End() {
    if (m_source && m_fading && m_source->IsPlaying()) {
        m_source->FadeTo(0, MusicFadeTime, true);
        std::swap(m_source, m_fading);
        m_source->SetClip(nullptr);
    }
    if (AudioSourceInfo* info = Current(); info && info->IsPlaying) info->NotifyEnd();
}

void MusicPlayer::Step() {
    auto shows = [](const engine::Ref<AudioSourceInfo>& info) { return info && info->IsLive(); };
    if (m_infos.empty() || shows(m_infos.back())) return;
    if (std::ranges::none_of(m_infos, shows)) return; // between two scenes the music continues
    End();
    std::erase_if(m_infos, std::not_fn(shows));
    Play(*m_infos.back());
}

} // namespace client
