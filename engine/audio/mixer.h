#pragma once
#include <array>
#include <map>
#include <mutex>
#include <span>

#include "engine/audio/sound_clip.h"

// Mixes all that sounds into one stereo stream. The sound card's thread asks for it; everything else is for the main
// thread.
namespace engine {

class TunePlayer;

struct SoundGroup {
    std::string Name;
    float Loudness = -20;  // LUFS, of its sounds
    int Voices = 0;        // more at once only blur: the faintest gives way. 0: any number
    float Others = 1;      // volume of what isn't the player's own
    float StepsBackTo = 1; // while an important group sounds
    bool IsImportant = false;
    bool Varies = false; // no two soundings have quite the same pitch
};

struct VoiceSettings {
    float Volume = 1, Pitch = 1;
    float Pan = 0;      // -1 left, 1 right
    float Distance = 0; // metres beyond those at which it is at its fullest: makes it duller
    bool IsLoop = false, IsOwn = true;
};

// What single groups give to the mix, before it is limited: "Shots, own" by the player, "Shots" by others.
using SoundParts = std::map<std::string, std::vector<float>>;

class Mixer {
  public:
    Mixer();
    ~Mixer();
    void SetGroups(std::vector<SoundGroup> groups); // before anything plays
    std::span<const SoundGroup> Groups() const { return m_rules; }

    // The clip's own group when none is given. 0: dropped, since it is too faint or there are too many.
    int Start(SoundRef clip, std::string_view group, const VoiceSettings& how, float fromSeconds = 0,
              float fadeSeconds = 0);
    void Change(int voice, const VoiceSettings& how);
    void Stop(int voice, float fadeSeconds = 0.005f); // a hard cut clicks
    void Pause(int voice, bool isPaused);
    bool IsPlaying(int voice); // also while it pauses or waits for its clip
    float Seconds(int voice);  // of the clip, that it is at
    int VoiceCount();

    void SetVolume(std::string_view group, float volume, float fadeSeconds); // "": of everything
    float Volume(std::string_view group);
    void PauseAll(bool isPaused);
    void Sweep(); // each frame: lets go of what has ended, so that the sound card's thread never frees memory

    void Mix(float* stereo, int frames); // replaces what is there
    void Skip(int frames);               // as Mix, when nobody listens: sounds end all the same
    void Record(SoundParts* parts);      // adds there what is mixed from now on. Null: no longer

  private:
    static constexpr int Block = 512;
    struct Voice {
        int Id = 0;
        SoundRef Clip;
        std::unique_ptr<TunePlayer> Music;
        size_t Group = 0;
        VoiceSettings How;
        double At = 0, StartAt = 0; // samples
        float Variation = 1;
        float Left = 0, Right = 0;    // as loud as it is now; moves to what is wanted within a block
        float Low = 0;                // of the filter that dulls it
        float Loud = 0;               // at its start, for the rules
        float Fade = 1, FadeStep = 0; // above 0: goes out
        float Waited = 0;             // seconds, for its clip
        bool IsPaused = false, IsDone = false, IsNew = true;
    };
    struct GroupLevel {
        float Now = 1, Wanted = 1, Step = 1; // step: a sample
    };
    static bool IsHeard(const Voice& voice) { return !voice.IsDone && voice.FadeStep <= 0; }
    size_t FindGroup(std::string_view name) const;
    Voice* Find(int id);
    bool MakeRoom(size_t group, const SoundClip& clip, float loud); // false: there is enough of it
    void MixBlock(float* stereo, int frames);
    static bool CanPlay(Voice& voice, int frames); // false: it waits for its clip
    void Add(Voice& voice, float gain, float* stereo, int frames);
    void AddClip(Voice& voice, float* stereo, int frames);
    void AddToParts(const Voice& voice, const float* stereo, int frames);
    void Limit(float* stereo, int frames);

    std::mutex m_lock;
    std::vector<SoundGroup> m_rules; // the last one is for everything
    std::vector<GroupLevel> m_levels;
    std::vector<Voice> m_voices;
    int m_lastId = 0;
    uint32_t m_random = 1;
    bool m_isPaused = false;
    float m_stepBack = 0;                 // 1: an important group sounds
    float m_limit = 1, m_wantedLimit = 1; // the second is held until the peak that asked for it has passed
    size_t m_held = 0;
    std::array<float, 2 * 96> m_ahead{}; // the limiter looks 2 ms ahead
    size_t m_aheadAt = 0;
    float m_one[2 * Block]; // voice, before its volume
    SoundParts* m_parts = nullptr;
    size_t m_recorded = 0; // samples
};

} // namespace engine
