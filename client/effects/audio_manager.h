#pragma once
#include <string>
#include <vector>

#include "client/effects/music_player.h"
#include "client/framework/singleton.h"

// Plays the sounds and the music that AudioSourceInfo components define, each on an audio source from a pool.
//     AudioManager::Instance().PlaySound(weapon.Shot);
namespace client {

class AudioManager : public UGlobalSingleton<AudioManager> {
  public:
    // 0 to 1: of the music, and of all other sounds.
    float MusicVolume() const { return m_MusicVolume; }
    void SetMusicVolume(float volume);
    float SoundVolume() const { return m_SoundVolume; }
    void SetSoundVolume(float volume);

    // Calls cb when the sound ends. Returns 1 if the sound isn't played, as only the player of its entity hears it; cb
    // is called at once then.
    int32_t PlaySound(AudioSourceInfo& asInfo, PlayEnd cb = {});
    void PlaySound(const std::string& path); // without a position
    void StopSound(AudioSourceInfo& asInfo);
    void PlayBGM(AudioSourceInfo& asInfo) { m_music.Play(asInfo); }
    void PlayBGM(const std::string& path, bool) { m_music.Play(path); } // always loops
    void StopBGM() { m_music.Stop(); }

    static engine::SoundRef GetAudioPrefab(AudioSourceInfo& asInfo) { return asInfo.LoadClip(); }
    void LuaTest();

    void Init() override;
    void OnLateFrame() override;

  private:
    static constexpr size_t AsPoolCount = 128; // maximum number of idle sources in the pool
    static constexpr const char* s_AudioObjPath = "Prefabs/Audio/Audio";
    engine::AudioSource* TakeSource();

    MusicPlayer m_music;
    float m_MusicVolume = 1, m_SoundVolume = 1;
    const engine::Object* s_AudioObjPrefab = nullptr;
    std::vector<engine::Ref<engine::AudioSource>> m_ASPool;
    std::vector<engine::Ref<AudioSourceInfo>> m_playing; // those with an audio source
};

} // namespace client
