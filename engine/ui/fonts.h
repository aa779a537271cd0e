#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/sprite.h"

// Text layout, shaped by HarfBuzz. Glyphs are drawn from distance fields: one picture serves all sizes, outlines and
// shadows.
namespace engine {

struct TextStyle {
    std::string_view Font = "Body";
    float Size = 24;
    float Width = 0;   // maximum line width; 0: unlimited
    bool Wrap = false; // true: text continues on the next line; false: a line that is too long ends with an ellipsis
    int MaxLines = 0;  // 0: unlimited; otherwise the last line ends with an ellipsis if text is cut
    // Interprets <color=#RRGGBB>, <size=N>, <size=N%> and <sprite=NAME color=...>; end tags are optional.
    bool Tags = true;
    float LineSpacing = 1;
};
struct PlacedGlyph {
    Shape* Glyph;       // null: an icon
    const Sprite* Icon; // from a tag
    vec2 At;            // on the baseline, relative to the text's top left corner; y points up
    float Size;
    float Advance;
    Color Ink;
    bool IsColored; // by a tag; otherwise the text's own colour applies
    uint32_t Byte;  // byte offset in the text
};
struct TextLine {
    uint32_t End; // index after its last glyph
    float Width;
};
struct TextLayout {
    std::vector<PlacedGlyph> Glyphs;
    std::vector<TextLine> Lines;
    vec2 Size{0};
    float LineHeight = 0;
    bool IsCut = false; // some text was replaced by an ellipsis
};

namespace Fonts {
constexpr float Em = 48;                                                     // units per em of the glyphs' outlines
void LayOut(std::string_view text, const TextStyle& style, TextLayout& out); // reuses the memory of `out`
// Registers a font. Files are searched in content/Fonts and the system's font folders. Later files are fallbacks for
// characters missing in earlier ones.
void Add(std::string_view name, const std::vector<std::string>& files);
} // namespace Fonts

} // namespace engine
