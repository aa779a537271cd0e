#include "lockstep/assets/asset.h"

#include <cstdlib>
#include <deque>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <unordered_map>
#include <utility>
#define XXH_INLINE_ALL
#include <xxhash.h>

#include "common/errors.h"
#include "common/json_content.h"
#include "lockstep/assets/id_table.h"
#include "lockstep/assets/read.h"
#include "lockstep/frame/sim_log.h"

namespace lockstep {
namespace {

std::map<std::string_view, AssetClasses::Factory>& Classes() {
    static std::map<std::string_view, AssetClasses::Factory> classes;
    return classes;
}
} // namespace

bool AssetClasses::Add(std::string_view name, Factory factory) {
    if (!Classes().emplace(name, factory).second)
        throw common::ArgumentError("two asset classes are named " + std::string(name));
    return true;
}
std::unique_ptr<SimAsset> AssetClasses::Create(std::string_view name) {
    auto found = Classes().find(name);
    return found == Classes().end() ? nullptr : found->second();
}

AssetId AssetIdOf(std::string_view path) {
    std::string name = AssetPath(path);
    return {XXH3_64bits(name.data(), name.size())};
}

struct AssetRegistry::Data {
    std::vector<std::unique_ptr<SimAsset>> Assets;
    IdTable Ids;
    std::mutex Lock; // held while loading
    std::mutex MissingLock;
    std::set<uint64_t> Missing; // unknown ids that were logged already
};

struct AssetRegistry::Loading {
    struct File {
        std::string Path;
        std::optional<common::JsonDocument> Document; // none: the file doesn't exist
    };

    AssetRegistry& Registry;
    std::deque<File> Files;
    std::vector<std::unique_ptr<SimAsset>> Assets;
    std::unordered_map<AssetId, SimAsset*> Ids;
    struct Link {
        std::string Path;
        const common::JsonValue* Json; // of an asset defined in place of the link; null: defined elsewhere
    };
    std::vector<Link> Links; // links in the asset that is being read
    std::string Reading;     // the path of the asset that is being read

    static thread_local Loading* Current;

    const common::JsonValue* FileAt(const std::string& path) {
        for (const File& file : Files)
            if (file.Path == path) return file.Document ? &file.Document->Root() : nullptr;
        std::string name = ContentFile(path);
        File& file = Files.emplace_back(File{path, {}});
        if (!std::filesystem::is_regular_file(name)) return nullptr;
        file.Document = common::JsonDocument::Load(name);
        common::ExpandNames(*file.Document);
        file.Document->Root().AsObject();
        return &file.Document->Root();
    }
    // Null: the file doesn't exist, or has no asset of that name.
    const common::JsonValue* AssetAt(const std::string& path) {
        size_t bar = path.find('|');
        const common::JsonValue* file = FileAt(path.substr(0, bar));
        if (!file) return nullptr;
        const common::JsonValue* several = file->Find("Assets");
        if (bar == path.npos) return several ? nullptr : file;
        return several ? several->AsObject().Find(std::string_view(path).substr(bar + 1)) : nullptr;
    }
    static AssetId IdOf(const common::JsonValue& json, const std::string& path) {
        const common::JsonValue* id = json.Find("Id");
        if (!id) return AssetIdOf(path);
        if (id->AsUInt() == 0) id->Fail("0 stands for no asset");
        return {id->AsUInt()};
    }
    // An asset that is defined in place of a link: its name is its JSON path in the file.
    static AssetId InPlace(const common::JsonValue& json) {
        json.At("Class");
        if (!Current) json.Fail("an asset can't be defined here");
        std::string place = json.Path();
        if (place.starts_with("Assets.")) place.erase(0, 7);
        std::string path = Current->Reading.substr(0, Current->Reading.find('|')) + "|" + place;
        Current->Links.push_back({path, &json});
        return IdOf(json, path);
    }
    SimAsset* Find(AssetId id) const {
        auto found = Ids.find(id);
        return found == Ids.end() ? Registry.m_data->Ids.Find(id) : found->second;
    }

    void Enter(std::unique_ptr<SimAsset> asset, std::string path, AssetId id, const common::JsonValue* json) {
        asset->Path = std::move(path);
        asset->Id = id;
        AssetId byPath = AssetIdOf(asset->Path);
        for (AssetId each : {id, byPath}) {
            if (const SimAsset* twin = Find(each)) {
                std::string text = "its id is taken by " + twin->Path;
                json ? json->Fail(text) : throw common::DataError(asset->Path + ": " + text);
            }
            if (id == byPath) break;
        }
        Ids[id] = Ids[byPath] = asset.get();
        Assets.push_back(std::move(asset));
    }

