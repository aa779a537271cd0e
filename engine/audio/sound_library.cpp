#include "engine/audio/sound_library.h"

#include <algorithm>
#include <utility>

#include "common/errors.h"
#include "common/file.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "engine/audio/loudness.h"
#include "engine/audio/synth.h"

namespace engine {

using common::JsonValue;

SoundLibrary::~SoundLibrary() {
    {
        std::lock_guard lock(m_lock);
        m_isEnding = true;
        m_jobs.clear();
    }
    m_changed.notify_all();
    for (std::thread& worker : m_workers) worker.join();
}

void SoundLibrary::ReadGroups(const JsonValue& groups) {
    for (const JsonValue& value : groups.AsObject()) {
        SoundGroup& group = m_groups.emplace_back();
        group.Name = value.Name();
        group.Loudness = float(value.At("Loudness").AsDouble());
        value.Take("Loudness");
        group.Voices = int(TakeNumber(value, "Voices", 0));
        group.Others = TakeNumber(value, "Others", 1);
        group.StepsBackTo = TakeNumber(value, "StepsBackTo", 1);
        group.IsImportant = TakeFlag(value, "Important");
        group.Varies = TakeFlag(value, "Varies");
        RefuseUnknown(value);
    }
}

float SoundLibrary::LoudnessOf(const JsonValue& value, std::string_view group) const {
    auto it = std::ranges::find(m_groups, group, &SoundGroup::Name);
    if (it == m_groups.end()) value.Fail("no such group");
    return it->Loudness;
}

void SoundLibrary::Add(std::shared_ptr<SoundClip> clip, std::function<void()> make, Tune* music) {
    m_jobs.push_back({clip.get(), std::move(make), music});
    m_clips[clip->Name] = std::move(clip);
}

std::shared_ptr<SoundClip> SoundLibrary::AddSound(SoundRecipe recipe, float loudness) {
    auto clip = std::make_shared<SoundClip>();
    clip->Name = recipe.Name;
    clip->Group = recipe.Group;
    clip->IsLoop = recipe.Loop > 0;
    SoundClip* made = clip.get();
    Add(clip, [made, recipe = std::move(recipe), loudness] {
        made->Samples = Level(RenderSound(recipe), loudness, made->IsLoop);
        const size_t length = size_t(recipe.Length * SoundRate / 1000);
        if (made->Samples.size() < length) made->Samples.resize(length);
    });
    return clip;
}

void SoundLibrary::ReadSound(const JsonValue& value, const Instruments& instruments) {
    SoundRecipe recipe = ReadSoundRecipe(value);
    const float loudness = LoudnessOf(value, recipe.Group) + recipe.Db;
    if (auto* text = value.Take("Tune")) { // a jingle: composed like music, but kept as samples
        auto tune = std::make_shared<Tune>(*text, instruments);
        RefuseUnknown(value);
        auto clip = std::make_shared<SoundClip>();
        clip->Name = recipe.Name;
        clip->Group = recipe.Group;
        SoundClip* made = clip.get();
        Add(std::move(clip), [made, tune, loudness] {
            tune->Render();
            std::vector<float> stereo = tune->Bounce(), mono;
            for (size_t i = 0; i < stereo.size(); i += 2) mono.push_back(stereo[i] + stereo[i + 1]);
            made->Samples = Level(std::move(mono), loudness, false);
        });
        return;
    }
    // "Own" adds layers for the player who causes the sound; "Far" replaces it at a distance.
    SoundRecipe own = recipe, far = recipe;
    own.Name += ", own";
    far.Name += ", far";
    auto *ownLayers = value.Take("Own"), *farLayers = value.Take("Far");
    if (ownLayers) std::ranges::copy(ReadSoundLayers(*ownLayers), std::back_inserter(own.Layers));
    if (farLayers) far.Layers = ReadSoundLayers(*farLayers);
    RefuseUnknown(value);
    std::shared_ptr<SoundClip> clip = AddSound(std::move(recipe), loudness);
    if (ownLayers) m_variants[clip.get()].Own = AddSound(std::move(own), loudness);
    if (farLayers) m_variants[clip.get()].Far = AddSound(std::move(far), loudness);
}

void SoundLibrary::ReadMusic(const JsonValue& value, const Instruments& instruments) {
    auto clip = std::make_shared<SoundClip>();
    auto tune = std::make_shared<Tune>(value, instruments);
    clip->Name = tune->Name();
    clip->Group = "Music";
    clip->IsLoop = true;
    clip->Music = tune;
    float loudness = LoudnessOf(value, "Music");
    Add(
        std::move(clip),
        [tune, loudness] {
            tune->Render();
            tune->SetLoudness(loudness);
        },
        tune.get());
}

void SoundLibrary::Load(const std::string& file) {
    m_recipes = common::ReadFile(file);
    auto document = common::JsonDocument::Parse(m_recipes, file);
    const JsonValue& root = document.Root();
    ReadGroups(root.At("Groups"));
    auto each = [](const JsonValue& values, auto&& read) {
        for (const JsonValue& value : values.AsObject()) {
            try {
                read(value);
            } catch (const common::DataError& error) {
                common::SimLog::Error("Invalid sound recipe: {0}", error.what());
            }
        }
    };
    Instruments instruments;
    each(root.At("Instruments"), [&](const JsonValue& value) {
        SoundRecipe instrument = ReadSoundRecipe(value);
        RefuseUnknown(value);
        instruments.emplace(value.Name(), std::move(instrument));
    });
    each(root.At("Sounds"), [&](const JsonValue& value) { ReadSound(value, instruments); });
    each(root.At("Music"), [&](const JsonValue& value) { ReadMusic(value, instruments); });
    // Sorted by the order of their first use: buttons, then the lobby's music.
    auto rank = [](const Job& job) {
        if (job.Clip->Group == "Interface") return 0;
        return job.Clip->Name == "Lobby" ? 1 : job.Clip->Group == "Jingles" ? 2 : job.Clip->Music ? 4 : 3;
    };
    std::ranges::stable_sort(m_jobs, {}, rank);
}

void SoundLibrary::SetCacheFiles(std::vector<std::string> files) { m_cacheFiles = std::move(files); }

void SoundLibrary::StartWorkers() {
    if (!m_workers.empty()) return;
    // Leaves processor cores for the rest of the start-up.
    size_t count = std::clamp(std::thread::hardware_concurrency() / 2, 1u, 3u);
    for (size_t i = 0; i < count; ++i) m_workers.emplace_back([this] { Work(); });
}

void SoundLibrary::LoadCache() {
    for (const std::string& file : m_cacheFiles) {
        auto bytes = common::TryReadFile(file);
        RenderedSounds kept = bytes ? ReadRenderedSounds(*bytes, m_recipes) : RenderedSounds();
        if (kept.empty()) continue;
        std::lock_guard lock(m_lock);
        std::erase_if(m_jobs, [&](const Job& job) {
            auto it = kept.find(job.Clip->Name);
            if (it == kept.end()) return false;
            if (job.Music) {
                job.Music->SetSamples(std::move(it->second.Samples));
                job.Music->Gain = it->second.Gain;
            } else {
                job.Clip->Samples = std::move(it->second.Samples.at(0));
            }
            return job.Clip->IsReady = true;
        });
        return;
    }
}

std::string SoundLibrary::CacheContent() const {
    RenderedSounds made;
    for (const auto& [name, clip] : m_clips) {
        if (clip->Music)
            made[name] = {clip->Music->AllSamples(), clip->Music->Gain};
        else if (!clip->Samples.empty()) // empty if rendering failed
            made[name] = {{clip->Samples}};
    }
    return WriteRenderedSounds(made, m_recipes);
}

bool SoundLibrary::Make(Job& job) {
    bool isMade = true;
    try {
        job.Make();
    } catch (const std::exception& error) {
        common::SimLog::Error("Sound {0} can't be rendered: {1}", job.Clip->Name, error.what());
        isMade = false;
    }
    job.Make = nullptr;
    job.Clip->IsReady = true;
    return isMade;
}

void SoundLibrary::Work() {
    std::call_once(m_isCacheLoaded, [this] { LoadCache(); });
    std::unique_lock lock(m_lock);
    while (!m_jobs.empty()) {
        Job job = std::move(m_jobs.front());
        m_jobs.pop_front();
        ++m_busy;
        lock.unlock();
        const bool isMade = Make(job);
        lock.lock();
        --m_busy;
        m_hasNew |= isMade;
    }
    const bool keeps = m_busy == 0 && !m_isEnding && std::exchange(m_hasNew, false) && !m_cacheFiles.empty();
    m_changed.notify_all();
    lock.unlock();
    if (keeps)
        common::SafeFile::WriteCache(m_cacheFiles[0],
                                     CacheContent()); // all are rendered: no thread modifies them any more
}

void SoundLibrary::Prioritize(const SoundClip& clip) {
    if (clip.IsReady) return;
    std::unique_lock lock(m_lock);
    auto it = std::ranges::find(m_jobs, &clip, &Job::Clip);
    if (it == m_jobs.end()) return;
    std::rotate(m_jobs.begin(), it, it + 1);
    if (!m_workers.empty()) return;
    Job job = std::move(m_jobs.front());
    m_jobs.pop_front();
    Make(job);
}

void SoundLibrary::RenderAll() {
    StartWorkers();
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return m_jobs.empty() && m_busy == 0; });
}

const SoundRef& SoundLibrary::VariantOf(const SoundRef& clip, bool isOwn, bool isFar) const {
    auto it = m_variants.find(clip.get());
    if (it == m_variants.end()) return clip;
    if (isFar && it->second.Far) return it->second.Far;
    return isOwn && it->second.Own ? it->second.Own : clip;
}

std::vector<SoundRef> SoundLibrary::All() const {
    std::vector<SoundRef> all;
    for (const auto& [name, clip] : m_clips) all.push_back(clip);
    return all;
}

SoundRef SoundLibrary::Find(std::string_view name) const {
    auto it = m_clips.find(name);
    return it == m_clips.end() ? nullptr : it->second;
}

} // namespace engine
