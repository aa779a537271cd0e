#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/assets/catalogs.h"

// Bundles: compressed archives (tar, gzip) of content files.
namespace engine {

struct BundleFile {
    std::string Path; // relative to the content folder
    std::string Bytes;
};
// Deterministic: the same files always give the same bytes. They must be sorted by path, or IsUnpacked doesn't
// recognize them. Returns the size, checksum and hash for the catalog.
BundleOptions WriteBundle(const std::string& file, std::string name, const std::vector<BundleFile>& files);
// Throws DataError and unpacks nothing if the size, checksum or hash differs from the options (0 or an empty hash: not
// checked), or if a path would leave the folder.
void UnpackBundle(const std::string& file, const BundleOptions& options, const std::string& folder);
bool IsUnpacked(const BundleOptions& options, const std::string& folder); // with all files unchanged
std::string HashOf(std::string_view bytes);                               // 32 hexadecimal digits

// A bundle opened directly by code, without a catalog.
//     auto skins = AssetBundle::Open(file);   const Sprite* face = skins->Find<Sprite>("Face.png");
class AssetBundle {
  public:
    // Null, with a log line, if the file is missing or damaged. A checksum of 0 isn't checked.
    static std::shared_ptr<AssetBundle> Open(const std::string& file, uint32_t crc = 0);
    ~AssetBundle(); // assets already loaded stay valid until released
    template <class T>
    const T* Find(std::string_view name) const { // null: missing or broken
        return TryLoad<T>(m_prefix + std::string(name));
    }
    std::vector<std::string> Names() const;

  private:
    AssetBundle() = default;
    std::string m_folder, m_prefix;
};

} // namespace engine
