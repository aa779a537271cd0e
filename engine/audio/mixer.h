#pragma once
#include <array>
#include <memory>

#include "engine/audio/tune.h"

// Mixes clips and music into one stereo stream. Proves the rules for many voices; the real one adds threads and files.
namespace engine::sound {

struct GroupRule {
    int Voices = 4;      // more at once only blur: the faintest gives way
    float Volume = 1;    // from the settings
    float DuckTo = 1;    // how far it steps back while an important group sounds
    float Others = 1;        // volume of what isn't one's own
    bool Important = false;
    bool Thin = false;   // beyond the two nearest voices, lows are taken away
};

struct Play {
    float Volume = 1, Pan = 0, Pitch = 1;
    bool Own = false; // made by the player whom the camera follows
    float Distance = 0, Near = 10, Far = 500; // metres: full below Near, no longer falling beyond Far
};

class Mixer {
  public:
    std::map<std::string, GroupRule, std::less<>> Groups;
    bool Rules = true; // off: everything plays, as a comparison

    int Start(const Clip& clip, const Play& play); // 0: too faint to matter
    void Stop(int voice);                          // fades within 5 ms: a cut clicks
    bool IsPlaying(int voice) const;
    void SetMusic(const Tune* tune) { m_music = tune ? std::make_unique<TunePlayer>(*tune, true) : nullptr; }
    void Mix(float* stereo, int frames); // replaces
    size_t Voices() const { return m_voices.size(); }

  private:
    struct Voice {
        int Id = 0;
        const Clip* Source = nullptr;
        GroupRule* Group = nullptr;
        double At = 0, Step = 1;
        float Left = 0, Right = 0, Loud = 0;
        float Dull = 0, Thin = 0; // low and high pass, 0: off
        float Fade = 1, FadeStep = 0;
        float Low = 0, Lows = 0;
    };
    std::vector<Voice> m_voices;
    std::unique_ptr<TunePlayer> m_music;
    int m_ids = 0;
    uint32_t m_random = 1;
    float m_duck = 0, m_limit = 1;
    std::array<float, 2 * 96> m_ahead{}; // the limiter looks 2 ms ahead
    size_t m_aheadAt = 0;
};

} // namespace engine::sound
