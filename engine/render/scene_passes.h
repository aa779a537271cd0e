#pragma once
#include <optional>

#include "engine/render/pass.h"

namespace engine {

class Pipeline;

// Renders the shadow map, as seen from the sun or from a given rig.
struct ShadowPass : RenderPass {
    ShadowPass();
    void SetUp(CommandBuffer& out, const RenderView& view) override;
    void Configure(CommandBuffer& out, const RenderView& view) override;
    void Execute(CommandBuffer& out, const RenderView& view) override;
    void Dispose() override { Map = nullptr; }
    std::optional<glm::mat4> Rig; // view and projection; unset: derived from the sun
    int Width = 0, Height = 0;    // 0: the view's ShadowMapSize
    TexturePtr Map;
    glm::mat4 Seen{1}; // the matrix of the current shadow map

  private:
    VisibleList m_visible;
};

// Draws all visible items that match a filter.
struct DrawPass : RenderPass {
    DrawPass(const char* name, Stage when, DrawFilter filter) : Filter(filter) {
        Name = name;
        When = when;
    }
    void Execute(CommandBuffer& out, const RenderView& view) override { view.Draw(out, Filter); }
    DrawFilter Filter;
};
struct SkyPass : RenderPass {
    SkyPass() { Name = "sky"; }
    void Execute(CommandBuffer& out, const RenderView& view) override;
};

// The standard passes of the 3D scene: shadows, static objects, silhouettes of hidden characters, moving objects, sky,
// outlines, transparent objects. A feature that selects other passes derives from it.
struct SceneFeature : RenderFeature {
    // First render queue after those of static objects, which are drawn first, since silhouettes need their depth.
    static constexpr int StaticTo = 2001;
    // Render queue from which characters have silhouettes over roofs, too. They are drawn after the roofs.
    static constexpr int FoundFrom = 2005;

    explicit SceneFeature(const Pipeline& pipeline) : Owner(pipeline) {}
    void AddPasses(PassQueue& queue, const RenderView& view) override;
    void Dispose() override { Shadows.Dispose(); }

    const Pipeline& Owner;
    ShadowPass Shadows;
    DrawPass Static{"still", Stage::BeforeOpaques, {.QueueTo = StaticTo}};
    DrawPass Strokes{"strokes", Stage::BeforeOpaques, {.Tag = Tags::Occlusion, .QueueTo = TransparentFrom}};
    DrawPass Moving{"moving", Stage::BeforeOpaques, {.QueueFrom = StaticTo, .QueueTo = FoundFrom}};
    DrawPass FoundStrokes{"strokes over roofs",
                          Stage::BeforeOpaques,
                          {.Tag = Tags::Occlusion, .QueueFrom = FoundFrom, .QueueTo = TransparentFrom}};
    DrawPass Rest{"rest", Stage::BeforeOpaques, {.QueueFrom = FoundFrom, .QueueTo = TransparentFrom}};
    SkyPass Sky;
    DrawPass Outlines{"outlines", Stage::AfterOpaques, {.Tag = Tags::Outline, .QueueTo = TransparentFrom}};
    DrawPass Transparent{"transparent", Stage::BeforeTransparents, {.QueueFrom = TransparentFrom}};
};

} // namespace engine
