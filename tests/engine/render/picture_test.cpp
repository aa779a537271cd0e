#include "engine/render/picture.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <fstream>
#include <iterator>

#include "common/errors.h"

namespace engine {

// Read back: header, palette and rows of a picture with few colours and a small special one.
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
    const std::string file = testing::TempDir() + "picture.png";
    SavePicture(file, picture);

    std::ifstream in(file, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(in), {}};
    ASSERT_EQ(bytes.substr(1, 3), "PNG");
    auto chunk = [&](const char* name) {
        const size_t at = bytes.find(name);
        uint32_t size = 0;
        for (size_t i = 0; i < 4; ++i) size = size << 8 | uint8_t(bytes[at - 4 + i]);
        return bytes.substr(at + 4, size);
    };
    const std::string palette = chunk("PLTE"), packed = chunk("IDAT");
    std::string rows(32 * 65, 0);
    uLongf size = rows.size();
    ASSERT_EQ(uncompress(reinterpret_cast<Bytef*>(rows.data()), &size, reinterpret_cast<const Bytef*>(packed.data()),
                         packed.size()),
              Z_OK);
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 64; ++x) {
            const size_t entry = uint8_t(rows[size_t(y * 65 + 1 + x)]);
            for (size_t k = 0; k < 3; ++k)
                ASSERT_NEAR(uint8_t(palette[entry * 3 + k]), color(x, y)[k], 6) << x << " " << y;
        }
    EXPECT_THROW(SavePicture("/nowhere/picture.png", picture), common::InvalidOperationError);
}

} // namespace engine
