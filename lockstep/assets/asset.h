#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "lockstep/frame/handles.h"

// Data that a session is given: tables, maps, templates, graphs. Assets never change once loaded, and every session of the
// process may share them.
namespace common {
class JsonValue;
}
namespace lockstep {

class AssetRegistry;

class SimAsset {
  public:
    virtual ~SimAsset() = default;
    virtual std::string_view ClassName() const = 0;
    // Reads the asset's fields; common::DataError names file, line and field.
    virtual void Read(const common::JsonValue& json) = 0;
    // Runs once, after reading: resolves links and builds what look-ups need.
    virtual void Loaded(AssetRegistry&) {}

    AssetId Id;
    std::string Path; // "DB/Combat/Invariant/AvatarConfig", or "Templates/Battle|Player" for one of several in a file
};

// The classes that content can name. One line beside each class registers it: REGISTER_ASSET(sim::WeaponConfig)
class AssetClasses {
  public:
    using Factory = std::unique_ptr<SimAsset> (*)();
    static bool Add(std::string_view name, Factory factory);
    static std::unique_ptr<SimAsset> Create(std::string_view name); // null: unknown
};
#define REGISTER_ASSET_NAMED(Name, Class) \
    [[maybe_unused]] static const bool AssetRegistered_##Name = ::lockstep::AssetClasses::Add(#Name, [] { return std::unique_ptr<::lockstep::SimAsset>(new Class); })
#define REGISTER_ASSET(Class) REGISTER_ASSET_NAMED(Class, Class)

// The xxHash of the path, as which an asset is known unless its file gives an id.
AssetId AssetIdOf(std::string_view path);

// Where assets are found by id and path. Files load on demand, on the simulation thread; finding what is loaded needs no
// lock and works from any thread.
class AssetRegistry {
  public:
    AssetRegistry() = default;
    AssetRegistry(const AssetRegistry&) = delete;
    virtual ~AssetRegistry();

    // Null when there is none or it is of another class; that is logged, not thrown. A file that is wrong throws DataError.
    SimAsset* Find(AssetId id) const;
    SimAsset* Find(std::string_view path);
    template <class T>
    T* Find(AssetLink link) const { return dynamic_cast<T*>(Find(link.Id)); }
    template <class T>
    T* Find(std::string_view path) { return dynamic_cast<T*>(Find(path)); }

    void Add(std::unique_ptr<SimAsset> asset, std::string_view path, AssetId id = {});
    // Enters a loaded asset under a further id.
    void AddAlias(SimAsset* asset, AssetId id);
    // Reads every file below a folder of the content, in the order of their paths.
    void LoadFolder(std::string_view folder);
    const std::vector<std::unique_ptr<SimAsset>>& All() const { return m_assets; }

  private:
    SimAsset* LoadFile(std::string_view path);

    std::vector<std::unique_ptr<SimAsset>> m_assets;
    std::unordered_map<AssetId, SimAsset*> m_byId;
};

// The full path of a content file: below --content, the variable CONTENT_DIR or the source tree's content/, never the
// working directory. A leading "Resources/" is dropped and ".json" added when the name has no ending.
std::string ContentFile(std::string_view path);
void SetContentFolder(std::string folder);

} // namespace lockstep
