#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// One sound, ready to play or still being made.
namespace engine {

class Tune;
constexpr int SoundRate = 48000; // samples a second

struct SoundClip {
    std::string Name, Group;
    std::shared_ptr<const Tune> Music; // in place of samples: played from its notes
    bool IsLoop = false;               // made so that its end leads into its start
    std::atomic<bool> IsReady = false; // until then only its maker looks at what follows
    int Channels = 1;
    std::vector<int16_t> Samples;

    float Seconds() const; // 0 while it isn't ready
};
using SoundRef = std::shared_ptr<const SoundClip>; // copies are the same clip

// By its name in Sounds/Sounds.json, or a key that ends in it ("Assets/Res/Audio/BGM/music_logo.mp3"); else a recording
// of that key in the content. Null and one log line for an unknown one; null for an empty name.
SoundRef FindSound(std::string_view name);
// From samples of one's own. (sound_file.h reads recordings.)
SoundRef MakeSound(std::string name, std::string group, int channels, std::vector<int16_t> samples);

} // namespace engine
