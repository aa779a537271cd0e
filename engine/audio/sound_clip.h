#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A sound that can be played, or is still being rendered.
namespace engine {

class Tune;
constexpr int SoundRate = 48000; // samples per second

struct SoundClip {
    std::string Name, Group;
    std::shared_ptr<const Tune> Music; // null: uses Samples; otherwise played from its notes
    bool IsLoop = false;               // seamless: its end continues at its start
    std::atomic<bool> IsReady = false; // until it is set, only the rendering thread may access the members below
    int Channels = 1;
    std::vector<int16_t> Samples;

    float Seconds() const; // 0 until it is ready
};
using SoundRef = std::shared_ptr<const SoundClip>; // copies refer to the same clip

// Finds a sound by its name in Sounds/Sounds.json, or by a key that ends in such a name
// ("Assets/Res/Audio/BGM/music_logo.mp3"); otherwise a sound file with that key. Null for an empty name, and for an
// unknown one, which is logged once.
SoundRef FindSound(std::string_view name);
// Creates a sound from samples. (sound_file.h reads sound files.)
SoundRef MakeSound(std::string name, std::string group, int channels, std::vector<int16_t> samples);

} // namespace engine
