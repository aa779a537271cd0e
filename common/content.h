#pragma once
#include <string>
#include <string_view>

// Where the game's content lies, and how its files are called. Everything that reads content finds it by these.
namespace common {

// How assets are called everywhere: without "Resources/" in front and ".json" behind. DataError for a path that could
// lead out of the content folder. "Battle|Player" is one of several in the file Battle.
std::string AssetPath(std::string_view path);
// The full path of a content file: below --content, the variable CONTENT_DIR or the source tree's content/, never the
// working directory. ".json" is added when the name has no ending.
std::string ContentFile(std::string_view path);
const std::string& ContentFolder();
void SetContentFolder(std::string folder);

} // namespace common
