#pragma once
#include <array>
#include <span>

#include "engine/ui/atlas.h"
#include "engine/ui/sprite.h"

// The interface's draw list for the current frame: rendered by InterfaceDrawer, inspected by tests. Graphics with
// custom drawing add to it in Draw():
//     state.Paint.Draw(Sprites::Get("MapFoe"), place, vec2(13), color, state.Alpha, state.Mask);
namespace engine {
class Material;

// Clips to the opaque part of a picture. The area outside the picture is hidden, too.
struct PictureMask {
    const Texture* Picture = nullptr;
    vec4 Uv{0, 0, 1, 1};
    Frame2 At;
    vec2 Size{100};
    float MinAlpha = 0;      // alpha threshold: below it the picture hides everything
    vec2 Offset{0};          // scrolls the picture, as a fraction of its size; it repeats
    bool CutsInside = false; // inverted: shows only where the picture is transparent
    int Around = 0;          // number of an enclosing mask that also applies; 0: none. Only the two innermost are used.
};

struct QuadBatch { // one draw call
    uint32_t First = 0, Count = 0;
    std::array<const Texture*, 4> Pictures{};
    const Material* Look = nullptr; // null: default shader
    int Mask = 0;
};

class Painter {
  public:
    // Draws a sprite, partly filled and tinted. An outline surrounds all its layers together.
    void Draw(const Sprite& sprite, const Frame2& at, vec2 size, Color tint, float alpha, const Clip& clip,
              float amount = 1, Fill method = Fill::All, float outline = 0, Color outlineColor = {});
    void DrawPicture(const Texture* picture, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint,
                     float alpha, const Clip& clip, float amount = 1, Fill method = Fill::All);
    void DrawPicture(std::string_view name, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint, float alpha,
                     const Clip& clip);
    // size: scale of the glyph. grow: width of an outline to draw instead of the glyph; 0: the glyph itself.
    void DrawGlyph(Shape& shape, const Frame2& at, vec2 base, float size, float grow, Color top, Color bottom,
                   const Clip& clip);

    // Material for the following calls; null: default. It must exist until the frame is drawn.
    void SetMaterial(const Material* material) { m_material = material; }
    // Returns a number for Clip::Picture, valid for this frame. Each mask in use costs a draw call.
    int AddMask(const PictureMask& mask);
    const PictureMask& Mask(int number) const { return m_masks[size_t(number - 1)]; }
    bool AddsLight = false; // additive blending for the following pictures
    float Lean = 0;         // skew of the following images: horizontal offset of the top edge

    void Begin();
    void BeginLayer(int order); // the following quads are drawn above all layers with a lower order
    void End();                 // sorts the layers and builds the batches

    std::span<const Quad> Quads() const { return m_quads; }
    std::span<const QuadBatch> Batches() const { return m_batches; }
    Atlas& Glyphs() { return m_atlas; }

  private:
    struct Layer {
        int Order;
        uint32_t First, End;
    };
    struct Special { // a quad that needs more state than its own data
        uint32_t Quad;
        const Texture* Picture;
        const Material* Look;
        int Mask;
    };
    void Push(const Quad& quad, const Texture* picture = nullptr);
    void Place(Quad& quad, const Frame2& at, vec2 middle, vec2 half) const;
    void Cut(Quad& quad, const Clip& clip) {
        quad.SetClip(clip);
        m_mask = clip.Picture;
    }
    void SortLayers();
    void FindBatches();

    std::vector<Quad> m_quads, m_sorted;
    std::vector<Special> m_special, m_sortedSpecial;
    std::vector<Layer> m_layers;
    std::vector<QuadBatch> m_batches;
    std::vector<PictureMask> m_masks;
    int m_mask = 0; // for the following quads
    const Material* m_material = nullptr;
    Atlas m_atlas;
};

} // namespace engine
