#include "client/framework/asset_catalog_ex.h"

#include <optional>

#include "client/framework/downloader.h"
#include "client/framework/file_utility.h"
#include "client/framework/game_setting.h"
#include "client/framework/hash_util.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/log.h"

namespace client::AssetCatalogEx {

using engine::BundleOptions;
using BundleMap = common::OrderedMap<std::string, std::shared_ptr<const AssetLocation>>;

static auto& s_bundles = common::PerGame<std::optional<BundleMap>>();
static auto& s_hashPath = common::PerGame<std::string>();
static auto& s_catalogPath = common::PerGame<std::string>();

// "NAME_HASH.bundle" becomes "NAME.bundle".
static std::string KeyOf(std::string key, const BundleOptions& options) {
    const std::string mark = "_" + options.Hash;
    for (size_t at = 0; (at = key.find(mark, at)) != key.npos;) key.erase(at, mark.size());
    return key;
}

static std::shared_ptr<const engine::LocationMap> PackageCatalog() {
    const std::string file = GameSetting::ASSETS_CATALOG_INFO_DEFAULT();
    if (std::optional<std::string> text = FileUtility::SafeReadAllText(file)) try {
            return engine::Catalogs::ReadCatalog(std::move(*text), file);
        } catch (const common::DataError& error) {
            common::SimLog::Error("The package's catalog is ignored: {0}", error.what());
        }
    const auto& loaded = engine::Catalogs::Maps();
    return loaded.empty() ? nullptr : loaded.front();
}

const BundleMap& GetAssetBundleMap() {
    if (s_bundles) return *s_bundles;
    s_bundles.emplace();
    if (auto catalog = PackageCatalog())
        for (auto [key, locations] : *catalog)
            for (const auto& location : locations)
                if (key.ends_with(".bundle") && location->Bundle)
                    s_bundles->Set(KeyOf(key, *location->Bundle), location);
    return *s_bundles;
}

void ResetTransformFunc() { engine::Catalogs::SetTransform(&RedirectAddresses); }

std::string RedirectAddresses(const AssetLocation& location) {
    if (!location.Bundle) return location.InternalId;
    const BundleOptions& options = *location.Bundle;
    const std::string key = KeyOf(location.PrimaryKey, options);
    const auto* packaged = GetAssetBundleMap().TryGet(key);
    const bool isLocal = packaged && ((*packaged)->Bundle->Crc == options.Crc || GameSetting::ASSETS_CDN_URL.empty());
    std::string address = (isLocal ? engine::Catalogs::PackageFolder() : GameSetting::ASSETS_CDN_URL) + "/" + key;

    if (engine::Catalogs::IsBundleCached(options.Name, options.Hash)) {
        std::string kept =
            GameSetting::ASSETS_CACHE_RUNTIME_PATH() + "/" + options.Name + "/" + options.Hash + "/__data";
        if (FileUtility::FileExists(kept)) address = kept;
    }
    if (!Downloader::IsUrlCached(address, options.Hash, options.Crc)) return address;
    std::string downloaded = Downloader::GetUrlCachedPath(address, options.Hash);
    return FileUtility::FileExists(downloaded) ? downloaded : address;
}

uint64_t GetDownloadResourceLocations(const LocationList& checkList, LocationList& downLoadList) {
    LocationList wanted;
    uint64_t size = 0;
    for (const auto& location : checkList) {
        if (!location->Bundle) continue;
        const auto* packaged = GetAssetBundleMap().TryGet(KeyOf(location->PrimaryKey, *location->Bundle));
        if (packaged && (*packaged)->Bundle->Crc == location->Bundle->Crc) continue;
        if (!RedirectAddresses(*location).starts_with("http")) continue;
        wanted.push_back(location);
        size += uint64_t(location->Bundle->Size);
    }
    downLoadList = std::move(wanted);
    return size;
}

// --- The downloaded catalog

const std::string& HashPath() {
    const auto& places = AssetCatalogSettings::Instance().m_CatalogLocations;
    if (s_hashPath.empty() && places.size() > 1) s_hashPath = engine::Catalogs::Resolve(places[1].m_InternalId);
    return s_hashPath;
}
std::string HashTemp() { return HashPath() + ".tmp"; }

const std::string& CatalogPath() {
    if (!s_catalogPath.empty()) return s_catalogPath;
    s_catalogPath = HashPath();
    for (size_t at = 0; (at = s_catalogPath.find(".hash", at)) != s_catalogPath.npos;)
        s_catalogPath.replace(at, 5, ".json");
    return s_catalogPath;
}
std::string CatalogTemp() { return CatalogPath() + ".tmp"; }

const AssetCatalogSettings* ResourceManagerRuntimeData() {
    static auto& settings = common::PerGame<std::optional<AssetCatalogSettings>>();
    if (!settings)
        if (auto text = FileUtility::SafeReadAllText(GameSetting::ASSETS_SETTINGS_DEFAULT())) try {
                settings = common::FromJson<AssetCatalogSettings>(std::move(*text));
            } catch (const common::DataError& error) {
                common::SimLog::Error("The catalogs' settings can't be read: {0}", error.what());
            }
    return settings ? &*settings : nullptr;
}

// --- Synchronous loading

engine::Object* Instantiate(const std::string& key, AssetHandle& handle, engine::Object* parent,
                            bool instantiateInWorldSpace) {
    handle = engine::StartInstantiate(key, parent, instantiateInWorldSpace ? engine::Keep::World : engine::Keep::Local);
    handle.Wait();
    if (handle.HasFailed()) common::SimLog::Error("InstantiateAsync<{0}> failed!", key);
    return handle.Instance();
}

std::string GetEncryptedCachePath() { return engine::Catalogs::Resolve("{DataFolder}") + "/eb"; }
std::string GetEncryptedAssetLocalPath(const std::string& internalId, const BundleOptions* options) {
    return GetEncryptedCachePath() + "/" + std::to_string(Crc32::Compute(internalId)) + "." +
           (options ? options->Hash : "");
}

void Clear() {
    s_bundles.reset();
    s_hashPath.clear();
    s_catalogPath.clear();
}

} // namespace client::AssetCatalogEx
