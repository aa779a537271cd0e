#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "common/content.h"
#include "lockstep/frame/handles.h"

// Assets: immutable data for sessions, such as tables, maps, templates and graphs. All sessions of a process can share
// them.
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
    // Reads the asset's fields, mostly by ReadValue(json, *this). Errors are common::DataError with file, line and
    // field.
    virtual void Read(const common::JsonValue& json) = 0;
    // Called once, after the asset and those that it links to were read: builds lookup tables. An exception rejects the
    // asset.
    virtual void Loaded(AssetRegistry&) {}

    AssetId Id;
    std::string Path; // "DB/Combat/Invariant/AvatarConfig", or "Templates/Battle|Player" for one of several in a file
};

// The asset classes that content files can use. Register each in its .cpp file: REGISTER_ASSET(WeaponConfig)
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

// The default id of an asset: the xxHash of its path. A file can specify another.
AssetId AssetIdOf(std::string_view path);

// Finds assets by id or path. A file contains one asset, {"Class": "SimMap", ...fields}, or several, {"Assets":
// {"Player": {"Class": "EntityTemplate", ...}, ...}}, with paths like "path|Player". Files are loaded on demand, on the
// simulation thread, together with everything they link to: either all of it or nothing. Finding loaded assets is
// lock-free and thread-safe.
class AssetRegistry {
  public:
    AssetRegistry();
    AssetRegistry(const AssetRegistry&) = delete;
    virtual ~AssetRegistry();

    // Null, with a log line, if the asset doesn't exist or is of another class. An invalid file throws DataError.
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

    // Adds an asset created by code, and calls its Loaded.
    void Add(std::unique_ptr<SimAsset> asset, std::string_view path, AssetId id = {});
    const std::vector<std::unique_ptr<SimAsset>>& All() const;

    struct Loading; // assets that are being loaded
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
