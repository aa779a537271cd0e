#include "tests/content_folder.h"

#include <algorithm>
#include <filesystem>

const std::string SourceContentFolder = SOURCE_CONTENT_DIR, TestContentFolder = TEST_CONTENT_DIR;

std::vector<std::string> MapNames() {
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(SourceContentFolder + "/Maps")) {
        const std::string name = file.path().stem().string(), mesh = "Nav";
        if (name.ends_with(mesh)) names.push_back(name.substr(0, name.size() - mesh.size()));
    }
    std::ranges::sort(names);
    return names;
}
