#include "client/effects/outlines.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"
#include "engine/render/globals.h"

namespace client {

using namespace engine;
using glm::vec4;

COMPONENT(Outline, Component, m_OutlineMaterial, m_ComputeShader, m_OutlineAsset)
COMPONENT(OutlineSoft, Component, m_Renderer)

// --- Edges

void Outline::SetLines(std::vector<Line> lines) {
    m_lines = std::move(lines);
    if (IsLive()) Prepare();
}
void Outline::OnEnable() {
    if (m_lines.empty() && m_OutlineAsset.IsSet())
        m_lines = Load<OutlineObject>(m_OutlineAsset).OutlineInfo.commonLines;
    Prepare();
    RenderPipelineManagerExtensions::OnRenderToonOutlineEnd.Add(
        [this](CommandBuffer& out, const RenderView& view) { Record(out, view); }, this);
}
void Outline::OnDisable() {
    RenderPipelineManagerExtensions::OnRenderToonOutlineEnd.RemoveOwner(this);
    for (ComputeBuffer* each : {&m_VerticesBuffer, &m_NormalsBuffer, &m_VertRemappingBuffer, &m_LineBuffer,
                                &m_TempBuffer, &m_TrianglesBuffer})
        each->Release();
}
void Outline::Prepare() {
    m_GroupCount = m_ComputeShader.Groups(m_lines.size());
    const uint32_t count = m_GroupCount * m_ComputeShader.ThreadCount;
    m_VerticesBuffer = m_NormalsBuffer = {count, sizeof(glm::vec3)};
    m_VertRemappingBuffer = {count, sizeof(int32_t)};
    m_LineBuffer = {count, LineBytes};
    m_TempBuffer = {count, ScratchBytes};
    m_TrianglesBuffer = {6 * count, sizeof(vec4)};
}
void Outline::Record(CommandBuffer& out, const RenderView& view) {
    static const PropertyId mvp = Property("_MVP"), back = Property("_VP_I");
    if (m_lines.empty()) return;
    out.SetGlobal(mvp, view.ViewProjection * Owner().World());
    out.SetGlobal(back, glm::inverse(view.ViewProjection));
    out.Commands.push_back(Cmd::Dispatch{"CheckEdge", m_GroupCount});
    out.Commands.push_back(Cmd::Procedural{uint32_t(2 * m_lines.size())});
}

// --- Soft outlines

void OutlineSoft::OnAwake() {
    if (!m_Renderer) m_Renderer = Owner().Get<Renderer>();
    if (m_Renderer) m_Renderer->OwnMaterial().DisableKeyword(Keyword);
}
void OutlineSoft::OnVisible(bool isVisible) {
    if (!m_Renderer) return;
    if (isVisible)
        ToonOutlineMaskPass::RegisterSoftOutlineRender(*m_Renderer);
    else
        ToonOutlineMaskPass::UnregisterSoftOutlineRender(*m_Renderer);
}

void ToonOutlineMaskPass::RegisterSoftOutlineRender(Renderer& renderer) {
    std::erase_if(s_arrRenders, [](auto& each) { return !each; });
    if (std::ranges::find(s_arrRenders, &renderer, &Ref<Renderer>::Get) != s_arrRenders.end()) return;
    s_arrRenders.push_back(&renderer);
    renderer.OwnMaterial().EnableKeyword(OutlineSoft::Keyword);
}
void ToonOutlineMaskPass::UnregisterSoftOutlineRender(Renderer& renderer) {
    if (std::erase_if(s_arrRenders, [&](auto& each) { return each == &renderer; }))
        renderer.OwnMaterial().DisableKeyword(OutlineSoft::Keyword);
}

// Gaussian blur along one axis. "_BlurSize": texels between samples.
static constexpr const char* Blur = R"(
uniform sampler2D _MainTex; uniform vec4 _BlurSize;
void main() {
    vec2 at = vLocal.xy * .5 + .5, by = _BlurSize.xy / vec2(textureSize(_MainTex, 0));
    oColor = texture(_MainTex, at) * .4;
    for (int i = 1; i <= 2; ++i)
        oColor += (texture(_MainTex, at + by * float(i)) + texture(_MainTex, at - by * float(i))) * (i == 1 ? .2 : .1);
})";

ToonOutlineMaskPass::ToonOutlineMaskPass() {
    When = Stage::AfterOpaques;
    Name = "Toon Outline Mask Pass";
    HasOwnTarget = true;
}
void ToonOutlineMaskPass::SetUp(CommandBuffer&, const RenderView&) {
    const TextureSettings small{.Width = OutlineMaskWidth, .Height = OutlineMaskHeight, .Depth = true};
    EnsureTexture(m_mask, small);
    EnsureTexture(m_blurred, small);
}
void ToonOutlineMaskPass::Execute(CommandBuffer& out, const RenderView& view) {
    static const PropertyId blurSize = Property("_BlurSize"), mask = Property("_ToonOutlineMask");
    if (s_arrRenders.empty() || (view.Of && view.Of->role == CameraRole::Overlay)) return;
    if (!FindShader("GaussianBlur")) {
        AddProgram("gaussian blur", Blur, "#define FULL\n");
        const PassState whole{.Depth = Compare::Always, .DepthWrite = false, .Sides = Cull::None};
        AddShader(
            {.Name = "GaussianBlur", .Passes = {{"ToonRender", "gaussian blur", whole}}, .Properties = {blurSize}});
    }
    static Material across("GaussianBlur"), up("GaussianBlur");
    across.Values.Set(blurSize, vec4(2, 0, 0, 0));
    up.Values.Set(blurSize, vec4(0, 2, 0, 0));
    out.SetTarget({m_mask.get(), OutlineMaskWidth, OutlineMaskHeight, true, true, vec4(0, 0, 0, 1), {0, 0, 1, 1}});
    m_list.Clear();
    for (const auto& each : s_arrRenders)
        if (each && each->IsLive()) each->Collect(m_list);
    for (const DrawItem& item : m_list.Items) {
        const InstanceData* from = item.From ? item.From : &m_list.Instances[item.First];
        out.Draw(*item.Geometry, *item.Look, std::span(from, item.Count));
    }
    out.Blit(*m_mask, m_blurred.get(), across);
    out.Blit(*m_blurred, m_mask.get(), up);
    out.SetGlobal(mask, m_mask.get());
}

} // namespace client
