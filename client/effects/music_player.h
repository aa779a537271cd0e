#pragma once
#include <string>
#include <vector>

#include "client/effects/audio_source_info.h"

namespace client {

// One piece of music at a time. Objects that show may each have one: the last one's plays, and when it goes, the one
// before it goes on.
class MusicPlayer {
  public:
    static constexpr const char* Group = "Music"; // of the sounds

    void Init(engine::Object& owner); // the sources stand there
    void Play(AudioSourceInfo& info);
    void Play(const std::string& path); // whatever shows; in a loop
    void Stop();
    void Step(); // each frame

  private:
    AudioSourceInfo* Current() const { return m_infos.empty() ? nullptr : m_infos.back().Get(); }
    void End();

    engine::Ref<engine::AudioSource> m_source, m_fading; // the last piece fades while the next one begins
    std::vector<engine::Ref<AudioSourceInfo>> m_infos;   // of what shows
};

} // namespace client
