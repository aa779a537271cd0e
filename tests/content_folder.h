#pragma once
#include <string>
#include <vector>

// The folders of the tests' own small content and of the game's content. Defined in one source file, so that the others
// contain no absolute path and their compiled objects can be cached.
extern const std::string TestContentFolder, SourceContentFolder;

std::vector<std::string> MapNames(); // of the game's content
