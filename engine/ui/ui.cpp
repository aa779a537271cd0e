#include "engine/ui/ui.h"

#include <algorithm>
#include <cmath>

#include "common/errors.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace engine {
COMPONENT(Graphic, Component)
COMPONENT(Image, Graphic, sprite, color, fillAmount, fillMethod, keepAspect, outline, outlineColor)
COMPONENT(RawImage, Graphic, texture, uv, radius, color)
COMPONENT(Text, Graphic, text, font, size, color, color2, align, wrap, fit, outline, shadow, outlineColor)
COMPONENT(Group, Graphic, alpha)
COMPONENT(Mask, Graphic, radius)
COMPONENT(Stack, Graphic, vertical, fit, spacing, padding, align, across)
COMPONENT(Button, Graphic, onClick, interactable, pressScale)
COMPONENT(WorldPoint, Graphic, target, offset)
COMPONENT(WorldLayer, Graphic)
COMPONENT(Canvas, Component)

Canvas* Canvas::Main;

template <class F>
static void EachGraphic(const Object& o, F&& f) {
    for (Component* c : o.Components())
        if (c->Class().IsA(ClassOf<Graphic>) && c->IsEnabled()) f(static_cast<Graphic&>(*c));
}
static bool Shows(const Object& o) { return o.IsActive() && o.Rect && o.Rect->Visible; }

// A size of 0 means: as large as what is in it, along an axis on which the anchors don't stretch the object.
static vec2 Measure(Object& o, Fonts& fonts) {
    const Rect& r = *o.Rect;
    vec2 size = r.SizeDelta;
    bool open[2] = {size.x == 0 && r.AnchorMin.x == r.AnchorMax.x, size.y == 0 && r.AnchorMin.y == r.AnchorMax.y};
    if (!open[0] && !open[1]) return size;
    EachGraphic(o, [&](Graphic& c) {
        vec2 wish = c.Preferred(fonts);
        for (int a = 0; a < 2; ++a)
            if (open[a]) size[a] = std::max(size[a], wish[a]);
    });
    return size;
}

vec2 Stack::Preferred(Fonts& fonts) {
    vec2 sum{0};
    int n = 0, a = vertical ? 1 : 0;
    for (Object* c : Owner().Children()) {
        if (!Shows(*c)) continue;
        vec2 size = Measure(*c, fonts) * vec2(c->Scale);
        sum[a] += size[a], sum[1 - a] = std::max(sum[1 - a], size[1 - a]), ++n;
    }
    if (n) sum[a] += spacing * float(n - 1);
    return sum + vec2(padding.x + padding.z, padding.y + padding.w);
}
void Stack::Arrange(Fonts& fonts) {
    int a = vertical ? 1 : 0;
    vec2 low{padding.x, padding.y}, room = Area().Size - low - vec2(padding.z, padding.w);
    vec2 all = Preferred(fonts) - low - vec2(padding.z, padding.w);
    float at = align == Align::Left ? 0 : align == Align::Center ? (room[a] - all[a]) / 2 : room[a] - all[a];
    for (Object* c : Owner().Children()) {
        if (!Shows(*c)) continue;
        vec2 size = Measure(*c, fonts) * vec2(c->Scale), p;
        p[a] = at + size[a] / 2;
        p[1 - a] = across == Align::Left ? size[1 - a] / 2 : across == Align::Center ? room[1 - a] / 2 : room[1 - a] - size[1 - a] / 2;
        p += low;
        c->Rect->AnchorMin = c->Rect->AnchorMax = {0, 1};
        c->Rect->Pivot = vec2(0.5f);
        c->Rect->Position = {p.x, -p.y};
        at += size[a] + spacing;
    }
}

void WorldLayer::Arrange(Fonts&) {
    if (!Camera::Main) return;
    for (Object* child : Owner().Children()) {
        auto* point = child->Get<WorldPoint>();
        if (!point) continue;
        vec3 at = point->target ? point->target->WorldPosition() + point->offset : point->At;
        glm::vec4 p = Camera::Main->ViewProjection() * glm::vec4(at, 1);
        child->Rect->Visible = p.w > 1 && std::abs(p.x) < p.w * 1.05f && std::abs(p.y) < p.w * 1.05f;
        if (!child->Rect->Visible) continue;
        child->Rect->AnchorMin = child->Rect->AnchorMax = vec2(0.5f);
        child->Rect->Position = vec2(p) / p.w * 0.5f * Area().Size + point->Shift;
    }
}

