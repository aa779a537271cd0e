#pragma once
#include <cstdint>
#include <functional>
#include <glm/vec2.hpp>
#include <string_view>
#include <vector>

// Outlines of letters and icons, and the pictures of distances that are made of them.
namespace engine {
using glm::vec2;

struct Outline { // closed or open lines
    std::vector<std::vector<vec2>> Lines;
    std::vector<bool> Closed;
    void Begin(vec2 at);
    void LineTo(vec2 to) { Lines.back().push_back(to); }
    void Curve(vec2 b, vec2 c, int steps);         // quadratic
    void Curve(vec2 b, vec2 c, vec2 d, int steps); // cubic

    // The words of SVG paths, and O x y r (a circle) and R x y width height radius (a box). DataError for others.
    static Outline FromPath(std::string_view text);
};

struct DistancePicture { // a texel per unit: 255 inside, 0 outside, 128 on the edge
    int Width = 0, Height = 0;
    vec2 Low{0}; // where its corner lies
    std::vector<uint8_t> Texels;
};
enum class Inside : uint8_t {
    EvenOdd,
    Winding
}; // holes: lines in each other (icons), or that run the other way (fonts)
DistancePicture DistancesTo(const Outline& outline, float range, float stroke, Inside inside);

// A letter or a layer of an icon. It is drawn into the atlas when it is first shown.
struct Shape {
    std::function<Outline()> Lines;
    float Range = 0; // distances reach that far to both sides
    float Stroke = 0;
    engine::Inside Inside = Inside::EvenOdd;

    // Known once it has been drawn.
    vec2 Low{0}, High{0};  // with the margin, in the outline's units, y down
    uint16_t X = 0, Y = 0; // in the atlas
    bool IsEmpty = false;  // a space
    bool InAtlas = false;
    uint32_t LastUsed = 0;
};

} // namespace engine
