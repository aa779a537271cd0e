#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "engine/audio/mixer.h"
#include "engine/audio/rendered_sounds.h"
#include "engine/audio/tune.h"

// The sounds defined by a recipe file. Worker threads render their samples in the order of their first use; without
// workers, a sound is rendered on demand.
namespace engine {

class SoundLibrary {
  public:
    SoundLibrary() = default;
    ~SoundLibrary(); // stops the workers

    // Throws DataError with file, line and field if the file is invalid. An invalid sound is logged and skipped.
    void Load(const std::string& file);
    const std::vector<SoundGroup>& Groups() const { return m_groups; }
    SoundRef Find(std::string_view name) const; // null: not found
    // The variant of a sound for the player who caused it, or for a distant listener; usually the sound itself.
    const SoundRef& VariantOf(const SoundRef& clip, bool isOwn, bool isFar) const;
    std::vector<SoundRef> All() const;

    // Files that may contain rendered samples; new ones are written to the first. To be called before StartWorkers.
    void SetCacheFiles(std::vector<std::string> files);
    void StartWorkers();
    void Prioritize(const SoundClip& clip); // renders it next; without workers, at once
    void RenderAll();                       // blocks until all are rendered
    std::string CacheContent() const;       // content of the cache file, once all are rendered

  private:
    struct Job {
        SoundClip* Clip;
        std::function<void()> Make;
        Tune* Music = nullptr; // null: the clip has samples of its own
    };
    void ReadGroups(const common::JsonValue& groups);
    void ReadSound(const common::JsonValue& value, const Instruments& instruments);
    std::shared_ptr<SoundClip> AddSound(SoundRecipe recipe, float loudness);
    void ReadMusic(const common::JsonValue& value, const Instruments& instruments);
    float LoudnessOf(const common::JsonValue& value, std::string_view group) const;
    void Add(std::shared_ptr<SoundClip> clip, std::function<void()> make, Tune* music = nullptr);
    void LoadCache();
    void Work();
    static bool Make(Job& job); // false: rendering failed

    std::vector<SoundGroup> m_groups;
    std::string m_recipes; // the file's text, as the cache key
    std::vector<std::string> m_cacheFiles;
    std::once_flag m_isCacheLoaded;
    std::map<std::string, std::shared_ptr<SoundClip>, std::less<>> m_clips;
    struct Variants {
        SoundRef Own, Far;
    };
    std::map<const SoundClip*, Variants> m_variants;

    std::mutex m_lock; // guards the members below
    std::condition_variable m_changed;
    std::deque<Job> m_jobs;
    int m_busy = 0;
    bool m_hasNew = false; // some sounds aren't in the cache file yet
    bool m_isEnding = false;
    std::vector<std::thread> m_workers;
};

} // namespace engine
