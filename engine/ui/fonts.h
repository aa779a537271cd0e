#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/painter.h"

// Text is shaped by HarfBuzz, its letters are distance fields in the painter's atlas: one picture of a letter serves all
// sizes, and outline and shadow cost no picture of their own.
namespace engine {

struct TextStyle {
    std::string Font = "Body";
    float Size = 24, Width = 0; // Width > 0: lines break there
};
struct PlacedGlyph {
    const Glyph* Shape;  // a letter
    const Sprite* Icon;  // or an icon from a <sprite=NAME> tag
    vec2 At;             // from the top left corner, y goes up, on the base line
    float Size;
    Color Ink;
    bool Colored; // by a tag; otherwise the text's colour counts
};
struct TextLayout {
    std::vector<PlacedGlyph> Glyphs;
    std::vector<std::pair<size_t, float>> Lines; // one past the last glyph, and width
    vec2 Size{0};
    float LineHeight = 0;
};

class Fonts {
  public:
    explicit Fonts(Painter& painter);
    ~Fonts();
    void Add(const std::string& name, const std::vector<std::string>& files, float slant = 0); // later files help out
    // Tags: <color=#RRGGBB>, <size=N>, <size=N%>, <sprite=NAME>, closed or running to the end.
    TextLayout Lay(std::string_view text, const TextStyle& style);
    float Slant(const std::string& name) const;
    size_t GlyphCount() const;

  private:
    struct Face;
    struct Font;
    Painter& m_painter;
    struct Data;
    Data* m_data;
};
} // namespace engine
