#include "engine/render/scene_passes.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/render/camera.h"
#include "engine/render/globals.h"
#include "engine/render/pipeline.h"

namespace engine {

using glm::mat4, glm::vec3, glm::vec4;

ShadowPass::ShadowPass() {
    When = Stage::AfterShadows;
    Name = "shadows";
    HasOwnTarget = true;
}
void ShadowPass::SetUp(CommandBuffer&, const RenderView& view) {
    const int side = view.ShadowMapSize;
    EnsureTexture(Map, {Width ? Width : side, Height ? Height : side, TextureFormat::ShadowMap});
}
void ShadowPass::Configure(CommandBuffer& out, const RenderView&) {
    out.SetTarget({Map.get(), Map->Width(), Map->Height(), true, true, vec4(1), {0, 0, 1, 1}});
}
static mat4 SunView(const RenderView& view) {
    const vec3 sun = view.Sun;
    const float far = view.ShadowDistance, texel = 2 * far / float(view.ShadowMapSize);
    const mat4 turn = glm::lookAtLH(vec3(0), -sun, std::abs(sun.y) > .999f ? vec3(0, 0, 1) : vec3(0, 1, 0));
    vec3 middle(turn * vec4(view.Target, 1));
    // Snaps to whole texels, so that shadow edges don't flicker while the camera moves.
    middle.x = std::floor(middle.x / texel) * texel;
    middle.y = std::floor(middle.y / texel) * texel;
    return glm::orthoLH_NO(middle.x - far, middle.x + far, middle.y - far, middle.y + far, middle.z - 2 * far - 20,
                           middle.z + 2 * far + 20) *
           turn;
}
void ShadowPass::Execute(CommandBuffer& out, const RenderView& view) {
    Seen = Rig ? *Rig : SunView(view);
    out.SetGlobal(GlobalIds::ShadowViewProjection, Seen);
    out.SetView(Seen);
    m_visible.Fill(view.Lists, {.ViewProjection = Seen, .Layers = view.Layers, .IsShadow = true}, out);
    m_visible.Draw(out, {.Tag = Tags::Shadow, .QueueTo = TransparentFrom});
    out.SetGlobal(GlobalIds::ShadowMap, Map.get());
    out.SetView(view.ViewProjection);
}

void SkyPass::Execute(CommandBuffer& out, const RenderView&) {
    static const int program = FindProgram("sky");
    out.DrawFullScreen(program, {.DepthWrite = false, .Sides = Cull::None});
}

void SceneFeature::AddPasses(PassQueue& queue, const RenderView& view) {
    if (Owner.Settings.MainLightShadows && view.ShadowDistance > 0) queue.Add(Shadows);
    queue.Add(Static);
    if (Owner.Settings.Occlusion) queue.Add(Strokes);
    queue.Add(Moving);
    if (Owner.Settings.Occlusion) queue.Add(FoundStrokes);
    queue.Add(Rest);
    if (view.HasSky) queue.Add(Sky);
    if (Owner.Settings.Outlines && view.HasOutlines) queue.Add(Outlines);
    queue.Add(Transparent);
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
            out.SetTarget(isBegun ? view.WithoutClearing() : view.Begin);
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
