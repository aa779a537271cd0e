#pragma once
#include <string>
#include <vector>

#include "client/effects/audio_source_info.h"

namespace client {

// Plays one piece of music at a time. Several active objects may each have one: the latest one's plays, and when that
// object is deactivated, the previous one's plays again.
class MusicPlayer {
  public:
    static constexpr const char* Group = "Music"; // sound group

    void Init(engine::Object& owner); // the owner gets the audio sources
    void Play(AudioSourceInfo& info);
    void Play(const std::string& path); // whatever objects are active; in a loop
    void Stop();
    void Step(); // call it in each frame

  private:
    AudioSourceInfo* Current() const { return m_infos.empty() ? nullptr : m_infos.back().Get(); }
    void End();

    // m_fading plays the previous piece, which fades out while the next one begins.
    engine::Ref<engine::AudioSource> m_source, m_fading;
    std::vector<engine::Ref<AudioSourceInfo>> m_infos; // of active objects, the latest last
};

} // namespace client
