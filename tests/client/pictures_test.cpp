#include <gtest/gtest.h>
#include <png.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "common/json.h"
#include "tests/content_folder.h"

// Renders battles and maps in software, by running tools/draw.
namespace fs = std::filesystem;

TEST(Pictures, BattleStaysWithinDrawCallLimits) {
    const fs::path folder = fs::temp_directory_path() / ("game_pictures_" + std::to_string(getpid()));
    const int status = std::system((std::string("'" DRAW_PROGRAM "' '") + folder.string() + "' >/dev/null").c_str());
    ASSERT_EQ(WEXITSTATUS(status), 0);
    int pictures = 0;
    for (const auto& file : fs::directory_iterator(folder))
        if (file.path().extension() == ".png") {
            ++pictures;
            EXPECT_GT(file.file_size(), 60000u) << file.path() << " is nearly empty";
        }
    EXPECT_GE(pictures, 5);
    const auto figures = common::JsonDocument::Load((folder / "figures.json").string());
    for (auto [name, limit] :
         {std::pair("draws", 150), {"hudDraws", 5}, {"triangles", 250000}, {"engineAllocations", 0}})
        EXPECT_LE(figures.Root().At(name).AsDouble(), limit) << name;
    fs::remove_all(folder);
}

static std::vector<uint8_t> Pixels(const fs::path& file) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, file.c_str())) return {};
    image.format = PNG_FORMAT_RGB;
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr);
    return pixels;
}

// The battle and the lobby show pictures of the maps from the content, which must be redrawn when a map changes.
TEST(Pictures, MapPicturesAreUpToDate) {
    const fs::path folder = fs::temp_directory_path() / ("map_pictures_" + std::to_string(getpid()));
    const std::string command = std::string("'" DRAW_PROGRAM "' '") + folder.string() + "' maps >/dev/null";
    ASSERT_EQ(WEXITSTATUS(std::system(command.c_str())), 0);
    int maps = 0;
    for (const auto& file : fs::directory_iterator(folder)) {
        const std::string name = file.path().filename().string();
        const auto now = Pixels(file.path()), kept = Pixels(std::string(SourceContentFolder) + "/UI/Maps/" + name);
        ASSERT_FALSE(now.empty());
        ASSERT_EQ(now.size(), kept.size()) << name;
        size_t changed = 0;
        for (size_t i = 0; i < now.size(); ++i) changed += std::abs(int(now[i]) - int(kept[i])) > 40;
        EXPECT_LT(double(changed) / double(now.size()), 0.002) << name << " has changed: ./play pictures FOLDER maps";
        ++maps;
    }
    EXPECT_GE(maps, 5);
    fs::remove_all(folder);
}
