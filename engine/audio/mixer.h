#pragma once
#include <array>
#include <map>
#include <mutex>
#include <span>

#include "engine/audio/sound_clip.h"

// Mixes all playing sounds into one stereo stream. Mix is called by the sound card's thread, everything else by the
// main thread.
namespace engine {

class TunePlayer;

struct SoundGroup {
    std::string Name;
    float Loudness = -20;  // in LUFS, of its sounds
    int Voices = 0;        // maximum number of simultaneous sounds, after which the quietest is dropped; 0: unlimited
    float Others = 1;      // volume of sounds not caused by the followed player
    float StepsBackTo = 1; // volume while an important group is playing
    bool IsImportant = false;
    bool Varies = false; // varies the pitch slightly each time
};

struct VoiceSettings {
    float Volume = 1, Pitch = 1;
    float Pan = 0;      // -1: left, 1: right
    float Distance = 0; // metres beyond the range of full volume; attenuates high frequencies
    bool IsLoop = false, IsOwn = true;
};

// The output of each group before limiting, for recordings: "Shots, own" by the followed player, "Shots" by others.
using SoundParts = std::map<std::string, std::vector<float>>;

// Sound from outside, such as speech.
class MixerInput {
  public:
    virtual ~MixerInput() = default;
    virtual void AddTo(float* stereo, int frames) = 0;         // may also change what is there
    virtual void OnMixed(const float* stereo, int frames) = 0; // the complete output
};

class Mixer {
  public:
    Mixer();
    ~Mixer();
    void SetGroups(std::vector<SoundGroup> groups); // must be called before anything plays
    std::span<const SoundGroup> Groups() const { return m_rules; }

    // An empty group means the clip's own one. Returns 0 if the sound is dropped: too quiet, or too many in its group.
    int Start(SoundRef clip, std::string_view group, const VoiceSettings& how, float fromSeconds = 0,
              float fadeSeconds = 0);
    void Change(int voice, const VoiceSettings& how);
    void Stop(int voice, float fadeSeconds = 0.005f); // the short default fade avoids a click
    void Pause(int voice, bool isPaused);
    bool IsPlaying(int voice); // also while paused or waiting for its clip
    float Seconds(int voice);  // position within the clip
    int VoiceCount();

    void SetVolume(std::string_view group, float volume, float fadeSeconds); // group "": master volume
    float Volume(std::string_view group);
    void PauseAll(bool isPaused);
    void SetInput(MixerInput* input); // null: none
    void Sweep(); // once a frame: removes ended voices here, so that the sound card's thread never frees memory

    void Mix(float* stereo, int frames); // overwrites the buffer
    void Skip(int frames);               // advances like Mix, without output
    void Record(SoundParts* parts);      // records into `parts` from now on; null: stops

  private:
    static constexpr int Block = 512;
    struct Voice {
        int Id = 0;
        SoundRef Clip;
        std::unique_ptr<TunePlayer> Music;
        size_t Group = 0;
        VoiceSettings How;
        double At = 0, StartAt = 0; // positions in samples
        float Variation = 1;
        float Left = 0, Right = 0;    // current gains; they approach the target within a block
        float Low = 0;                // state of the low-pass filter
        float Loud = 0;               // volume at its start, for the group's rules
        float Fade = 1, FadeStep = 0; // FadeStep > 0: fading out
        float Waited = 0;             // seconds of waiting for its clip
        bool IsPaused = false, IsDone = false, IsNew = true;
    };
    struct GroupLevel {
        float Now = 1, Wanted = 1, Step = 1; // Step: change per sample
    };
    static bool IsHeard(const Voice& voice) { return !voice.IsDone && voice.FadeStep <= 0; }
    size_t FindGroup(std::string_view name) const;
    Voice* Find(int id);
    // Applies the group's limits; false: the sound must be dropped.
    bool MakeRoom(size_t group, const SoundClip& clip, float loud);
    void MixBlock(float* stereo, int frames);
    static bool CanPlay(Voice& voice, int frames); // false: its clip isn't ready yet
    void Add(Voice& voice, float gain, float* stereo, int frames);
    void AddClip(Voice& voice, float* stereo, int frames);
    void AddToParts(const Voice& voice, const float* stereo, int frames);
    void Limit(float* stereo, int frames);

    std::mutex m_lock;
    std::vector<SoundGroup> m_rules; // the last one is the master group
    std::vector<GroupLevel> m_levels;
    std::vector<Voice> m_voices;
    int m_lastId = 0;
    uint32_t m_random = 1;
    bool m_isPaused = false;
    float m_stepBack = 0;                 // 0 to 1: reduction of other groups while an important one is playing
    float m_limit = 1, m_wantedLimit = 1; // m_wantedLimit is held until the peak has passed
    size_t m_held = 0;                    // remaining samples for which m_wantedLimit is held
    std::array<float, 2 * 96> m_ahead{};  // look-ahead buffer of the limiter, 2 ms
    size_t m_aheadAt = 0;
    float m_one[2 * Block]; // a single voice, before its volume is applied
    MixerInput* m_input = nullptr;
    SoundParts* m_parts = nullptr;
    size_t m_recorded = 0; // in samples
};

} // namespace engine
