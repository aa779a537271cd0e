#include "tests/content_folder.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

// What a test program and those that it starts write as temporary files goes with it.
static const struct OwnTempFolder {
    std::filesystem::path Path = std::filesystem::temp_directory_path() / ("tests-" + std::to_string(getpid()));
    pid_t Owner = getpid();

    OwnTempFolder() {
        std::filesystem::create_directories(Path);
        setenv("TMPDIR", Path.c_str(), 1);
        setenv("TEST_TMPDIR", Path.c_str(), 1); // where the test library looks
    }
    ~OwnTempFolder() {
        std::error_code ignored;
        if (getpid() == Owner) std::filesystem::remove_all(Path, ignored); // not from a copy of the process
    }
} TempFolder;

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
