#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/ordered_map.h"
#include "common/task.h"

// Content updates. A catalog lists the bundle of each asset, and the hash, checksum and size of each bundle. The
// installed package contains the plain files and the catalog that they were built with; newer bundles are downloaded,
// verified and unpacked into a folder whose files replace those of the package.
namespace engine {

struct BundleOptions {
    std::string Hash; // of the unpacked files, 32 hexadecimal digits
    uint32_t Crc = 0; // checksum of the bundle file
    std::string Name;
    int64_t Size = 0;
};

struct AssetLocation {      // location of an asset or a bundle
    std::string PrimaryKey; // the asset's key, or "NAME_HASH.bundle"
    std::string InternalId; // its address: a content path, or "{property}/NAME.bundle"
    std::string ProviderId;
    std::optional<BundleOptions> Bundle;                            // only for bundles
    std::vector<std::shared_ptr<const AssetLocation>> Dependencies; // of an asset: the bundles that contain it
};
using LocationList = std::vector<std::shared_ptr<const AssetLocation>>;
using LocationMap = common::OrderedMap<std::string, LocationList>; // by key

namespace Catalogs {

// The folder of the installed package's catalog ("aa" in the content folder).
std::string PackageFolder();
constexpr std::string_view CacheFolderName = "bundles"; // in the data folder
std::string CacheFolder();
void SetDataFolder(std::string folder); // replaces Device::DataFolder()

// Properties replace "{name}" in addresses. "{DataFolder}" and "{PackageFolder}" are built in.
void SetProperty(std::string name, std::string value);
std::string Resolve(std::string_view address);

// Reads the settings and the newest local catalog. Without one, Maps() is empty.
common::Task<> Initialize();
// The names of catalogs that have changed on the server; nullopt if the server can't be reached.
common::Task<std::optional<std::vector<std::string>>> CheckForUpdates();
// False: a download failed, and the old catalogs stay in use.
common::Task<bool> Update(std::vector<std::string> catalogs);

const std::vector<std::shared_ptr<const LocationMap>>& Maps();
std::shared_ptr<const LocationMap> ReadCatalog(std::string text, std::string_view file); // throws DataError if invalid

// The address that a location is loaded from: the transform's result, or without one the resolved InternalId.
using Transform = std::function<std::string(const AssetLocation&)>;
void SetTransform(Transform transform);
std::string AddressOf(const AssetLocation& location);

// Verifies and unpacks all downloaded bundles of the catalog; from then on, their assets are read from the unpacked
// files. Initialize does so, too; call it again after downloads. False: a bundle is missing or damaged.
bool UnpackDownloads();
// Copies a downloaded bundle to CacheFolder()/NAME/HASH/__data. Throws DataError if it doesn't match its options.
void CacheBundle(const std::string& file, const BundleOptions& options);
bool IsBundleCached(std::string_view name, std::string_view hash);

} // namespace Catalogs
} // namespace engine