void Mask::Draw(DrawState& state) {
    const Rect& r = Area();
    vec2 half = r.Size * 0.5f * vec2(glm::length(r.World.X), glm::length(r.World.Y));
    vec2 low = glm::max(state.Mask.Center - state.Mask.Half, r.World.Center - half);
    vec2 high = glm::min(state.Mask.Center + state.Mask.Half, r.World.Center + half);
    state.Mask = {(low + high) * 0.5f, glm::max((high - low) * 0.5f, 0.f), std::min(radius, std::min(half.x, half.y))};
}

void Canvas::Place(Object& o) {
    EachGraphic(o, [&](Graphic& c) { c.Arrange(*Letters); });
    const Rect& e = *o.Rect;
    for (Object* child : o.Children()) {
        if (!Shows(*child)) continue;
        Rect& r = *child->Rect;
        vec2 low = (r.AnchorMin - 0.5f) * e.Size, span = (r.AnchorMax - r.AnchorMin) * e.Size;
        r.Size = span + Measure(*child, *Letters);
        vec2 pivot = low + span * r.Pivot + r.Position;
        vec2 scale = child->Scale;
        if (auto* button = child->Get<Button>()) {
            float target = button->Down ? 1 : 0;
            button->Press += (target - button->Press) * std::min(1.f, m_seconds * 25);
            scale *= 1 + (button->pressScale - 1) * button->Press;
        }
        vec2 x(1, 0), y(0, 1);
        if (child->Rotation.w != 1) x = vec2(child->Rotation * vec3(1, 0, 0)), y = vec2(child->Rotation * vec3(0, 1, 0));
        r.World.X = (e.World.X * x.x + e.World.Y * x.y) * scale.x;
        r.World.Y = (e.World.X * y.x + e.World.Y * y.y) * scale.y;
        r.World.Center = e.World.At(pivot);
        r.World.Center = r.World.At((vec2(0.5f) - r.Pivot) * r.Size);
        Place(*child);
    }
}
void Canvas::Paint(Object& o, DrawState state) {
    EachGraphic(o, [&](Graphic& c) { c.Draw(state); });
    if (state.Alpha <= 0.003f) return;
    for (Object* child : o.Children())
        if (Shows(*child)) Paint(*child, state);
}
void Canvas::Build(float seconds) {
    m_seconds = seconds;
    Owner().Rect->Size = Size;
    Owner().Rect->World = {};
    Place(Owner());
    Brush->Begin();
    Paint(Owner(), {*Brush, *Letters, {}, 1});
}

static bool Contains(const Rect& r, vec2 p) {
    vec2 d = p - r.World.Center;
    float det = r.World.X.x * r.World.Y.y - r.World.X.y * r.World.Y.x;
    vec2 local{(d.x * r.World.Y.y - d.y * r.World.Y.x) / det, (d.y * r.World.X.x - d.x * r.World.X.y) / det};
    return std::abs(local.x) <= r.Size.x / 2 && std::abs(local.y) <= r.Size.y / 2;
}
static void FindButton(Object& o, vec2 at, Button*& found) { // the last one drawn lies on top
    if (!Shows(o)) return;
    if (auto* button = o.Get<Button>(); button && button->interactable && Contains(*o.Rect, at)) found = button;
    for (Object* child : o.Children()) FindButton(*child, at, found);
}
bool Canvas::Pointer(vec2 screen, int phase) {
    vec2 at = ToCanvas(screen);
    if (phase == 0) {
        Button* found = nullptr;
        FindButton(Owner(), at, found);
        m_pressed = found;
    }
    Button* button = m_pressed.Get();
    if (!button) return false;
    bool inside = Contains(button->Area(), at), clicked = phase == 2 && inside;
    button->Down = phase != 2 && inside;
    if (phase == 2) m_pressed = nullptr;
    if (clicked) button->onClick.Raise();
    return true;
}

