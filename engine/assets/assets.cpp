#include "engine/assets/assets.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <vector>

#include "common/content.h"
#include "common/content_overrides.h"
#include "common/file.h"
#include "common/log.h"
#include "engine/assets/loader_thread.h"
#include "engine/scene/template.h"

namespace engine {

using Bytes = std::shared_ptr<const void>;

struct AssetHandle::State {
    AssetType* Type;
    std::string Key;
    Bytes Asset; // null: not done, or failed
    bool IsDone = false, IsReleased = false, MakesInstance = false;
    Ref<Object> Parent, Instance;
    bool HadParent = false;
    Keep Placement = Keep::Local;
    std::vector<std::function<void(const AssetHandle&)>> Calls;
    common::TaskSource<> Source;
};

namespace {

struct Loaded {
    Bytes Asset;
    int Files = 0;             // common::ContentOverridesVersion() when it was read
    std::vector<Bytes> Former; // superseded versions, which may still be in use
    int Count = 0;             // reference count
    std::optional<int>
        BrokenSince; // common::ContentOverridesVersion() at the last logged failure, so that it is logged once
    std::vector<std::shared_ptr<AssetHandle::State>> Waiting; // loads to complete when it is read
    // False after an update, which may have fixed it.
    bool IsBroken() const { return BrokenSince == common::ContentOverridesVersion(); }
    // An asset older than the latest update is read again.
    bool IsCurrent() {
        if (Asset && Files != common::ContentOverridesVersion()) Former.push_back(std::exchange(Asset, nullptr));
        return Asset != nullptr;
    }
    void Set(Bytes asset, int files) {
        Asset = std::move(asset);
        Files = files;
    }
    void Clear() {
        Asset = nullptr;
        Former.clear();
    }
    void Release() {
        if (Count > 0 && --Count == 0) Clear();
    }
};
using Name = std::pair<std::string, AssetType*>;
std::map<Name, Loaded>& All() {
    static auto& all = *new std::map<Name, Loaded>; // never destroyed: other static objects may hold assets
    return all;
}

void LogBroken(Loaded& loaded, const Name& name, const char* problem) {
    if (loaded.IsBroken()) return;
    loaded.BrokenSince = common::ContentOverridesVersion();
    common::SimLog::Error("{0} \"{1}\" can't be loaded: {2}", name.second->Name, name.first, problem);
}

// False: missing or broken; the reference count stays.
bool Acquire(Loaded& loaded, const Name& name, bool isQuiet) {
    if (!loaded.IsCurrent()) {
        try {
            if (!name.second->Read) throw common::InvalidOperationError("no reader for this class of assets");
            loaded.Set(name.second->Read(name.first), common::ContentOverridesVersion());
        } catch (const common::InvalidCastError&) { // caused by the caller, not by the file
            throw;
        } catch (const std::exception& error) {
            if (!isQuiet) LogBroken(loaded, name, error.what());
            return false;
        }
    }
    ++loaded.Count;
    return true;
}

Name NameOf(AssetType& type, std::string_view key) {
    try {
        return {common::AssetPath(key), &type};
    } catch (const common::DataError&) {
        return {std::string(key), &type}; // outside the content folder: reading it fails and logs the reason
    }
}

void Finish(const std::shared_ptr<AssetHandle::State>& state, Bytes asset) {
    if (state->IsDone) return;
    state->Asset = std::move(asset);
    if (state->MakesInstance && state->Asset && (state->Parent || !state->HadParent) && !state->IsReleased)
        state->Instance =
            &Instantiate(*static_cast<const Object*>(state->Asset.get()), state->Parent.Get(), state->Placement);
    state->IsDone = true;
    AssetHandle handle(state);
    for (auto& call : std::exchange(state->Calls, {})) {
        try {
            call(handle);
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
        }
    }
    state->Source.SetResult();
}

void ReadNow(const Name& name) {
    try {
        Loaded& loaded = All()[name];
        if (Acquire(loaded, name, false)) --loaded.Count;
    } catch (const common::InvalidCastError& error) {
        LogBroken(All()[name], name, error.what());
    }
}

// Completes all pending loads of one asset, in order of their requests.
void FinishAll(const Name& name) {
    Loaded& loaded = All()[name];
    const auto waiting = std::exchange(loaded.Waiting, {});
    const Bytes asset = loaded.Asset;
    if (asset) loaded.Count += int(waiting.size()); // all at once: releasing the first must not free it for the others
    for (const auto& state : waiting) {
        const bool isUnwanted = state->IsReleased; // a release by one of its callbacks is counted there
        Finish(state, asset);
        if (isUnwanted && asset) loaded.Release();
    }
}

void ReadLater(const Name& name) {
    if (name.second->Thread == ReadOn::MainThread) {
        common::MainThread::Post([name] {
            if (All()[name].Waiting.empty()) return; // a synchronous load has already completed them
            ReadNow(name);
            FinishAll(name);
        });
        return;
    }
    LoaderThread::Run([name, files = common::ContentOverridesVersion()] {
        Bytes asset;
        std::string problem;
        try {
            asset = name.second->Read(name.first);
        } catch (const std::exception& error) {
            problem = error.what();
        }
        common::MainThread::Post([name, files, asset, problem] {
            Loaded& loaded = All()[name];
            if (!loaded.IsCurrent()) loaded.Set(asset, files);
            if (!loaded.Asset) LogBroken(loaded, name, problem.c_str());
            FinishAll(name);
            if (loaded.Count == 0) loaded.Clear();
        });
    });
}

} // namespace

const void* PlaceholderOf(AssetType& type) {
    if (!type.Placeholder && type.MakePlaceholder) type.Placeholder = type.MakePlaceholder();
    if (!type.Placeholder) throw common::InvalidOperationError("no placeholder for missing " + std::string(type.Name));
    return type.Placeholder.get();
}

const void* LoadAsset(AssetType& type, std::string_view key) {
    Name name = NameOf(type, key);
    Loaded& loaded = All()[name];
    if (loaded.IsBroken() || !Acquire(loaded, name, false)) return PlaceholderOf(type);
    return loaded.Asset.get();
}

const void* TryLoadAsset(AssetType& type, std::string_view key) {
    Name name = NameOf(type, key);
    Loaded& loaded = All()[name];
    return Acquire(loaded, name, true) ? loaded.Asset.get() : nullptr;
}

void Release(std::string_view key) {
    std::string path = NameOf(EmptyAssetType<Object>(), key).first;
    auto& all = All();
    for (auto it = all.lower_bound({path, nullptr}); it != all.end() && it->first.first == path; ++it)
        if (it->second.Count > 0) return it->second.Release();
}

void ReleaseAsset(const void* asset) {
    auto isIt = [asset](const Bytes& each) { return each.get() == asset; };
    for (auto& [name, loaded] : All())
        if (asset && (isIt(loaded.Asset) || std::ranges::any_of(loaded.Former, isIt))) return loaded.Release();
}

common::Event<const std::string&, const AtlasReceiver&> AtlasRequested;
const SpriteAtlas* RequestAtlas(const std::string& name) {
    const SpriteAtlas* found = nullptr;
    AtlasRequested.Raise(name, [&](const SpriteAtlas* atlas) { found = atlas; });
    return found;
}

bool IsAsset(std::string_view key) {
    try {
        return std::filesystem::exists(common::ContentFile(key));
    } catch (const common::DataError&) {
        return false;
    }
}

// --- Handles

static AssetHandle Start(std::shared_ptr<AssetHandle::State> state) {
    Name name{state->Key, state->Type};
    Loaded& loaded = All()[name];
    if (loaded.IsCurrent()) {
        ++loaded.Count;
        Finish(state, loaded.Asset);
        return AssetHandle(state);
    }
    loaded.Waiting.push_back(state);
    if (loaded.Waiting.size() == 1) ReadLater(name);
    return AssetHandle(state);
}

AssetHandle StartLoadAsset(AssetType& type, std::string key) {
    auto state = std::make_shared<AssetHandle::State>();
    state->Type = &type;
    state->Key = NameOf(type, key).first;
    return Start(state);
}

AssetHandle StartInstantiate(std::string key, Object* parent, Keep keep) {
    auto state = std::make_shared<AssetHandle::State>();
    state->Type = &EmptyAssetType<Object>();
    state->Key = NameOf(*state->Type, key).first;
    state->MakesInstance = true;
    state->Parent = parent;
    state->HadParent = parent != nullptr;
    state->Placement = keep;
    return Start(state);
}

bool AssetHandle::IsValid() const { return m_state && !m_state->IsReleased; }
bool AssetHandle::IsDone() const { return m_state && m_state->IsDone; }
bool AssetHandle::HasFailed() const {
    return IsDone() && (!m_state->Asset || (m_state->MakesInstance && !m_state->Instance));
}
Object* AssetHandle::Instance() const { return m_state ? m_state->Instance.Get() : nullptr; }

const void* AssetHandle::Get(const void* classTag) const {
    if (!IsDone() || !IsValid() || !m_state->Asset) return nullptr;
    if (m_state->Type->ClassTag != classTag)
        throw common::InvalidCastError("\"" + m_state->Key + "\" is a " + std::string(m_state->Type->Name));
    return m_state->Asset.get();
}

void AssetHandle::Wait() const {
    if (!m_state || m_state->IsDone) return;
    Name name{m_state->Key, m_state->Type};
    ReadNow(name);
    FinishAll(name);
}

void AssetHandle::OnDone(std::function<void(const AssetHandle&)> call) const {
    if (!m_state) return;
    if (m_state->IsDone)
        call(*this);
    else
        m_state->Calls.push_back(std::move(call));
}

common::Task<> AssetHandle::GetTask() const {
    if (!m_state) throw common::InvalidOperationError("There is no load to wait for.");
    return m_state->Source.GetTask();
}

void AssetHandle::Release() {
    if (!IsValid()) return;
    m_state->IsReleased = true; // a pending load is released when it completes
    if (m_state->Instance) m_state->Instance->Destroy();
    if (m_state->IsDone && m_state->Asset) All()[{m_state->Key, m_state->Type}].Release();
}

// --- Asset classes defined here

template <>
AssetType& EmptyAssetType<Object>() {
    static AssetType type{"template",
                          AssetHandle::ClassTag<Object>(),
                          [](const std::string& key) { return Bytes(&Template(key), [](const void*) {}); },
                          [] { return std::make_shared<Object>("Missing"); },
                          ReadOn::MainThread,
                          {}};
    return type;
}

static std::unique_ptr<TextAsset> ReadText(const std::string& key) {
    return std::make_unique<TextAsset>(TextAsset{common::ReadFile(common::ContentFile(key))});
}
[[maybe_unused]] static const bool IsTextKnown =
    AddAssetReader<TextAsset>(&ReadText, [] { return std::make_unique<TextAsset>(); }, ReadOn::AnyThread);

} // namespace engine
