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

// Content that is newer than the installed package. A catalog tells which bundle each asset lies in, and each bundle's
// hash, checksum and size. The game is packaged with the files themselves and with the catalog they were made by; newer
// bundles are downloaded, checked and unpacked beside it.
namespace engine {

struct BundleOptions {
    std::string Hash; // of its contents, 32 hexadecimal digits
    uint32_t Crc = 0; // of the file's bytes
    std::string Name;
    int64_t Size = 0;
};

struct AssetLocation {      // of an asset or a bundle
    std::string PrimaryKey; // the asset's key, or "NAME_HASH.bundle"
    std::string InternalId; // where it lies: a path in the content, or "{property}/NAME.bundle"
    std::string ProviderId;
    std::optional<BundleOptions> Bundle;                            // of a bundle
    std::vector<std::shared_ptr<const AssetLocation>> Dependencies; // an asset's bundles
};
using LocationList = std::vector<std::shared_ptr<const AssetLocation>>;
using LocationMap = common::OrderedMap<std::string, LocationList>; // by key

namespace Catalogs {

// Where the installed package's catalog lies ("aa" in the content folder), and where downloads are kept.
std::string PackageFolder();
constexpr std::string_view CacheFolderName = "bundles"; // in the folder for the program's own files
std::string CacheFolder();
void SetDataFolder(std::string folder); // another folder for the program's own files than Device::DataFolder()

// "{name}" in addresses. DataFolder and PackageFolder are known as "{DataFolder}" and "{PackageFolder}".
void SetProperty(std::string name, std::string value);
std::string Resolve(std::string_view address);

// Reads the settings and the newest catalog that is here; with neither, no location is known.
common::Task<> Initialize();
// The names of the catalogs that have changed on the server; nothing when that can't be told.
common::Task<std::optional<std::vector<std::string>>> CheckForUpdates();
common::Task<bool> Update(std::vector<std::string> catalogs); // false: one couldn't be had, and the old ones hold

const std::vector<std::shared_ptr<const LocationMap>>& Maps();
std::shared_ptr<const LocationMap> ReadCatalog(std::string text, std::string_view file); // DataError for a wrong one

// Where a location is really loaded from. Without a transform: its resolved internal id.
using Transform = std::function<std::string(const AssetLocation&)>;
void SetTransform(Transform transform);
std::string AddressOf(const AssetLocation& location);

// Checks and unpacks all bundles of the catalog whose address is a file on this device, and reads their assets from
// there from now on. Initialize does so too; call it again after downloads. False: one is missing or damaged.
bool UseDownloads();
// Keeps a downloaded bundle in CacheFolder()/NAME/HASH/__data. DataError for one that doesn't fit its options.
void KeepBundle(const std::string& file, const BundleOptions& options);
bool IsBundleCached(std::string_view name, std::string_view hash);

} // namespace Catalogs
} // namespace engine
