#include "engine/render/renderer.h"

#include <glm/gtc/quaternion.hpp>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/pipeline.h"
#include "engine/render/shader.h"
#include "engine/scene/guard.h"

namespace engine {
using glm::mat4, glm::vec3;

COMPONENT(Renderer, Component, sortingOrder, priority, castShadows, materials)
COMPONENT(ModelRenderer, Renderer, model, look, color, outline, paint, shown)
COMPONENT(CharacterModel, ModelRenderer, hand, leftHand)

std::vector<Renderer*> Renderer::Live;

const Material& MaterialOf(Look look) {
    static const auto all = [] {
        std::array<Material, 6> materials{Material("Lit"),   Material("Lit"),   Material("Lit"),
                                          Material("Light"), Material("Light"), Material("Lit")};
        Material &solid = materials[0], &plain = materials[1], &fading = materials[2], &decal = materials[4],
                 &smoke = materials[5];
        solid.RenderQueue = 2001;
        solid.KeywordMask |= Keywords::OcclusionRim;
        plain.RenderQueue = 2002;
        fading.RenderQueue = 3001;
        decal.RenderQueue = 3000;
        smoke.RenderQueue = 2002;
        smoke.SetPassEnabled("ToonShadow", false);
        return materials;
    }();
    return all[size_t(look)];
}

void Renderer::OnEnable() {
    m_index = Live.size();
    Live.push_back(this);
}
void Renderer::OnDisable() { // swaps with the last one to remove it in constant time
    Live.back()->m_index = m_index;
    Live[m_index] = Live.back();
    Live.pop_back();
    if (m_isVisible) SetVisible(false);
}

const Material& Renderer::StandardMaterial() const { return MaterialOf(Look::Plain); }
const Material& Renderer::SharedMaterial(size_t index) const {
    if (index < m_own.size() && m_own[index]) return *m_own[index];
    if (index < materials.size()) return const_cast<Renderer*>(this)->OwnMaterial(index);
    return StandardMaterial();
}
std::function<std::shared_ptr<const Material>(const std::string&)> Renderer::ReadMaterial;
static std::unique_ptr<Material> MaterialNamed(const std::string& name) {
    const std::shared_ptr<const Material> file =
        !FindShader(name) && Renderer::ReadMaterial ? Renderer::ReadMaterial(name) : nullptr;
    return file ? std::make_unique<Material>(*file) : std::make_unique<Material>(name);
}
Material& Renderer::OwnMaterial(size_t index) {
    if (m_own.size() <= index) m_own.resize(index + 1);
    if (!m_own[index]) {
        if (index < materials.size())
            m_own[index] = MaterialNamed(materials[index]);
        else
            m_own[index] = std::make_unique<Material>(SharedMaterial(index));
    }
    return *m_own[index];
}

void Renderer::SetVisible(bool isVisible) {
    m_isVisible = isVisible;
    std::vector<Ref<Component>> beside; // copied: listeners may add or remove components
    for (Component* component : Owner().Components())
        if (dynamic_cast<VisibilityListener*>(component)) beside.push_back(component);
    for (const Ref<Component>& each : beside)
        if (each) Guarded(each->Class().Name, [&] { dynamic_cast<VisibilityListener&>(*each).OnVisible(isVisible); });
}

const Mesh* ModelRenderer::GetMesh() const {
    Pipeline* pipeline = Pipeline::Main;
    if (model.empty() || !pipeline) return nullptr;
    if (!m_mesh || m_library != pipeline->MeshVersion() || m_meshName != model) {
        m_mesh = &pipeline->GetMesh(model);
        m_meshName = model;
        m_library = pipeline->MeshVersion();
    }
    return m_mesh;
}
Bounds ModelRenderer::WorldBounds() const {
    const Mesh* mesh = GetMesh();
    if (!mesh) return Renderer::WorldBounds();
    const mat4 place = Owner().World();
    return {vec3(place * glm::vec4(mesh->Center, 1)), mesh->Radius * glm::length(vec3(place[0]))};
}

void ModelRenderer::AddModel(DrawList& list, const mat4& place, int firstJoint) {
    const Mesh* mesh = GetMesh();
    if (!mesh) return;
    InstanceData at = InstanceData::At(place);
    at.Fx = {paint, 0, 0, float(firstJoint)};
    at.Base = color;
    at.Outline = outline;
    list.Add(*mesh, SharedMaterial(), at, &GetPropertyBlock());
}
void ModelRenderer::Collect(DrawList& list) {
    if (shown) AddModel(list, Owner().World(), -1);
}

void CharacterModel::Pose(const JointPose& joints) {
    constexpr glm::vec4 LeftGlove(-.12f, .8f, .5f, 1);
    Joints = joints;
    if (leftHand) leftHand->Position = vec3(Joints[JointArmL] * LeftGlove);
    if (!hand) return;
    hand->Position = vec3(Joints[JointHand][3]);
    hand->Rotation = glm::quat_cast(glm::mat3(Joints[JointHand]));
}
void CharacterModel::Collect(DrawList& list) {
    if (shown) AddModel(list, Owner().World(), list.AddJoints(Joints));
}

} // namespace engine
