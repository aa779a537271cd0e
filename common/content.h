#pragma once
#include <string>
#include <string_view>

// Paths of assets and content files.
namespace common {

// The normalized name of an asset: without "Assets/" or "Resources/" in front, and without an ending such as ".json" or
// ".prefab". "Battle|Player" is the asset Player in the file Battle. DataError for a path that could leave the content
// folder.
std::string AssetPath(std::string_view path);
// The full path of a content file, in the folder given by --content, by the variable CONTENT_DIR, or content/ in the
// source tree; never in the working directory. Adds ".json" if the name has no ending.
std::string ContentFile(std::string_view path);
const std::string& ContentFolder();
void SetContentFolder(std::string folder);

} // namespace common
