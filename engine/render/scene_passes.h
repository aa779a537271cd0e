#pragma once
#include <optional>

#include "engine/render/pass.h"

namespace engine {

class Pipeline;

// What the sun sees, or the camera of a shadow rig.
struct ShadowPass : RenderPass {
    ShadowPass();
    void SetUp(CommandBuffer& out, const RenderView& view) override;
    void Configure(CommandBuffer& out, const RenderView& view) override;
    void Execute(CommandBuffer& out, const RenderView& view) override;
    void Dispose() override { Map = nullptr; }
    std::optional<glm::mat4> Rig; // its view and projection
    int Width = 0, Height = 0;    // 0: as the view asks for
    TexturePtr Map;
    glm::mat4 Seen{1}; // from where they were seen last

  private:
    VisibleList m_visible;
};

// Everything of one kind.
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

// Draws the scene as the game wants it without further features: shadows, what stands still, strokes for those whom it
// hides, what moves, the sky, outlines, and what is seen through. A feature that chooses among these derives from it.
struct SceneFeature : RenderFeature {
    // The characters' strokes need to know what stands still, so that part is drawn first.
    static constexpr int StillTo = 2001;
    // Those whom roofs don't hide either come after the roofs.
    static constexpr int FoundFrom = 2005;

    explicit SceneFeature(const Pipeline& pipeline) : Owner(pipeline) {}
    void AddPasses(PassQueue& queue, const RenderView& view) override;
    void Dispose() override { Shadows.Dispose(); }

    const Pipeline& Owner;
    ShadowPass Shadows;
    DrawPass Still{"still", Stage::BeforeOpaques, {.QueueTo = StillTo}};
    DrawPass Strokes{"strokes", Stage::BeforeOpaques, {.Tag = Tags::Occlusion, .QueueTo = TransparentFrom}};
    DrawPass Moving{"moving", Stage::BeforeOpaques, {.QueueFrom = StillTo, .QueueTo = FoundFrom}};
    DrawPass FoundStrokes{"strokes over roofs",
                          Stage::BeforeOpaques,
                          {.Tag = Tags::Occlusion, .QueueFrom = FoundFrom, .QueueTo = TransparentFrom}};
    DrawPass Rest{"rest", Stage::BeforeOpaques, {.QueueFrom = FoundFrom, .QueueTo = TransparentFrom}};
    SkyPass Sky;
    DrawPass Outlines{"outlines", Stage::AfterOpaques, {.Tag = Tags::Outline, .QueueTo = TransparentFrom}};
    DrawPass Transparent{"transparent", Stage::BeforeTransparents, {.QueueFrom = TransparentFrom}};
};

} // namespace engine
