#include "engine/render/renderer.h"

#include <glm/gtc/quaternion.hpp>

#include "engine/reflect/register.h"
#include "common/content.h"
#include "engine/render/patterns.h"
#include "engine/render/shaders.h"

namespace engine {
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

COMPONENT(Renderer, Component)
COMPONENT(ModelRenderer, Renderer, model, look, color, paint, shown)
COMPONENT(CharacterModel, ModelRenderer, hand)

std::vector<Renderer*> Renderer::Live;
SceneRenderer* TheRenderer;

static const Material Looks[] = {{"lit", TagLit | TagShadow | TagOutline | TagOcclusion, 2001}, {"lit", TagLit | TagShadow | TagOutline, 2002}, {"lit", TagLit | TagOutline, 3001}, {"glow", TagLit, 3410}, {"glow", TagLit, 3000}, {"lit", TagLit, 3100}};

void ModelRenderer::Add(RenderList& list, const mat4& at, int joint) {
    if (!m_mesh || m_meshName != model) m_mesh = TheRenderer->Get(model), m_meshName = model;
    Instance i = Instance::At(at);
    i.Base = {color.R, color.G, color.B, color.A};
    i.Fx = {paint, 0, 0, float(joint)};
    list.Items.push_back({m_mesh, &Looks[int(look)], i});
}
void ModelRenderer::Collect(RenderList& list) {
    if (shown && !model.empty()) Add(list, Owner().World(), -1);
}
void CharacterModel::Pose(float phase, float speed, bool armed, float recoil) {
    m_pose = WalkPose(phase, speed, armed, recoil);
    if (hand) hand->Position = vec3(m_pose[JointHand][3]), hand->Rotation = glm::quat_cast(glm::mat3(m_pose[JointHand]));
}
void CharacterModel::Collect(RenderList& list) {
    if (!shown) return;
    Add(list, Owner().World(), int(list.Joints.size()));
    list.Joints.insert(list.Joints.end(), m_pose.begin(), m_pose.end());
}

SceneRenderer::SceneRenderer(int width, int height, int samples)
    : m_device(width, height, samples), m_models(common::ContentFile("Models/Models")) {
    TheRenderer = this;
    auto add = [&](const char* name, const char* fragment, const char* define = "") { m_device.AddShader(name, VertexShader, (std::string(World) + fragment).c_str(), define); };
    add("lit", LitFragment), add("ground", GroundFragment), add("water", WaterFragment), add("glow", GlowFragment);
    add("outline", OutlineFragment, "#define OUTLINE\n"), add("occlusion", OcclusionFragment), add("sky", SkyFragment, "#define SKY\n");
    m_device.AddShader("depth", VertexShader, DepthFragment);
    auto detail = DetailTexture(512);
    m_device.Texture("_Detail", 512, 512, detail.data(), true);
    MeshData quad;
    for (vec2 p : {vec2(-1, -1), vec2(1, -1), vec2(1, 1), vec2(-1, 1)}) quad.Vertices.push_back({vec3(p, 0), {0, 0, 127}, 0, {255, 255, 255}, 0});
    quad.Indices = {0, 1, 2, 0, 2, 3};
    m_meshes["Quad"] = m_device.Upload(quad);
}
void SceneRenderer::Show(const Surroundings* around) {
    m_around = around ? around : &m_empty;
    m_nearAt = vec3(1e9f);
}
const Mesh* SceneRenderer::Get(const std::string& name) {
    Mesh& m = m_meshes[name];
    if (!m.Count) m = m_device.Upload(m_models.Build(name, {}, m_around->Colors), m_models.Build(name, {{"low", 1}}, m_around->Colors));
    return &m;
}
void SceneRenderer::List() {
    m_list.Items.clear(), m_list.Joints.clear();
    for (Renderer* each : Renderer::Live) each->Collect(m_list);
}

void SceneRenderer::Command(vec3 eye, vec3 target, const mat4& vp, float time) {
    CommandBuffer& cb = m_commands;
    cb.Commands.clear(), cb.Instances.clear();
    m_device.Joints(m_list.Joints);
    // Walked for every pass, so it has to be short: made anew when the camera has gone some way.
    if (glm::distance(m_nearAt, target) > 8 || m_nearRange != Range) {
        m_near.clear(), m_nearAt = target, m_nearRange = Range;
        for (const Item& i : m_around->Still) {
            vec4 c(i.Geometry->Center, 1);
            vec3 p(glm::dot(i.Data.Row[0], c), 0, glm::dot(i.Data.Row[2], c));
            if (glm::distance(p, vec3(target.x, 0, target.z)) < Range + 8 + i.Geometry->Radius * 1.6f) m_near.push_back(i);
        }
    }
    const std::span<const Item> all[] = {m_near, m_list.Items, m_around->Roofs};
    ItemLists items(all, Roofs ? 3 : 2);
    vec3 sun(0, 1, 0);
    for (auto& [name, v] : m_around->Air) {
        cb.Commands.push_back(Cmd::Global{name.c_str(), v});
        if (name == "_Sun") sun = vec3(v);
    }
    // The shadow camera moves in whole texels, so that edges stand still.
    float s = ShadowSize, texel = 2 * s / float(ShadowMap);
    mat4 turn = glm::lookAtLH(vec3(0), -sun, vec3(0, 0, 1));
    vec3 c = vec3(turn * vec4(target, 1));
    c.x = std::floor(c.x / texel) * texel, c.y = std::floor(c.y / texel) * texel;
    mat4 shadow = glm::orthoLH_NO(c.x - s, c.x + s, c.y - s, c.y + s, c.z - 2 * s - 20, c.z + 2 * s + 20) * turn;
    auto set = [&](const char* n, vec4 v) { cb.Commands.push_back(Cmd::Global{n, v}); };
    set("_Eye", vec4(eye, 1)), set("_Time", vec4(time)), set("_OutlineWidth", vec4(.0022f));
    set("_FogParams", {FogStart, Fog, 0, 0}), set("_DamageCirclePositionWS", Circle), set("_DamageCircleColor", {.86f, .66f, 1.08f, 1}), set("_DamageCircleEdgeColor", {1, .45f, .95f, 1});
    cb.Commands.push_back(Cmd::Matrix{"_ShadowVP", shadow});
    const int All = 1 << 30;
    StateOf opaque = [](const Material& m) { return Cmd::State{m.Shader, '<', true, false, true, 'b'}; };
    auto pass = [&](const char* name) { cb.Commands.push_back(Cmd::Begin{name}); };
    pass("shadow");
    cb.Commands.push_back(Cmd::Matrix{"_ViewProjection", shadow});
    cb.Commands.push_back(Cmd::Target{"shadow", ShadowMap, ShadowMap, true, vec4(1)});
    DrawByTag(cb, items, {TagShadow, 0, All, false}, shadow, [](const Material&) { return Cmd::State{"depth", '<', true, false, true, 'b'}; });
    pass("still");
    cb.Commands.push_back(Cmd::Matrix{"_ViewProjection", vp});
    cb.Commands.push_back(Cmd::Matrix{"_InverseVP", glm::inverse(vp)});
    cb.Commands.push_back(Cmd::Target{"color", m_device.Width, m_device.Height, true, vec4(.5f, .7f, 1, 1)});
    DrawByTag(cb, items, {TagLit, 0, 2001, false}, vp, opaque);
    pass("occlusion"); // before the characters themselves, so that only what stands still hides them
    DrawByTag(cb, items, {TagOcclusion, 0, 3000, false}, vp, [](const Material&) { return Cmd::State{"occlusion", '>', false, false, true, 'b'}; });
    pass("moving and ground");
    DrawByTag(cb, items, {TagLit, 2001, 3000, false}, vp, opaque);
    pass("sky");
    cb.Commands.push_back(Cmd::State{"sky", '<', false, false, true, '-'});
    cb.Commands.push_back(Cmd::Draw{&m_meshes.find(std::string_view("Quad"))->second, int(cb.Instances.size()), 1}), cb.Instances.push_back(Instance::At(mat4(1)));
    pass("outline");
    DrawByTag(cb, items, {TagOutline, 0, 3000, false}, vp, [](const Material&) { return Cmd::State{"outline", '<', true, false, true, 'f'}; });
    pass("transparent");
    DrawByTag(cb, items, {TagLit, 3001, 3100, false}, vp, [](const Material&) { return Cmd::State{"depth", '<', true, false, false, 'b'}; });
    DrawByTag(cb, items, {TagLit, 3000, All, true}, vp, [](const Material& m) { return Cmd::State{m.Shader, '<', false, true, true, 'b'}; });
    cb.Commands.push_back(Cmd::Target{"screen", m_device.Width, m_device.Height, false, vec4(0)});
}

unsigned SceneRenderer::MapPicture(int side) {
    auto keep = std::tuple(Range, FogStart, Fog, ShadowSize, Roofs, ShadowMap);
    Range = 1e6f, FogStart = 0, Fog = 0, ShadowSize = 105, Roofs = true, ShadowMap = 2048;
    m_list.Items.clear(), m_list.Joints.clear();
    float w = 100 * float(m_device.Width) / float(m_device.Height); // the square of 200 x 200 units fills the height
    vec3 eye(0, 300, 0);
    mat4 vp = glm::orthoLH_NO(-w, w, -100.f, 100.f, 1.f, 400.f) * glm::lookAtLH(eye, vec3(0), vec3(0, 0, 1));
    Command(eye, vec3(0), vp, 0);
    Run();
    std::tie(Range, FogStart, Fog, ShadowSize, Roofs, ShadowMap) = keep;
    auto pixels = m_device.Read();
    std::vector<uint8_t> square(size_t(side * side) * 4);
    int from = (m_device.Width - m_device.Height) / 2;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            std::memcpy(&square[size_t(y * side + x) * 4], &pixels[(size_t(y * m_device.Height / side) * size_t(m_device.Width) + size_t(from + x * m_device.Height / side)) * 4], 4);
    GLuint t;
    glGenTextures(1, &t);
    glBindTexture(GL_TEXTURE_2D, t);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, side, side, 0, GL_RGBA, GL_UNSIGNED_BYTE, square.data());
    glGenerateMipmap(GL_TEXTURE_2D);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    return t;
}
} // namespace engine
