#pragma once
#include <string>
#include <vector>

#include "client/effects/music_player.h"
#include "client/framework/singleton.h"

// Plays the sounds and the music that objects describe (audio_source_info.h). One voice for each of them.
//     AudioManager::Instance().PlaySound(weapon.Shot);
namespace client {

class AudioManager : public UGlobalSingleton<AudioManager> {
  public:
    // 0 to 1, of the music and of everything else that sounds.
    float MusicVolume() const { return m_MusicVolume; }
    void SetMusicVolume(float volume);
    float SoundVolume() const { return m_SoundVolume; }
    void SetSoundVolume(float volume);

    // 1: it isn't for the one whom the camera follows, and has ended at once. The callback is told when it ends.
    int32_t PlaySound(AudioSourceInfo& asInfo, PlayEnd cb = {});
    void PlaySound(const std::string& path); // everywhere
    void StopSound(AudioSourceInfo& asInfo);
    void PlayBGM(AudioSourceInfo& asInfo) { m_music.Play(asInfo); }
    void PlayBGM(const std::string& path, bool) { m_music.Play(path); } // always in a loop
    void StopBGM() { m_music.Stop(); }

    static engine::SoundRef GetAudioPrefab(AudioSourceInfo& asInfo) { return asInfo.LoadClip(); }
    void LuaTest();

    void Init() override;
    void OnLateFrame() override;

  private:
    static constexpr size_t AsPoolCount = 128; // that wait to be used again
    static constexpr const char* s_AudioObjPath = "Prefabs/Audio/Audio";
    engine::AudioSource* TakeSource();

    MusicPlayer m_music;
    float m_MusicVolume = 1, m_SoundVolume = 1;
    const engine::Object* s_AudioObjPrefab = nullptr;
    std::vector<engine::Ref<engine::AudioSource>> m_ASPool;
    std::vector<engine::Ref<AudioSourceInfo>> m_playing; // each knows its voice
};

} // namespace client
