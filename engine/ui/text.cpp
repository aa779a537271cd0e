#include "engine/ui/text.h"

#include <algorithm>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/rectangle.h"

namespace engine {
COMPONENT(Text, Graphic, text, font, size, color, color2, align, verticalAlign, wrap, fit, dots, maxLines, maxWidth,
          lineSpacing, tags, outline, shadow, outlineColor, PreferredWidth)

static constexpr float CapitalHeight = 0.714f; // relative to the text's size
static constexpr float MinSize = 18;           // smallest text size when shrinking to fit

// Returns the cached layout unless one of its inputs has changed. If the room has a height, wrapped text shrinks to fit
// it.
const TextLayout& Text::LayOutText(CachedLayout& laid, vec2 room) const {
    bool isSame = laid.Room == room && laid.Size == size && laid.MaxLines == maxLines && laid.Wraps == wrap &&
                  laid.Tags == tags && laid.LineSpacing == lineSpacing && laid.Text == text && laid.Font == font;
    if (isSame) return laid.Layout;
    laid.Text = text;
    laid.Font = font;
    laid.Size = laid.DrawnSize = size;
    laid.Room = room;
    laid.LineSpacing = lineSpacing;
    laid.MaxLines = maxLines;
    laid.Wraps = wrap;
    laid.Tags = tags;
    TextStyle style{font, size, room.x, wrap, maxLines, tags, lineSpacing};
    Fonts::LayOut(text, style, laid.Layout);
    while (room.y > 0 && laid.Layout.Size.y > room.y + 1 && style.Size > MinSize) {
        laid.DrawnSize = style.Size = std::max(MinSize, style.Size * 0.94f);
        Fonts::LayOut(text, style, laid.Layout);
    }
    return laid.Layout;
}

vec2 Text::PreferredSize(float width) {
    if (wrap && width == 0) width = SizeOf(Owner()).x;
    return Preferred(width);
}
vec2 Text::Preferred(float width) {
    const vec2 size = LayOutText(m_preferred, {wrap ? width : 0, 0}).Size;
    return maxWidth > 0 ? vec2(std::min(size.x, maxWidth), size.y) : size;
}

const TextLayout& Text::Layout() {
    const Rect& rect = Area();
    if (rect.Size == vec2(0)) SizeOf(Owner()); // not laid out yet
    if (wrap) {
        bool hasHeight = fit && (rect.SizeDelta.y != 0 || rect.AnchorMin.y != rect.AnchorMax.y);
        return LayOutText(m_shown, {rect.Size.x, hasHeight ? rect.Size.y : 0});
    }
    if (dots) return LayOutText(m_shown, {rect.Size.x, 0});
    if (!fit) return LayOutText(m_shown, vec2(0));
    // Text that would become too small to read ends with an ellipsis instead.
    return LayOutText(m_shown, {rect.Size.x * std::max(1.f, size / MinSize), 0});
}

float Text::Scale() {
    const float length = Layout().Size.x, room = Area().Size.x;
    return fit && !wrap && length > room ? std::max(0.f, room / length) : 1;
}

float Text::DrawnSize() {
    float scale = Scale();
    return m_shown.DrawnSize * scale;
}

vec2 Text::LineStart(size_t line) {
    const TextLayout& layout = Layout();
    const vec2 room = Area().Size;
    const float scale = Scale(), height = layout.Size.y * scale;
    const float free = room.x - (line < layout.Lines.size() ? layout.Lines[line].Width * scale : 0);
    vec2 start(-room.x / 2, height / 2);
    if (align != Align::Left) start.x += align == Align::Center ? free / 2 : free;
    if (verticalAlign == VerticalAlign::Top) start.y = room.y / 2;
    if (verticalAlign == VerticalAlign::Bottom) start.y = height - room.y / 2;
    start.y -= (layout.LineHeight + CapitalHeight * m_shown.DrawnSize) / 2 * scale;
    return start + Shift;
}

vec2 Text::PlaceOf(size_t byte) {
    const TextLayout& layout = Layout();
    const float scale = Scale();
    uint32_t i = 0;
    for (size_t line = 0; line < layout.Lines.size(); ++line) {
        vec2 start = LineStart(line);
        bool isLast = line + 1 == layout.Lines.size();
        for (; i < layout.Lines[line].End; ++i)
            if (layout.Glyphs[i].Byte >= byte) return start + layout.Glyphs[i].At * scale;
        // The position after the line's last character, unless the next line starts with it.
        uint32_t next = isLast || i >= layout.Glyphs.size() ? uint32_t(text.size()) + 1 : layout.Glyphs[i].Byte;
        if (isLast || byte < next)
            return start + vec2(layout.Lines[line].Width, -float(line) * layout.LineHeight) * scale;
    }
    return LineStart(0);
}

size_t Text::ByteAt(vec2 point) {
    const TextLayout& layout = Layout();
    const float scale = Scale();
    size_t best = text.size();
    float bestDistance = 1e9f;
    auto tryPlace = [&](size_t byte, vec2 at) {
        at.y += CapitalHeight / 2 * m_shown.DrawnSize * scale;
        float distance = std::abs(at.x - point.x) + 1000 * std::round(std::abs(at.y - point.y) / layout.LineHeight);
        if (distance < bestDistance) {
            best = byte;
            bestDistance = distance;
        }
    };
    for (size_t line = 0, i = 0; line < layout.Lines.size(); ++line) {
        const vec2 start = LineStart(line);
        for (; i < layout.Lines[line].End; ++i) tryPlace(layout.Glyphs[i].Byte, start + layout.Glyphs[i].At * scale);
        size_t end = line + 1 == layout.Lines.size() || i >= layout.Glyphs.size() ? text.size() : layout.Glyphs[i].Byte;
        if (line + 1 < layout.Lines.size() && end > 0) end = text[end - 1] == '\n' ? end - 1 : end;
        tryPlace(end, start + vec2(layout.Lines[line].Width, -float(line) * layout.LineHeight) * scale);
    }
    return best;
}

void Text::DrawGlyphs(DrawState& state, float grow, vec2 shift) {
    const TextLayout& layout = m_shown.Layout;
    const Rect& rect = Area();
    const float scale = Scale();
    const Frame2 frame{rect.World.Center, rect.World.X * scale, rect.World.Y * scale};
    const Color rim = outlineColor.Faded(state.Alpha * float(color.A) / 255);
    const bool isInk = grow == 0;
    uint32_t i = 0;
    for (size_t line = 0; line < layout.Lines.size(); ++line) {
        const vec2 start = LineStart(line) / scale + shift;
        for (; i < layout.Lines[line].End; ++i) {
            const PlacedGlyph& glyph = layout.Glyphs[i];
            const vec2 at = start + glyph.At;
            if (glyph.Icon) {
                if (!isInk) continue;
                vec2 size(glyph.Advance, glyph.Size * 1.15f);
                Frame2 place{frame.At(at + size * 0.5f), frame.X, frame.Y};
                state.Paint.Draw(*glyph.Icon, place, size, glyph.Ink, state.Alpha * float(color.A) / 255, state.Mask);
                continue;
            }
            Shape& letter = *glyph.Glyph;
            if (!state.Paint.Glyphs().Use(letter)) continue;
            const float unit = glyph.Size / Fonts::Em;
            Color top = rim, bottom = rim;
            if (isInk) {
                top = bottom = (glyph.IsColored ? glyph.Ink.Faded(float(color.A) / 255) : color).Faded(state.Alpha);
                if (color2.A && !glyph.IsColored) { // the gradient spans from the height of capitals to the baseline
                    const Color deep = color2.Faded(state.Alpha);
                    const float capital = CapitalHeight * Fonts::Em;
                    Color from = top;
                    top = Mix(deep, from, std::clamp(-letter.Low.y / capital, 0.f, 1.f));
                    bottom = Mix(deep, from, std::clamp(-letter.High.y / capital, 0.f, 1.f));
                }
            }
            state.Paint.DrawGlyph(letter, frame, at, unit, grow, top, bottom, state.Mask);
        }
    }
}

void Text::Draw(DrawState& state) {
    if (text.empty() || color.A == 0 || Layout().Glyphs.empty() || Scale() <= 0) return;
    if (shadow > 0) DrawGlyphs(state, std::max(outline, 0.01f), {0, -shadow});
    if (outline > 0) DrawGlyphs(state, outline, vec2(0));
    DrawGlyphs(state, 0, vec2(0));
}

} // namespace engine