    SimAsset* Load(const std::string& path, const common::JsonValue* json = nullptr) {
        if (SimAsset* found = Find(AssetIdOf(path))) return found;
        if (!json) json = AssetAt(path);
        if (!json) return nullptr;
        const common::JsonValue& className = json->At("Class");
        std::unique_ptr<SimAsset> made = AssetClasses::Create(className.AsText());
        if (!made) className.Fail("there is no class " + std::string(className.Text()));
        SimAsset* asset = made.get();
        Enter(std::move(made), path, IdOf(*json, path), json);
        json->Take("Class");
        json->Take("Id");

        std::vector<Link> links;
        std::string outer = std::exchange(Reading, path);
        std::swap(links, Links);
        asset->Read(*json);
        std::swap(links, Links);
        Reading = outer;
        for (const Link& link : links) Load(link.Path, link.Json);
        try {
            asset->Loaded(Registry);
        } catch (const common::DataError&) {
            throw;
        } catch (const common::Error& error) {
            json->Fail(error.what());
        }
        return asset;
    }
    // Loads the other assets of all files that were read.
    void LoadRest() {
        for (size_t i = 0; i < Files.size(); ++i) {
            if (!Files[i].Document) continue;
            std::string path = Files[i].Path;
            if (const common::JsonValue* several = Files[i].Document->Root().Find("Assets"))
                for (const common::JsonValue& each : several->AsObject()) Load(path + "|" + std::string(each.Name()));
            else
                Load(path);
        }
    }
};
thread_local AssetRegistry::Loading* AssetRegistry::Loading::Current = nullptr;

AssetRegistry::AssetRegistry() : m_data(std::make_unique<Data>()) {}
AssetRegistry::~AssetRegistry() = default;
const std::vector<std::unique_ptr<SimAsset>>& AssetRegistry::All() const { return m_data->Assets; }

// Runs a loading step. Its assets become visible to other threads only when the outermost step has succeeded.
template <class Fn>
void AssetRegistry::Load(Fn&& step) {
    if (Loading::Current && &Loading::Current->Registry == this) return step(*Loading::Current);
    std::lock_guard lock(m_data->Lock);
    Loading loading{*this, {}, {}, {}, {}, {}};
    struct Scope {
        Loading* Outer;
        ~Scope() { Loading::Current = Outer; }
    } scope{std::exchange(Loading::Current, &loading)};
    step(loading);
    loading.LoadRest();
    for (auto& asset : loading.Assets) m_data->Assets.push_back(std::move(asset));
    for (auto [id, asset] : loading.Ids) m_data->Ids.Add(id, asset);
}

SimAsset* AssetRegistry::Find(AssetId id) const {
    if (!id.IsValid()) return nullptr;
    const Loading* loading = Loading::Current;
    SimAsset* found = loading && &loading->Registry == this ? loading->Find(id) : m_data->Ids.Find(id);
    if (found) return found;
    std::lock_guard lock(m_data->MissingLock);
    if (m_data->Missing.insert(id.Value).second) SimLog::Warn("There is no asset with the id {0}", id);
    return nullptr;
}

SimAsset* AssetRegistry::Find(std::string_view path) {
    std::string name = AssetPath(path);
    SimAsset* found = m_data->Ids.Find(AssetIdOf(name));
    if (!found) Load([&](Loading& loading) { found = loading.Load(name); });
    if (!found) SimLog::Warn("There is no asset {0}", path);
    return found;
}

void AssetRegistry::Add(std::unique_ptr<SimAsset> asset, std::string_view path, AssetId id) {
    Load([&](Loading& loading) {
        SimAsset* added = asset.get();
        loading.Enter(std::move(asset), AssetPath(path), id.IsValid() ? id : AssetIdOf(path), nullptr);
        added->Loaded(*this);
    });
}

void AssetRegistry::LogWrongClass(const SimAsset& asset) {
    SimLog::Warn("The asset {0} is a {1}, not of the requested class", asset.Path, asset.ClassName());
}

namespace detail {

AssetId ReadLink(const common::JsonValue& json, bool load) {
    if (json.IsNull()) return {};
    if (json.IsNumber()) return {json.AsUInt()};
    if (json.IsObject()) return AssetRegistry::Loading::InPlace(json);
    if (json.AsText().empty()) return {};
    std::string path;
    try {
        path = AssetPath(json.Text());
    } catch (const common::DataError& error) {
        json.Fail(error.what());
    }
    AssetRegistry::Loading* loading = AssetRegistry::Loading::Current;
    if (!loading || !load) return AssetIdOf(path);
    if (const SimAsset* found = loading->Find(AssetIdOf(path))) return found->Id;
    const common::JsonValue* target = loading->AssetAt(path);
    if (!target) json.Fail("there is no asset " + path);
    loading->Links.push_back({path, nullptr});
    return AssetRegistry::Loading::IdOf(*target, path);
}

} // namespace detail
} // namespace lockstep
