#include "tests/content_folder.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

// What a test program and those that it starts write goes with it: temporary files, and what the game keeps for its
// player. Only the sounds stay for the next one, as making them takes long.
static const struct OwnFolders {
    std::filesystem::path Path = std::filesystem::temp_directory_path() / ("tests-" + std::to_string(getpid()));
    std::filesystem::path Sounds; // none: those of the program that has started this one
    pid_t Owner = getpid();

    OwnFolders() {
        std::filesystem::remove_all(Path); // of a program with the same number that was ended
        std::filesystem::create_directories(Path);
        if (!getenv("TEST_TMPDIR")) {
            const std::filesystem::path data = Path / "data" / "battle";
            std::filesystem::create_directories(data);
            Sounds = data / "sounds.bin";
            std::filesystem::create_symlink(KEPT_SOUNDS, Sounds); // new ones take its place
            setenv("XDG_DATA_HOME", (Path / "data").c_str(), 1);
        }
        setenv("TMPDIR", Path.c_str(), 1);
        setenv("TEST_TMPDIR", Path.c_str(), 1); // where the test library looks
    }
    ~OwnFolders() {
        if (getpid() != Owner) return; // a copy of the process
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
