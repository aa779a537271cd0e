#include "engine/render/scene_passes.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/render/camera.h"
#include "engine/render/globals.h"
#include "engine/render/pipeline.h"

namespace engine {
namespace {
using glm::mat4, glm::vec3, glm::vec4;

// What the sun sees. The characters' strokes need to know what stands still, so that part is drawn first.
constexpr int StillTo = 2001;

struct ShadowPass final : RenderPass {
    ShadowPass() {
        When = Stage::AfterShadows;
        Name = "shadows";
        HasOwnTarget = true;
    }
    void SetUp(CommandBuffer&, const RenderView& view) override {
        EnsureTexture(Map, {view.ShadowMapSize, view.ShadowMapSize, TextureFormat::ShadowMap});
    }
    void Configure(CommandBuffer& out, const RenderView&) override {
        out.SetTarget({Map.get(), Map->Width(), Map->Height(), true, true, vec4(1), {0, 0, 1, 1}});
    }
    void Execute(CommandBuffer& out, const RenderView& view) override {
        const mat4 seen = SunView(view);
        out.SetGlobal(GlobalIds::ShadowViewProjection, seen);
        out.SetView(seen);
        Visible.Fill(view.Lists, {.ViewProjection = seen, .Layers = view.Layers, .IsShadow = true}, out);
        Visible.Draw(out, {.Tag = Tags::Shadow, .QueueTo = TransparentFrom});
        out.SetGlobal(GlobalIds::ShadowMap, Map.get());
        out.SetView(view.ViewProjection);
    }
    void Dispose() override { Map = nullptr; }
    static mat4 SunView(const RenderView& view) {
        const vec3 sun = view.Sun;
        const float far = view.ShadowDistance, texel = 2 * far / float(view.ShadowMapSize);
        const mat4 turn = glm::lookAtLH(vec3(0), -sun, std::abs(sun.y) > .999f ? vec3(0, 0, 1) : vec3(0, 1, 0));
        vec3 middle(turn * vec4(view.Target, 1));
        // In whole texels, so that edges stand still while the camera moves.
        middle.x = std::floor(middle.x / texel) * texel;
        middle.y = std::floor(middle.y / texel) * texel;
        return glm::orthoLH_NO(middle.x - far, middle.x + far, middle.y - far, middle.y + far, middle.z - 2 * far - 20,
                               middle.z + 2 * far + 20) *
               turn;
    }
    VisibleList Visible;
    TexturePtr Map;
};

struct DrawPass final : RenderPass {
    DrawPass(const char* name, Stage when, DrawFilter filter) : Filter(filter) {
        Name = name;
        When = when;
    }
    void Execute(CommandBuffer& out, const RenderView& view) override { view.Draw(out, Filter); }
    DrawFilter Filter;
};

struct SkyPass final : RenderPass {
    SkyPass() { Name = "sky"; }
    void Execute(CommandBuffer& out, const RenderView&) override {
        static const int program = FindProgram("sky");
        out.DrawFullScreen(program, {.DepthWrite = false, .Sides = Cull::None});
    }
};

struct SceneFeature final : RenderFeature {
    explicit SceneFeature(const Pipeline& pipeline) : Owner(pipeline) {}
    void AddPasses(PassQueue& queue, const RenderView& view) override {
        if (Owner.Settings.MainLightShadows && view.ShadowDistance > 0) queue.Add(Shadows);
        queue.Add(Still);
        if (Owner.Settings.Occlusion) queue.Add(Strokes);
        queue.Add(Moving);
        if (view.HasSky) queue.Add(Sky);
        if (Owner.Settings.Outlines && view.HasOutlines) queue.Add(Outlines);
        queue.Add(Transparent);
    }
    void Dispose() override { Shadows.Dispose(); }
    const Pipeline& Owner;
    ShadowPass Shadows;
    DrawPass Still{"still", Stage::BeforeOpaques, {.QueueTo = StillTo}};
    DrawPass Strokes{"strokes", Stage::BeforeOpaques, {.Tag = Tags::Occlusion, .QueueTo = TransparentFrom}};
    DrawPass Moving{"moving", Stage::BeforeOpaques, {.QueueFrom = StillTo, .QueueTo = TransparentFrom}};
    SkyPass Sky;
    DrawPass Outlines{"outlines", Stage::AfterOpaques, {.Tag = Tags::Outline, .QueueTo = TransparentFrom}};
    DrawPass Transparent{"transparent", Stage::BeforeTransparents, {.QueueFrom = TransparentFrom}};
};

} // namespace

std::unique_ptr<RenderFeature> MakeSceneFeature(const Pipeline& pipeline) {
    return std::make_unique<SceneFeature>(pipeline);
}

void PassQueue::Add(RenderPass& pass) {
    auto after =
        std::find_if(m_passes.begin(), m_passes.end(), [&](RenderPass* each) { return each->When > pass.When; });
    m_passes.insert(after, &pass);
}
void PassQueue::Run(CommandBuffer& out, const RenderView& view) {
    bool isBegun = false, isOnTarget = false;
    for (RenderPass* pass : m_passes) {
        const bool isBefore = pass->When == Stage::AfterShadows && pass->HasOwnTarget;
        if (!isOnTarget && !isBefore) {
            out.SetTarget(isBegun ? view.Again() : view.Begin);
            isBegun = isOnTarget = true;
        }
        out.Begin(pass->Name);
        pass->SetUp(out, view);
        pass->Configure(out, view);
        pass->Execute(out, view);
        pass->CleanUp(out, view);
        if (pass->HasOwnTarget) isOnTarget = false;
    }
    if (!isBegun) out.SetTarget(view.Begin);
}

} // namespace engine
