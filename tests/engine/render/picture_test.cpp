#include "engine/render/picture.h"

#include <gtest/gtest.h>
#include <png.h>
#include <unistd.h>

#include "common/errors.h"

namespace engine {

// A picture with few colours and a small area of a distinctive one, read back from the PNG.
TEST(SavePicture, KeepsTheColours) {
    Picture picture{64, 32, {}};
    auto color = [](int x, int y) -> std::array<uint8_t, 3> {
        if (x == 5 && y > 20) return {250, 20, 20};
        return x < 32 ? std::array<uint8_t, 3>{40, 160, 80} : std::array<uint8_t, 3>{220, 200, 160};
    };
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 64; ++x)
            for (uint8_t part : {color(x, y)[0], color(x, y)[1], color(x, y)[2], uint8_t(255)})
                picture.Pixels.push_back(part);
    const std::string file = testing::TempDir() + std::to_string(getpid()) + "picture.png";
    SavePicture(file, picture);

    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_file(&image, file.c_str()));
    ASSERT_EQ(image.width, 64u);
    ASSERT_EQ(image.height, 32u);
    image.format = PNG_FORMAT_RGBA;
    std::vector<uint8_t> read(PNG_IMAGE_SIZE(image));
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, read.data(), 0, nullptr));
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 64; ++x)
            for (size_t k = 0; k < 3; ++k)
                ASSERT_NEAR(read[size_t(y * 64 + x) * 4 + k], color(x, y)[k], 6) << x << " " << y;
    EXPECT_THROW(SavePicture("/nowhere/picture.png", picture), common::InvalidOperationError);
}

} // namespace engine
