#include "engine/render/picture.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>

#include "common/errors.h"
#include "engine/render/patterns.h"

namespace engine {
namespace {

// Colours are quantized to six bits per channel before the palette is chosen.
constexpr int Steps = 64;
using Steps3 = std::array<int, 3>;
size_t Index(const Steps3& color) {
    return size_t(color[0]) * Steps * Steps + size_t(color[1]) * Steps + size_t(color[2]);
}

struct Shade {
    Steps3 Color;
    int Count;
};
// A set of colours that will share one palette entry (median cut).
struct Group {
    std::vector<Shade> Shades;
    double Spread = 0;
    int Axis = 0; // the channel with the largest spread

    explicit Group(std::vector<Shade> shades) : Shades(std::move(shades)) {
        for (int axis = 0; axis < 3 && Shades.size() > 1; ++axis) {
            double sum = 0, squares = 0, count = 0;
            for (const Shade& shade : Shades) {
                const double value = shade.Color[size_t(axis)];
                sum += value * shade.Count;
                squares += value * value * shade.Count;
                count += shade.Count;
            }
            // The exponent favours small areas with distinctive colours, such as a hero's hat.
            const double spread = (squares - sum * sum / count) / std::pow(count, .45);
            if (spread > Spread) {
                Spread = spread;
                Axis = axis;
            }
        }
    }
    Group Split() { // splits at the weighted mean; keeps the lower half
        const size_t axis = size_t(Axis);
        std::sort(Shades.begin(), Shades.end(),
                  [&](const Shade& a, const Shade& b) { return a.Color[axis] < b.Color[axis]; });
        double sum = 0, count = 0;
        for (const Shade& shade : Shades) {
            sum += double(shade.Color[axis]) * shade.Count;
            count += shade.Count;
        }
        auto cut = std::partition_point(Shades.begin(), Shades.end(),
                                        [&](const Shade& shade) { return shade.Color[axis] <= sum / count; });
        cut = std::clamp(cut, Shades.begin() + 1, Shades.end() - 1);
        Group upper({cut, Shades.end()});
        *this = Group({Shades.begin(), cut});
        return upper;
    }
};

std::string BigEndian(uint32_t value) { return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)}; }
void WriteChunk(std::ostream& out, const std::string& name, const std::string& data) {
    const std::string body = name + data;
    const uLong sum = crc32(0, reinterpret_cast<const Bytef*>(body.data()), uInt(body.size()));
    out << BigEndian(uint32_t(data.size())) << body << BigEndian(uint32_t(sum));
}
std::string Compress(const std::string& data) {
    uLongf size = compressBound(data.size());
    std::string packed(size, 0);
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(data.data()), data.size(),
              9);
    packed.resize(size);
    return packed;
}

} // namespace

void SavePicture(const std::string& file, const Picture& picture) {
    const size_t count = size_t(picture.Width) * size_t(picture.Height);
    std::vector<Steps3> pixels(count);
    std::vector<int> counts(Steps * Steps * Steps);
    for (size_t i = 0; i < count; ++i) {
        const int noise = int(Noise(int(i), 0, 1) * 5) - 2; // dithering against banding
        for (size_t k = 0; k < 3; ++k) pixels[i][k] = std::clamp(int(picture.Pixels[i * 4 + k]) + noise, 0, 255) / 4;
        ++counts[Index(pixels[i])];
    }
    std::vector<Shade> shades;
    for (int r = 0; r < Steps; ++r)
        for (int g = 0; g < Steps; ++g)
            for (int b = 0; b < Steps; ++b)
                if (int number = counts[Index({r, g, b})]) shades.push_back({{r, g, b}, number});
    std::vector<Group> groups{Group(std::move(shades))};
    while (groups.size() < 256) {
        auto widest = std::max_element(groups.begin(), groups.end(),
                                       [](const Group& a, const Group& b) { return a.Spread < b.Spread; });
        if (widest->Spread <= 0) break;
        Group upper = widest->Split();
        groups.push_back(std::move(upper));
    }

    std::string palette, rows;
    std::vector<uint8_t> places(counts.size());
    for (size_t i = 0; i < groups.size(); ++i) {
        std::array<double, 3> sum{};
        double number = 0;
        for (const Shade& shade : groups[i].Shades) {
            places[Index(shade.Color)] = uint8_t(i);
            number += shade.Count;
            for (size_t k = 0; k < 3; ++k) sum[k] += double(shade.Color[k]) * shade.Count;
        }
        for (double value : sum) palette += char(uint8_t(std::min(255., value / number * 4 + 2)));
    }
    for (size_t i = 0; i < count; ++i) {
        if (i % size_t(picture.Width) == 0) rows += char(0); // PNG row filter: none
        rows += char(places[Index(pixels[i])]);
    }

    std::ofstream out(file, std::ios::binary);
    out << "\x89PNG\r\n\x1a\n";
    WriteChunk(
        out, "IHDR",
        BigEndian(uint32_t(picture.Width)) + BigEndian(uint32_t(picture.Height)) + std::string("\x08\x03\0\0\0", 5));
    WriteChunk(out, "PLTE", palette);
    WriteChunk(out, "IDAT", Compress(rows));
    WriteChunk(out, "IEND", "");
    if (!out.flush()) throw common::InvalidOperationError("can't write " + file);
}

} // namespace engine