void RawImage::Draw(DrawState& state) {
    state.Paint.DrawPicture(texture, uv, radius, Area().World, Area().Size, color, state.Alpha, state.Mask);
}
void Image::Draw(DrawState& state) {
    if (!Shown || ShownName != sprite) Shown = state.Paint.FindSprite(sprite), ShownName = sprite;
    vec2 size = Area().Size;
    if (Shown->IsIcon && keepAspect) size = Shown->Size * std::min(size.x / Shown->Size.x, size.y / Shown->Size.y);
    state.Paint.Draw(*Shown, Area().World, size, color, state.Alpha, state.Mask, fillAmount, fillMethod, outline,
                     outlineColor);
}

const TextLayout& Text::Lay(Fonts& fonts) {
    float width = wrap ? Area().Size.x : 0;
    if (LaidWidth != width || LaidText != text || LaidSize != size) {
        Layout = fonts.Lay(text, {font, size, width});
        LaidWidth = width, LaidText = text, LaidSize = size;
    }
    return Layout;
}
vec2 Text::Preferred(Fonts& fonts) { return Lay(fonts).Size; }

void Text::Draw(DrawState& state) {
    auto& layout = Lay(state.Letters);
    if (layout.Glyphs.empty()) return;
    const Frame2& w = Area().World;
    float shrink = fit && !wrap ? std::min(1.f, Area().Size.x / std::max(layout.Size.x, 1.f)) : 1;
    float slant = state.Letters.Slant(font);
    float first = -0.357f * size + (layout.Lines.size() - 1) * layout.LineHeight / 2;
    Quad q;
    q.ClipBox = {state.Mask.Center.x, state.Mask.Center.y, state.Mask.Half.x, state.Mask.Half.y};
    auto pass = [&](float grow, vec2 shift, bool ink) {
        size_t line = 0;
        for (size_t i = 0; i < layout.Glyphs.size(); ++i) {
            while (line + 1 < layout.Lines.size() && i >= layout.Lines[line].first) ++line;
            float room = Area().Size.x / shrink - layout.Lines[line].second;
            float left = -Area().Size.x / shrink / 2 + (align == Align::Left ? 0 : align == Align::Center ? room / 2 : room);
            const PlacedGlyph& g = layout.Glyphs[i];
            vec2 at = vec2(left, first) + g.At;
            if (g.Icon) {
                if (!ink) continue;
                float h = g.Size * 1.15f, wide = h * g.Icon->Size.x / g.Icon->Size.y;
                Frame2 f{w.At((at + vec2(wide, h) * 0.5f) * shrink), w.X * shrink, w.Y * shrink};
                state.Paint.Draw(*g.Icon, f, {wide, h}, g.Ink, state.Alpha, state.Mask);
                continue;
            }
            if (g.Shape->Range == 0) continue;
            vec2 low = g.Shape->Min * g.Size, high = g.Shape->Max * g.Size, mid = (low + high) * 0.5f;
            at += mid + vec2(mid.y * slant, 0) + shift;
            vec2 center = w.At(at * shrink);
            vec2 x = w.X * shrink, y = (w.Y + w.X * slant) * shrink;
            q.Axes = {x.x, x.y, y.x, y.y};
            q.Box = {center.x, center.y, (high.x - low.x) / 2, (high.y - low.y) / 2};
            q.Uv = g.Shape->Uv;
            q.More = {1, g.Shape->Range * g.Size, grow, 0};
            q.Fx = {1, 0, state.Mask.Radius, 0};
            if (ink) {
                Color top = g.Colored ? g.Ink.Faded(color.A / 255.f) : color, bottom = top;
                if (color2.A && !g.Colored) { // one gradient from the capitals' top to the base line
                    Color full = top, deep = color2;
                    top = Mix(deep, full, std::clamp(high.y / (0.72f * g.Size), 0.f, 1.f));
                    bottom = Mix(deep, full, std::clamp(low.y / (0.72f * g.Size), 0.f, 1.f));
                }
                q.Top = top.Faded(state.Alpha), q.Bottom = bottom.Faded(state.Alpha);
            } else q.Top = q.Bottom = q.Border = outlineColor.Faded(state.Alpha * color.A / 255.f);
            state.Paint.Push(q);
        }
    };
    if (shadow > 0) pass(std::max(outline, 0.01f), {0, -shadow}, false);
    if (outline > 0) pass(outline, {0, 0}, false);
    pass(0, {0, 0}, true);
}
} // namespace engine
