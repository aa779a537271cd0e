#pragma once
#include <cstdint>
#include <functional>
#include <glm/vec2.hpp>
#include <string_view>
#include <vector>

// Vector outlines of glyphs and icons, and the distance fields rendered from them.
namespace engine {
using glm::vec2;

struct Outline { // a set of closed or open polylines
    std::vector<std::vector<vec2>> Lines;
    std::vector<bool> Closed;
    void Begin(vec2 at);
    void LineTo(vec2 to) { Lines.back().push_back(to); }
    void Curve(vec2 b, vec2 c, int steps);         // quadratic
    void Curve(vec2 b, vec2 c, vec2 d, int steps); // cubic

    // Parses SVG path syntax, plus "O x y r" (circle) and "R x y width height radius" (rounded box). Throws DataError
    // if invalid.
    static Outline FromPath(std::string_view text);
};

struct DistanceField { // a distance field, one texel per unit: 255 inside, 0 outside, 128 on the edge
    int Width = 0, Height = 0;
    vec2 Low{0}; // position of its corner in the outline
    std::vector<uint8_t> Texels;
};
enum class Inside : uint8_t {
    EvenOdd,
    Winding
}; // how holes are recognized: nested lines (icons) or opposite direction (fonts)
DistanceField DistancesTo(const Outline& outline, float range, float stroke, Inside inside);

// A glyph or icon layer. Rendered into the atlas on first use.
struct Shape {
    std::function<Outline()> Lines;
    float Range = 0; // maximum distance in the field, on both sides of the edge
    float Stroke = 0;
    engine::Inside Inside = Inside::EvenOdd;

    // Set when it is rendered.
    vec2 Low{0}, High{0};  // bounds with margin, in the outline's units, y down
    uint16_t X = 0, Y = 0; // position in the atlas
    bool IsEmpty = false;  // nothing to draw, such as a space
    bool InAtlas = false;
    uint32_t LastUsed = 0;
};

} // namespace engine
