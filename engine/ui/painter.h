#pragma once
#include <array>
#include <span>

#include "engine/ui/atlas.h"
#include "engine/ui/sprite.h"

// The list of what the interface shows in this frame, as plain data: drawn by InterfaceDrawer, read by tests. Graphics
// with a picture of their own making add to it in their Draw():
//     state.Paint.Draw(Sprites::Get("MapFoe"), place, vec2(13), color, state.Alpha, state.Mask);
namespace engine {
class Material;

// Cuts to the dense part of a picture. What lies around the picture is cut away, too.
struct PictureMask {
    const Texture* Picture = nullptr;
    vec4 Uv{0, 0, 1, 1};
    Frame2 At;
    vec2 Size{100};
    float Least = 0;         // thinner parts are cut as if they were clear
    vec2 Offset{0};          // the picture is moved by that part of itself, and repeats
    bool CutsInside = false; // the other way round: only what the picture leaves free shows
    int Around = 0;          // another one that cuts as well; of more than two, the innermost count
};

struct QuadBatch { // one draw
    uint32_t First = 0, Count = 0;
    std::array<const Texture*, 4> Pictures{};
    const Material* Look = nullptr; // null: as the quads say
    int Mask = 0;
};

class Painter {
  public:
    // An image: the sprite, filled and tinted. With an outline, a rim around all its layers together.
    void Draw(const Sprite& sprite, const Frame2& at, vec2 size, Color tint, float alpha, const Clip& clip,
              float amount = 1, Fill method = Fill::All, float outline = 0, Color outlineColor = {});
    void DrawPicture(const Texture* picture, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint,
                     float alpha, const Clip& clip, float amount = 1, Fill method = Fill::All);
    void DrawPicture(std::string_view name, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint, float alpha,
                     const Clip& clip);
    // Size: of a unit of its outline. Grow: an outline of that width in place of the letter.
    void DrawLetter(Shape& shape, const Frame2& at, vec2 base, float size, float grow, Color top, Color bottom,
                    const Clip& clip);

    // What follows is drawn with this material; null: as usual. It must live until the frame is drawn.
    void SetMaterial(const Material* material) { m_material = material; }
    // Gives the number for a Clip, good for this frame. Each mask in use costs a draw; where there is none, nothing.
    int AddMask(const PictureMask& mask);
    const PictureMask& Mask(int number) const { return m_masks[size_t(number - 1)]; }
    bool AddsLight = false; // the pictures that follow
    float Lean = 0;         // of the images that follow: how far the top edge stands to the right of the bottom one

    void Begin();
    void BeginLayer(int order); // what follows is drawn after all layers with a lower order
    void End();                 // puts the layers into their order and finds the batches

    std::span<const Quad> Quads() const { return m_quads; }
    std::span<const QuadBatch> Batches() const { return m_batches; }
    Atlas& Letters() { return m_atlas; }

  private:
    struct Layer {
        int Order;
        uint32_t First, End;
    };
    struct Special { // a quad that isn't only numbers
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
    int m_mask = 0; // of the quads being made
    const Material* m_material = nullptr;
    Atlas m_atlas;
};

} // namespace engine
