#include "tests/content_folder.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

// Gives each test program a folder for temporary files and the game's data, which the processes that it starts share.
// It is deleted at the end. Only the cache of rendered sounds is kept for later runs, as rendering them is slow.
static const struct OwnFolders {
    std::filesystem::path Path = std::filesystem::temp_directory_path() / ("tests-" + std::to_string(getpid()));
    std::filesystem::path Sounds; // the sound cache; empty: the parent process manages it
    pid_t Owner = getpid();

    OwnFolders() {
        std::filesystem::remove_all(Path); // left by a killed process with the same id
        std::filesystem::create_directories(Path);
        if (!getenv("TEST_TMPDIR")) {
            const std::filesystem::path data = Path / "data" / "battle";
            std::filesystem::create_directories(data);
            Sounds = data / "sounds.bin";
            std::filesystem::create_symlink(KEPT_SOUNDS, Sounds); // replaced by a file if the game renders new sounds
            setenv("XDG_DATA_HOME", (Path / "data").c_str(), 1);
        }
        setenv("TMPDIR", Path.c_str(), 1);
        setenv("TEST_TMPDIR", Path.c_str(), 1); // read by GoogleTest
    }
    ~OwnFolders() {
        if (getpid() != Owner) return; // a forked child
        std::error_code ignored;
        if (!Sounds.empty() && std::filesystem::is_regular_file(std::filesystem::symlink_status(Sounds, ignored))) {
            const std::string next = KEPT_SOUNDS + std::to_string(Owner);
            if (std::filesystem::copy_file(Sounds, next, ignored)) std::filesystem::rename(next, KEPT_SOUNDS, ignored);
        }
        std::filesystem::remove_all(Path, ignored);
    }
} Folders;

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
