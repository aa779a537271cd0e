#pragma once
#include <cstdint>
#include <string>

#include "client/framework/version_info.h"
#include "engine/assets/assets.h"
#include "engine/assets/catalogs.h"

// Decides where each bundle of the catalog is loaded from: the package, the download cache or the asset server.
namespace client::AssetCatalogEx {

using engine::AssetHandle, engine::AssetLocation, engine::LocationList;

// The package's own bundles by key: "NAME.bundle". Cached.
const common::OrderedMap<std::string, std::shared_ptr<const AssetLocation>>& GetAssetBundleMap();
void ResetTransformFunc(); // lets the catalogs resolve addresses with RedirectAddresses
std::string RedirectAddresses(const AssetLocation& location);
// Fills the list with the bundles that must be downloaded; returns their size in bytes.
uint64_t GetDownloadResourceLocations(const LocationList& checkList, LocationList& downLoadList);

// The downloaded catalog and its backups.
const std::string& HashPath();
std::string HashTemp();
const std::string& CatalogPath();
std::string CatalogTemp();
const AssetCatalogSettings* ResourceManagerRuntimeData(); // null: there are no settings

// Synchronous loading, which blocks the frame. Null: no such asset. InvalidCastError: it is of another class.
template <class T>
const T* LoadAsset(const std::string& key, AssetHandle& handle) {
    handle = engine::StartLoad<T>(key);
    handle.Wait();
    return handle.Get<T>();
}
engine::Object* Instantiate(const std::string& key, AssetHandle& handle, engine::Object* parent = nullptr,
                            bool instantiateInWorldSpace = false);

std::string GetEncryptedCachePath();
std::string GetEncryptedAssetLocalPath(const std::string& internalId, const engine::BundleOptions* options);

void Clear(); // clears all caches, for tests

} // namespace client::AssetCatalogEx
