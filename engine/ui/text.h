#pragma once
#include "engine/ui/fonts.h"
#include "engine/ui/graphic.h"

namespace engine {

enum class Align : uint8_t { Left, Center, Right };
ENUM_NAMES(Align, Left, Center, Right)
enum class VerticalAlign : uint8_t { Top, Middle, Bottom };
ENUM_NAMES(VerticalAlign, Top, Middle, Bottom)

// Words. Tags colour parts, change their size and set icons among them: see TextStyle.
struct Text : Graphic {
    std::string text, font = "Body";
    float size = 24;
    Color color, color2{0, 0, 0, 0}; // color2: towards the bottom, when opaque
    Align align = Align::Center;
    VerticalAlign verticalAlign = VerticalAlign::Middle;
    bool wrap = false;
    bool fit = true; // what is too long for its rectangle is drawn smaller; otherwise it runs on, or ends with dots:
    bool dots = false;
    int maxLines = 0;   // 0: any; what is beyond ends with dots
    float maxWidth = 0; // that it wishes for in a row; 0: any
    float lineSpacing = 1;
    bool tags = true; // false for what other players write
    float outline = 0, shadow = 0;
    Color outlineColor{10, 14, 24, 255};

    // Its size as one line or, when it wraps, in lines of this width (0: of its rectangle's). At any time.
    vec2 PreferredSize(float width = 0);
    float PreferredWidth() { return PreferredSize().x; }
    float PreferredHeight(float width = 0) { return PreferredSize(width).y; }
    // As it is drawn in its rectangle now. Places in the layout are multiplied by Scale() and start at LineStart().
    const TextLayout& Layout();
    float Scale();
    vec2 LineStart(size_t line); // from the rectangle's middle
    float DrawnSize();           // smaller than its size when it had to fit
    vec2 PlaceOf(size_t byte);   // where that letter begins, on its base line; from the rectangle's middle
    size_t ByteAt(vec2 point);   // the nearest place between two letters
    vec2 Shift{0};               // of the letters, from where they belong

    vec2 Preferred(float width) override;
    void Draw(DrawState& state) override;

  private:
    struct Laid { // a layout and what it was made for
        std::string Text, Font;
        float Size = 0, LineSpacing = 0;
        vec2 Room{-1};
        int MaxLines = 0;
        bool Wraps = false, Tags = false;
        float DrawnSize = 0;
        TextLayout Layout;
    };
    const TextLayout& Lay(Laid& laid, vec2 room) const;
    void DrawLetters(DrawState& state, float grow, vec2 shift);
    Laid m_wish, m_shown;
};

} // namespace engine
