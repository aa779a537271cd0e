#include "client/effects/simple_render.h"

#include "client/effects/toon_render_feature.h"
#include "engine/animation/animator.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/light.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"

namespace client {

using namespace engine;
using glm::vec3, glm::vec4;
using namespace RenderPipelineManagerExtensions;

COMPONENT(SimplifiedCopy, Component, m_Skin, m_Animator, m_MeshSimplifyAsset)
COMPONENT(OutlineRenderer, SimplifiedCopy)
COMPONENT(ShadowRenderer, SimplifiedCopy, m_ShadowOffest)
COMPONENT(SimpleRender, SimplifiedCopy, m_RenderOutline, m_RenderShadow)
COMPONENT(ShadowSmooth, Component, m_ComputeShader, m_SmoothMaterial, m_OutFactor, m_InFactor)

static void Forget(const void* owner) {
    for (RenderEvent* event : {&OnRenderToonOutlineBegin, &OnRenderToonOutlineEnd, &OnRenderToonShadow})
        event->RemoveOwner(owner);
}

// --- Copies of characters

void SimplifiedCopy::OnAwake() {
    if (!m_Animator) m_Animator = Owner().Get<Animator>();
}
void SimplifiedCopy::OnEnable() {
    if (!m_Skin) m_Skin = Owner().GetBelow<CharacterModel>();
    if (m_Skin && !m_material) m_material = std::make_unique<Material>(m_Skin->SharedMaterial());
    Subscribe();
}
void SimplifiedCopy::OnDisable() { Forget(this); }
void SimplifiedCopy::OnLateFrame() {
    if (!m_Skin || m_Skin->Owner().IsBelow(Owner())) return; // the character moves with this object
    Owner().SetWorldPosition(m_Skin->Owner().WorldPosition());
    Owner().SetWorldRotation(m_Skin->Owner().WorldRotation());
}

const Mesh* SimplifiedCopy::GetMesh() const {
    if (!m_MeshSimplifyAsset.IsSet() || !Pipeline::Main) return nullptr;
    const std::string& mesh = Load<MeshSimplifyAsset>(m_MeshSimplifyAsset).m_Mesh.Path;
    return mesh.empty() ? nullptr : &Pipeline::Main->GetMesh(mesh);
}
void SimplifiedCopy::Draw(CommandBuffer& out, PassTags tag, vec3 offset) {
    const Mesh* mesh = m_Skin && m_material ? GetMesh() : nullptr;
    if (!mesh) return;
    DrawList pose;
    pose.AddJoints(m_Skin->Joints);
    InstanceData at = InstanceData::At(m_Skin->Owner().World());
    for (int axis = 0; axis < 3; ++axis) at.Row[axis].w += offset[axis];
    at.Fx.w = float(out.Joints.size() / 3);
    at.Base = m_Skin->color;
    at.Outline = m_Skin->outline;
    out.Joints.insert(out.Joints.end(), pose.Joints.begin(), pose.Joints.end());
    out.Draw(*mesh, *m_material, at, tag);
}

void OutlineRenderer::Subscribe() {
    OnRenderToonOutlineBegin.Add([this](CommandBuffer& out, const RenderView&) { Draw(out, Tags::Outline); }, this);
}
void ShadowRenderer::Subscribe() {
    OnRenderToonShadow.Add(
        [this](CommandBuffer& out, const RenderView&) { Draw(out, Tags::Shadow, vec3(m_ShadowOffest)); }, this);
}
void SimpleRender::Subscribe() {
    OnRenderToonOutlineBegin.Add(
        [this](CommandBuffer& out, const RenderView&) {
            if (m_RenderOutline) Draw(out, Tags::Outline);
        },
        this);
    OnRenderToonShadow.Add(
        [this](CommandBuffer& out, const RenderView&) {
            if (m_RenderShadow) Draw(out, Tags::Shadow);
        },
        this);
}

// --- Soft shadows

void ShadowSmooth::OnEnable() {
    if (const auto* model = Owner().Get<ModelRenderer>())
        if (const Mesh* mesh = model->GetMesh()) Prepare(size_t(mesh->Vertices), size_t(mesh->Triangles) * 3);
    OnRenderToonShadow.Add([this](CommandBuffer& out, const RenderView&) { Record(out); }, this);
}
void ShadowSmooth::OnDisable() {
    Forget(this);
    for (ComputeBuffer* each : {&m_NormalsBuffer, &m_TrianglesBuffer, &m_EdgeVerticesBuffer, &m_EdgeTrianglesBuffer})
        each->Release();
}
void ShadowSmooth::Prepare(size_t vertices, size_t indices) {
    if (m_ComputeShader.Name.empty()) return;
    m_GroupCount = m_ComputeShader.Groups(indices / 3);
    const uint32_t count = m_GroupCount * m_ComputeShader.ThreadCount;
    m_NormalsBuffer = {uint32_t(vertices), sizeof(vec3)};
    m_TrianglesBuffer = {3 * count, sizeof(int32_t)};
    m_EdgeVerticesBuffer = {4 * count, sizeof(vec3)};
    m_EdgeTrianglesBuffer = {6 * count, sizeof(int32_t)};
    m_SmoothVertexCount = uint32_t(2 * indices);
}
void ShadowSmooth::Record(CommandBuffer& out) {
    static const PropertyId place = Property("shadow_ObjectToWorld"), seen = Property("shadow_MatrixVP"),
                            light = Property("_LightDirWS"), parts = Property("_SmoothParms");
    constexpr float SkinnedBytes = 40; // of a vertex
    if (m_GroupCount) {
        out.SetGlobal(place, Owner().World());
        out.SetGlobal(seen, ToonShadowPass::ShadowProjMatrix * ToonShadowPass::ShadowViewMatrix);
        if (ToonShadowPass::ShadowLight) out.SetGlobal(light, vec4(ToonShadowPass::ShadowLight->Forward(), 0));
        out.SetGlobal(parts, vec4(SkinnedBytes, m_OutFactor * 0.1f, m_InFactor * 0.1f, 0));
        out.Commands.push_back(Cmd::Dispatch{"ShadowEdge", m_GroupCount});
    }
    if (!m_SmoothMaterial.empty()) out.Commands.push_back(Cmd::Procedural{m_SmoothVertexCount});
}

// --- The shadow pass

ToonShadowEventPass::ToonShadowEventPass(ShadowPass& shadows) : RenderEventPass(OnRenderToonShadow), Shadows(shadows) {
    When = Stage::AfterShadows;
    HasOwnTarget = true;
}
void ToonShadowEventPass::Configure(CommandBuffer& out, const RenderView&) {
    out.SetTarget(
        {Shadows.Map.get(), Shadows.Map->Width(), Shadows.Map->Height(), false, false, vec4(1), {0, 0, 1, 1}});
}
void ToonShadowEventPass::Execute(CommandBuffer& out, const RenderView& view) {
    out.SetView(Shadows.Seen);
    Event.Raise(out, view);
    out.SetView(view.ViewProjection);
}

} // namespace client
