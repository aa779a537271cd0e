#pragma once
#include "engine/ui/fonts.h"
#include "engine/ui/graphic.h"

namespace engine {

enum class Align : uint8_t { Left, Center, Right };
ENUM_NAMES(Align, Left, Center, Right)
enum class VerticalAlign : uint8_t { Top, Middle, Bottom };
ENUM_NAMES(VerticalAlign, Top, Middle, Bottom)

// Draws text. Tags change colours and sizes and insert icons: see TextStyle.
struct Text : Graphic {
    std::string text, font = "Body";
    float size = 24;
    Color color, color2{0, 0, 0, 0}; // color2: bottom colour of a vertical gradient, if not transparent
    Align align = Align::Center;
    VerticalAlign verticalAlign = VerticalAlign::Middle;
    bool wrap = false;
    bool fit = true;    // shrinks text that is too long for the rectangle; false: it overflows
    bool dots = false;  // cuts text that is too long with an ellipsis instead
    int maxLines = 0;   // 0: unlimited; otherwise excess text is cut with an ellipsis
    float maxWidth = 0; // upper limit of its preferred width; 0: none
    float lineSpacing = 1;
    bool tags = true;              // false for text written by players
    float outline = 0, shadow = 0; // in units: width of the outline, distance of the shadow below the glyphs
    Color outlineColor{10, 14, 24, 255};

    // Size as a single line, or if it wraps, in lines of this width (0: its rectangle's width). Valid at any time.
    vec2 PreferredSize(float width = 0);
    float PreferredWidth() { return PreferredSize().x; }
    float PreferredHeight(float width = 0) { return PreferredSize(width).y; }
    // The current layout within its rectangle. Multiply positions by Scale() and add LineStart().
    const TextLayout& Layout();
    float Scale();
    vec2 LineStart(size_t line); // relative to the rectangle's centre
    float DrawnSize();           // smaller than `size` if it had to shrink
    vec2 PlaceOf(size_t byte);   // baseline position of that character, relative to the rectangle's centre
    size_t ByteAt(vec2 point);   // the position between characters nearest to the point
    vec2 Shift{0};               // offset of the glyphs, for animations

    vec2 Preferred(float width) override;
    void Draw(DrawState& state) override;

  private:
    struct CachedLayout { // with its inputs
        std::string Text, Font;
        float Size = 0, LineSpacing = 0;
        vec2 Room{-1};
        int MaxLines = 0;
        bool Wraps = false, Tags = false;
        float DrawnSize = 0;
        TextLayout Layout;
    };
    const TextLayout& LayOutText(CachedLayout& cached, vec2 room) const;
    void DrawGlyphs(DrawState& state, float grow, vec2 shift);
    CachedLayout m_preferred, m_shown;
};

} // namespace engine
