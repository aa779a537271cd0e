#include "engine/ui/painter.h"

#include <algorithm>
#include <glm/common.hpp>

namespace engine {

// --- The list of quads

void Painter::Begin() {
    m_atlas.NextFrame();
    m_quads.clear();
    m_special.clear();
    m_layers.clear();
    m_batches.clear();
    m_masks.clear();
    m_material = nullptr;
    m_mask = 0;
    Lean = 0;
    AddsLight = false;
}

int Painter::AddMask(const PictureMask& mask) {
    m_masks.push_back(mask);
    return int(m_masks.size());
}

void Painter::BeginLayer(int order) {
    if (!m_layers.empty()) m_layers.back().End = uint32_t(m_quads.size());
    m_layers.push_back({order, uint32_t(m_quads.size()), 0});
}

void Painter::End() {
    if (!m_layers.empty()) m_layers.back().End = uint32_t(m_quads.size());
    auto before = [](const Layer& a, const Layer& b) { return a.Order < b.Order; };
    if (!std::is_sorted(m_layers.begin(), m_layers.end(), before)) SortLayers();
    FindBatches();
}

void Painter::SortLayers() {
    // Insertion sort: stable, and without allocations.
    for (size_t i = 1; i < m_layers.size(); ++i)
        for (size_t k = i; k > 0 && m_layers[k].Order < m_layers[k - 1].Order; --k)
            std::swap(m_layers[k], m_layers[k - 1]);
    m_sorted.clear();
    m_sortedSpecial.clear();
    for (const Layer& layer : m_layers) {
        int moved = int(m_sorted.size()) - int(layer.First);
        m_sorted.insert(m_sorted.end(), m_quads.begin() + layer.First, m_quads.begin() + layer.End);
        auto isBefore = [](const Special& special, uint32_t quad) { return special.Quad < quad; };
        auto special = std::lower_bound(m_special.begin(), m_special.end(), layer.First, isBefore);
        for (; special != m_special.end() && special->Quad < layer.End; ++special) {
            m_sortedSpecial.push_back(*special);
            m_sortedSpecial.back().Quad = uint32_t(int(special->Quad) + moved);
        }
    }
    m_quads.swap(m_sorted);
    m_special.swap(m_sortedSpecial);
}

// Splits the quads into draw calls. Those with the same material, mask and up to four textures share one.
void Painter::FindBatches() {
    QuadBatch batch;
    auto startAt = [&](uint32_t quad, const Material* look, int mask) {
        batch.Count = quad - batch.First;
        if (batch.Count > 0) m_batches.push_back(batch);
        batch = {quad, 0, {}, look, mask};
    };
    uint32_t next = 0; // the first quad not looked at
    for (const Special& special : m_special) {
        if (special.Quad > next && (batch.Look || batch.Mask)) startAt(next, nullptr, 0);
        if (special.Look != batch.Look || special.Mask != batch.Mask) startAt(special.Quad, special.Look, special.Mask);
        next = special.Quad + 1;
        if (!special.Picture) continue;
        auto slot = std::find(batch.Pictures.begin(), batch.Pictures.end(), special.Picture);
        if (slot == batch.Pictures.end()) slot = std::find(batch.Pictures.begin(), batch.Pictures.end(), nullptr);
        if (slot == batch.Pictures.end()) {
            startAt(special.Quad, special.Look, special.Mask);
            slot = batch.Pictures.begin();
        }
        *slot = special.Picture;
        m_quads[special.Quad].More.x += 8 * float(slot - batch.Pictures.begin());
    }
    if ((batch.Look || batch.Mask) && next < m_quads.size()) startAt(next, nullptr, 0);
    startAt(uint32_t(m_quads.size()), nullptr, 0);
}

void Painter::Push(const Quad& quad, const Texture* picture) {
    // Culls quads outside their clip rectangle, so that long lists cost only their visible part.
    float reach = quad.Box.z + quad.Box.w + quad.Fx.w;
    float awayX = std::abs(quad.Box.x - quad.ClipBox.x), awayY = std::abs(quad.Box.y - quad.ClipBox.y);
    if (awayX >= quad.ClipBox.z + reach || awayY >= quad.ClipBox.w + reach) return;
    if (picture || m_material || m_mask) m_special.push_back({uint32_t(m_quads.size()), picture, m_material, m_mask});
    m_quads.push_back(quad);
}

// --- Images

namespace {

struct Layout { // position of a layer within the image's rectangle
    vec2 Middle{0}, Half{0};
};

Layout BoxIn(const SpriteLayer& layer, vec2 size) {
    const vec4& inset = layer.Inset;
    return {vec2(inset.x - inset.z, inset.w - inset.y) * 0.5f,
            (size - vec2(inset.x + inset.z, inset.y + inset.w)) * 0.5f};
}

Layout ShapeIn(const Shape& shape, vec2 scale, vec2 size) {
    vec2 low = shape.Low * scale, high = shape.High * scale;
    return {{(low.x + high.x - size.x) / 2, (size.y - low.y - high.y) / 2}, (high - low) * 0.5f};
}

vec4 TexelsOf(const Shape& shape) {
    return vec4(shape.X, shape.Y, shape.X + shape.High.x - shape.Low.x, shape.Y + shape.High.y - shape.Low.y);
}

} // namespace

void Painter::Place(Quad& quad, const Frame2& at, vec2 middle, vec2 half) const {
    vec2 center = at.At(middle);
    quad.Axes = {at.X.x, at.X.y, at.Y.x, at.Y.y};
    quad.Box = {center.x, center.y, half.x, half.y};
}

void Painter::Draw(const Sprite& sprite, const Frame2& at, vec2 size, Color tint, float alpha, const Clip& clip,
                   float amount, Fill method, float outline, Color outlineColor) {
    if (sprite.Texture)
        return DrawPicture(sprite.Texture.get(), sprite.Uv, 0, at, size, tint, alpha, clip, amount, method);
    Quad quad;
    quad.Fx = {std::clamp(amount, 0.f, 1.f), float(method), 0, 0};
    Cut(quad, clip);
    vec2 scale = sprite.IsIcon ? size / sprite.Size : vec2(1);
    float least = std::min(scale.x, scale.y);
    if (outline > 0) {                 // drawn below all layers
        constexpr float Clear = 0.75f; // outlines end this far before the edge of the distance field, which is square
        quad.Top = quad.Bottom = quad.Border = outlineColor.Faded(alpha);
        for (const SpriteLayer& layer : sprite.Layers) {
            if (!layer.Picture || !m_atlas.Use(*layer.Picture)) continue;
            Layout place = ShapeIn(*layer.Picture, scale, size);
            Place(quad, at, place.Middle, place.Half);
            quad.Uv = TexelsOf(*layer.Picture);
            const float reach = layer.Picture->Range * least;
            quad.More = {float(QuadKind::Shape), 2 * reach, std::min(outline, reach - Clear), 0};
            Push(quad);
        }
    }
    for (const SpriteLayer& layer : sprite.Layers) {
        if (layer.Picture) {
            if (!m_atlas.Use(*layer.Picture)) continue;
            Layout place = ShapeIn(*layer.Picture, scale, size);
            Place(quad, at, place.Middle, place.Half);
            quad.Uv = TexelsOf(*layer.Picture);
            quad.More = {float(QuadKind::Shape), 2 * layer.Picture->Range * least, layer.Border, 0};
        } else {
            Layout place = BoxIn(layer, size);
            if (place.Half.x <= 0 || place.Half.y <= 0) continue;
            float maxRadius = std::min(place.Half.x, place.Half.y);
            Place(quad, at, place.Middle + vec2(Lean / 2, 0), place.Half);
            quad.Uv = glm::clamp(layer.Radius, -maxRadius, maxRadius);
            quad.More = {float(layer.Kind), layer.Period, layer.Border, layer.Skew + Lean / size.y};
        }
        if (layer.Glow) quad.More.x += 4;
        quad.Fx.w = layer.Soft;
        quad.Top = (layer.Tint ? layer.Top * tint : layer.Top).Faded(alpha);
        quad.Bottom = (layer.Tint ? layer.Bottom * tint : layer.Bottom).Faded(alpha);
        quad.Border = (layer.Tint ? layer.Edge * tint : layer.Edge).Faded(alpha);
        Push(quad);
    }
}

void Painter::DrawPicture(const Texture* picture, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint,
                          float alpha, const Clip& clip, float amount, Fill method) {
    if (!picture) return;
    Quad quad;
    Place(quad, at, vec2(Lean / 2, 0), size * 0.5f);
    quad.Uv = uv;
    quad.More = {float(QuadKind::Picture) + (AddsLight ? 4.f : 0.f), radius, 0, Lean / size.y};
    quad.Fx = {std::clamp(amount, 0.f, 1.f), float(method), 0, 0};
    Cut(quad, clip);
    quad.Top = quad.Bottom = tint.Faded(alpha);
    quad.Border = {0, 0, 0, 0};
    Push(quad, picture);
}

void Painter::DrawPicture(std::string_view name, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint,
                          float alpha, const Clip& clip) {
    DrawPicture(Sprites::Get(name).Texture.get(), uv, radius, at, size, tint, alpha, clip);
}

void Painter::DrawGlyph(Shape& shape, const Frame2& at, vec2 base, float size, float grow, Color top, Color bottom,
                        const Clip& clip) {
    if (!m_atlas.Use(shape)) return;
    vec2 low = vec2(shape.Low.x, -shape.High.y) * size, high = vec2(shape.High.x, -shape.Low.y) * size;
    Quad quad;
    Place(quad, at, base + (low + high) * 0.5f, (high - low) * 0.5f);
    quad.Uv = TexelsOf(shape);
    quad.More = {float(QuadKind::Shape), 2 * shape.Range * size, grow, 0};
    quad.Fx = {1, 0, 0, 0};
    Cut(quad, clip);
    quad.Top = top;
    quad.Bottom = bottom;
    quad.Border = top;
    Push(quad);
}

} // namespace engine
