#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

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

    void StartWorkers();
    void Need(const SoundClip& clip); // somebody wants to hear it now
    void MakeAll();                   // waits until all are made

  private:
    struct Job {
        SoundClip* Clip;
        std::function<void()> Make;
    };
    void ReadGroups(const common::JsonValue& groups);
    void ReadSound(const common::JsonValue& value, const Instruments& instruments);
    std::shared_ptr<SoundClip> AddSound(SoundRecipe recipe, float loudness);
    void ReadMusic(const common::JsonValue& value, const Instruments& instruments);
    float LoudnessOf(const common::JsonValue& value, std::string_view group) const;
    void Add(std::shared_ptr<SoundClip> clip, std::function<void()> make);
    void Work();
    static void Make(Job& job);

    std::vector<SoundGroup> m_groups;
    std::map<std::string, std::shared_ptr<SoundClip>, std::less<>> m_clips;
    struct Variants {
        SoundRef Own, Far;
    };
    std::map<const SoundClip*, Variants> m_variants;

    std::mutex m_lock; // for what follows
    std::condition_variable m_changed;
    std::deque<Job> m_jobs;
    int m_busy = 0;
    bool m_isEnding = false;
    std::vector<std::thread> m_workers;
};

} // namespace engine
