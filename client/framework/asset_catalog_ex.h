#pragma once
#include <cstdint>
#include <string>

#include "client/framework/version_info.h"
#include "engine/assets/assets.h"
#include "engine/assets/catalogs.h"

// Where each bundle of the catalog comes from: the package, what was downloaded, or the asset server.
namespace client::AssetCatalogEx {

using engine::AssetHandle, engine::AssetLocation, engine::LocationList;

// The package's own bundles by key: "NAME.bundle". Built once.
const common::OrderedMap<std::string, std::shared_ptr<const AssetLocation>>& GetAssetBundleMap();
void ResetTransformFunc(); // from now on the catalogs ask RedirectAddresses
std::string RedirectAddresses(const AssetLocation& location);
// Fills the list with the bundles that must be downloaded; returns their bytes.
uint64_t GetDownloadResourceLocations(const LocationList& checkList, LocationList& downLoadList);

// The downloaded catalog and its backups.
const std::string& HashPath();
std::string HashTemp();
const std::string& CatalogPath();
std::string CatalogTemp();
const AssetCatalogSettings* ResourceManagerRuntimeData(); // null: there are no settings

// These hold up the frame. Null: no such asset. InvalidCastError: it is of another class.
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

void Forget(); // all that was built once: for tests

} // namespace client::AssetCatalogEx
