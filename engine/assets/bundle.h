#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/assets/catalogs.h"

// A bundle is one compressed archive (tar, gzip) of content files.
namespace engine {

struct BundleFile {
    std::string Path; // in the content folder
    std::string Bytes;
};
// The same files always give the same bundle. Its size, checksum and hash go into the catalog.
BundleOptions WriteBundle(const std::string& file, std::string name, const std::vector<BundleFile>& files);
// DataError, and nothing unpacked: its size, checksum or contents aren't what the options tell (an empty hash and a
// zero count for nothing), or a path would leave the folder.
void UnpackBundle(const std::string& file, const BundleOptions& options, const std::string& folder);
bool IsUnpacked(const BundleOptions& options, const std::string& folder); // with all its files as they were
std::string HashOf(std::string_view bytes);                               // 32 hexadecimal digits

// A bundle that code opens by itself.
//     auto skins = AssetBundle::Open(file);   const Sprite* face = skins->Find<Sprite>("Face.png");
class AssetBundle {
  public:
    // Null, and a log line: it is missing or damaged. A checksum of 0 isn't looked at.
    static std::shared_ptr<AssetBundle> Open(const std::string& file, uint32_t crc = 0);
    ~AssetBundle(); // its assets stay as long as somebody has them
    template <class T>
    const T* Find(std::string_view name) const { // null: none of that name, or a broken one
        return TryLoad<T>(m_prefix + std::string(name));
    }
    std::vector<std::string> Names() const;

  private:
    AssetBundle() = default;
    std::string m_folder, m_prefix;
};

} // namespace engine
