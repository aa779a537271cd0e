#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "engine/audio/made_sounds.h"
#include "engine/audio/mixer.h"
#include "engine/audio/tune.h"

// All sounds that a recipe file describes. Reading it takes a moment; the samples are made on workers in the order in
// which they will be wanted, or without workers when somebody asks for them.
namespace engine {

class SoundLibrary {
  public:
    SoundLibrary() = default;
    ~SoundLibrary(); // ends its workers

    // DataError with file, line and field for a broken file. A wrong sound in it costs only that sound: one log line.
    void Load(const std::string& file);
    const std::vector<SoundGroup>& Groups() const { return m_groups; }
    SoundRef Find(std::string_view name) const; // null: none
    // What is heard in its place by who made it, and from afar; mostly the same.
    const SoundRef& HeardAs(const SoundRef& clip, bool isOwn, bool isFar) const;
    std::vector<SoundRef> All() const;

    // Where samples that were made before may lie; new ones are written to the first. To be told before the workers
    // start.
    void KeepIn(std::vector<std::string> files);
    void StartWorkers();
    void Need(const SoundClip& clip); // somebody wants to hear it now
    void MakeAll();                   // waits until all are made
    std::string Made() const;         // all of them as such a file, once they are made

  private:
    struct Job {
        SoundClip* Clip;
        std::function<void()> Make;
        Tune* Music = nullptr; // else the clip has samples of its own
    };
    void ReadGroups(const common::JsonValue& groups);
    void ReadSound(const common::JsonValue& value, const Instruments& instruments);
    std::shared_ptr<SoundClip> AddSound(SoundRecipe recipe, float loudness);
    void ReadMusic(const common::JsonValue& value, const Instruments& instruments);
    float LoudnessOf(const common::JsonValue& value, std::string_view group) const;
    void Add(std::shared_ptr<SoundClip> clip, std::function<void()> make, Tune* music = nullptr);
    void TakeKept();
    void Work();
    static bool Make(Job& job); // false: it is left out

    std::vector<SoundGroup> m_groups;
    std::string m_recipes; // the file's text
    std::vector<std::string> m_keptIn;
    std::once_flag m_isKeptTaken;
    std::map<std::string, std::shared_ptr<SoundClip>, std::less<>> m_clips;
    struct Variants {
        SoundRef Own, Far;
    };
    std::map<const SoundClip*, Variants> m_variants;

    std::mutex m_lock; // for what follows
    std::condition_variable m_changed;
    std::deque<Job> m_jobs;
    int m_busy = 0;
    bool m_hasNew = false; // some that the file doesn't have
    bool m_isEnding = false;
    std::vector<std::thread> m_workers;
};

} // namespace engine
