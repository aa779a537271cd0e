#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "common/json.h"

// The game itself, drawn in software: a whole battle of bots from its start to its end.
namespace fs = std::filesystem;

TEST(Pictures, ShowABattleWithinItsLimits) {
    const fs::path folder = fs::temp_directory_path() / ("game_pictures_" + std::to_string(getpid()));
    const int status =
        std::system((std::string(GAME_PROGRAM) + " pictures '" + folder.string() + "' >/dev/null").c_str());
    ASSERT_EQ(WEXITSTATUS(status), 0);
    int pictures = 0;
    for (const auto& file : fs::directory_iterator(folder))
        if (file.path().extension() == ".png") {
            ++pictures;
            EXPECT_GT(file.file_size(), 60000u) << file.path() << " shows next to nothing";
        }
    EXPECT_GE(pictures, 5);
    const auto figures = common::JsonDocument::Load((folder / "figures.json").string());
    for (auto [name, most] :
         {std::pair("draws", 150), {"hudDraws", 5}, {"triangles", 250000}, {"engineAllocations", 0}})
        EXPECT_LE(figures.Root().At(name).AsDouble(), most) << name;
    fs::remove_all(folder);
}
