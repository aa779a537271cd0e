#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "common/content.h"
#include "lockstep/frame/handles.h"

// Data that a session is given: tables, maps, templates, graphs. Assets never change once loaded, and every session of
// the process may share them.
namespace common {
class JsonValue;
}
namespace lockstep {

using common::AssetPath, common::ContentFile, common::SetContentFolder;

class AssetRegistry;

class SimAsset {
  public:
    virtual ~SimAsset() = default;
    virtual std::string_view ClassName() const = 0;
    // Reads the asset's fields; common::DataError names file, line and field. Mostly one line: ReadValue(json, *this);
    virtual void Read(const common::JsonValue& json) = 0;
    // Runs once, after reading and after the assets it links to are loaded: builds what look-ups need. An error refuses
    // the asset.
    virtual void Loaded(AssetRegistry&) {}

    AssetId Id;
    std::string Path; // "DB/Combat/Invariant/AvatarConfig", or "Templates/Battle|Player" for one of several in a file
};

// The classes that content can name. One line registers each, in its .cpp and its namespace:
// REGISTER_ASSET(WeaponConfig)
class AssetClasses {
  public:
    using Factory = std::unique_ptr<SimAsset> (*)();
    static bool Add(std::string_view name, Factory factory);
    static std::unique_ptr<SimAsset> Create(std::string_view name); // null: unknown
};
#define REGISTER_ASSET_NAMED(Name, Class)                       \
    [[maybe_unused]] static const bool AssetRegistered_##Name = \
        ::lockstep::AssetClasses::Add(#Name, [] { return std::unique_ptr<::lockstep::SimAsset>(new Class); })
#define REGISTER_ASSET(Class) REGISTER_ASSET_NAMED(Class, Class)

// The xxHash of the path, as which an asset is known unless its file gives an id.
AssetId AssetIdOf(std::string_view path);

// Where assets are found by id and path. A file holds one asset, {"Class": "SimMap", ...fields}, or several, {"Assets":
// {"Player": {"Class": "EntityTemplate", ...}, ...}}, known as "path|Player". Files load on demand, on the simulation
// thread, together with everything they link to: either all of it comes in or nothing. Finding what is loaded needs no
// lock and works from any thread.
class AssetRegistry {
  public:
    AssetRegistry();
    AssetRegistry(const AssetRegistry&) = delete;
    virtual ~AssetRegistry();

    // Null when there is none or it is of another class; that is logged, not thrown. A file that is wrong throws
    // DataError.
    SimAsset* Find(AssetId id) const;
    SimAsset* Find(std::string_view path);
    template <class T>
    T* Find(AssetLink link) const {
        return As<T>(Find(link.Id));
    }
    template <class T>
    T* Find(std::string_view path) {
        return As<T>(Find(path));
    }

    // Enters an asset made by code, and runs its Loaded.
    void Add(std::unique_ptr<SimAsset> asset, std::string_view path, AssetId id = {});
    const std::vector<std::unique_ptr<SimAsset>>& All() const;

    struct Loading; // what is being loaded and not yet entered
  private:
    template <class T>
    static T* As(SimAsset* asset) {
        if (!asset || typeid(*asset) == typeid(T)) return static_cast<T*>(asset);
        T* found = dynamic_cast<T*>(asset);
        if (!found) LogWrongClass(*asset);
        return found;
    }
    static void LogWrongClass(const SimAsset& asset);
    template <class Fn>
    void Load(Fn&& step);

    struct Data;
    std::unique_ptr<Data> m_data;
};

} // namespace lockstep
