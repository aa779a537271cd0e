#pragma once
#include <string>
#include <vector>

// Where the tests' own small content lies, and the sample content. In one file, so that no other has a path compiled
// in.
extern const std::string TestContentFolder, SourceContentFolder;

std::vector<std::string> MapNames(); // of the sample content
