#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/sprite.h"

// Text is shaped by HarfBuzz; its letters are pictures of distances, so that one serves all sizes, and outline and
// shadow cost no picture of their own.
namespace engine {

struct TextStyle {
    std::string_view Font = "Body";
    float Size = 24;
    float Width = 0;   // where lines end; 0: nowhere
    bool Wrap = false; // they go on below; otherwise one that is too long ends with dots
    int MaxLines = 0;  // 0: any number; otherwise the last one ends with dots
    bool Tags = true;  // <color=#RRGGBB>, <size=N>, <size=N%>, <sprite=NAME color=...>, closed or open to the end
    float LineSpacing = 1;
};
struct PlacedGlyph {
    Shape* Letter;      // null: an icon
    const Sprite* Icon; // from a tag
    vec2 At;            // from the top left corner of the text, on the base line; y goes up
    float Size;
    float Advance;
    Color Ink;
    bool IsColored; // by a tag; otherwise the text's colour counts
    uint32_t Byte;  // where it stands in the text
};
struct TextLine {
    uint32_t End; // one past its last glyph
    float Width;
};
struct TextLayout {
    std::vector<PlacedGlyph> Glyphs;
    std::vector<TextLine> Lines;
    vec2 Size{0};
    float LineHeight = 0;
    bool IsCut = false; // it ends with dots
};

namespace Fonts {
constexpr float Em = 48; // the letters' outlines are drawn at this size
void Lay(std::string_view text, const TextStyle& style, TextLayout& out); // uses its memory again
// Files are looked for in content/Fonts and among the system's. Later ones help out with letters that the first one
// doesn't have.
void Add(std::string_view name, const std::vector<std::string>& files);
} // namespace Fonts

// For what other players wrote: their "<" shall not be read as tags.
std::string WithoutTags(std::string_view text);

} // namespace engine
