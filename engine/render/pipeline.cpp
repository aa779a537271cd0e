#include "engine/render/pipeline.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>

#include "common/content.h"
#include "engine/render/globals.h"
#include "engine/render/light.h"
#include "engine/render/patterns.h"
#include "engine/render/renderer.h"
#include "engine/render/scene_passes.h"
#include "engine/scene/guard.h"

namespace engine {
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

Pipeline* Pipeline::Main;

static constexpr int PlainShaderDetail = 100; // Settings.ShaderDetail up to which surfaces are simplified
static const PropertyId GlobalKeywords = Property("_GlobalKeywords"); // fog, blind spots, simplified surfaces
static const KeywordBits FogKeyword = Keyword("_DUV_FOG"), BlindSpotKeyword = Keyword("DUV_FOV");

// Default daylight for scenes without a map.
static void SetDaylight(Pipeline& pipeline) {
    const std::pair<const char*, vec4> values[] = {
        {"_Sun", vec4(glm::normalize(vec3(-.4f, .62f, -.68f)), 0)},
        {"_SunColor", {1, .95f, .85f, 1}},
        {"_ShadeColor", {.56f, .53f, .85f, 1}},
        {"_BounceColor", {.48f, .44f, .61f, 1}},
        {"_FogColor", {.77f, .93f, 1, 1}},
        {"_SkyColor", {.25f, .66f, .96f, 1}},
        {"_FogRange", {30, .012f, 0, 0}},
        {"_OutlineWidth", vec4(.0022f)},
        {"_DamageCircleColor", {.86f, .66f, 1.08f, 1}},
        {"_DamageCircleEdgeColor", {1, .45f, .95f, 1}},
        {"_DamageCircleGlowColor", {1, .45f, .95f, .7f}},
        {"_DamageCircleOption", {.35f, 1.6f, 1, 0}},
        {"_BlindSpotColor", {.45f, .42f, .6f, 1}},
    };
    for (auto& [name, value] : values) pipeline.SetGlobal(Property(name), value);
}

// Unique in the process: objects that keep meshes may outlive a pipeline.
static int NewMeshVersion() {
    static int last = 0;
    return ++last;
}

Pipeline::Pipeline(std::unique_ptr<GraphicsDevice> device, PipelineSettings settings)
    : Settings(settings), m_device(std::move(device)) {
    m_meshVersion = NewMeshVersion();
    if (!Main) Main = this;
    SetDaylight(*this);
    if (m_device->Draws()) {
        const int side = 512;
        m_detail = MakeTexture({.Width = side, .Height = side, .Repeat = true}, DetailTexture(side).data());
        m_device->Compile();
    }
    AddFeature(std::make_unique<SceneFeature>(*this));
    Resize(m_width, m_height);
}
Pipeline::~Pipeline() {
    for (auto& feature : m_features) feature->Dispose();
    if (Main == this) Main = nullptr;
}

void Pipeline::Resize(int width, int height) {
    m_width = width;
    m_height = height;
    m_device->Resize(width, height);
    Camera::ScreenSize = vec2(width, height);
}

void Pipeline::Show(const Surroundings* around) {
    m_around = around ? around : &m_empty;
    if (around)
        m_colors = around->Colors;
    else
        SetDaylight(*this);
    for (auto& [name, value] : m_around->Air) SetGlobal(name, value);
    m_extra.Clear();  // refers to the meshes deleted next
    m_meshes.clear(); // built with the palette of the previous map
    m_meshVersion = NewMeshVersion();
}

// --- Global values

void Pipeline::Set(PropertyId name, std::span<const vec4> values) {
    auto found =
        std::find_if(m_globals.begin(), m_globals.end(), [&](const Values& each) { return each.Name == name; });
    if (found == m_globals.end() || found->Count < values.size()) {
        if (found != m_globals.end()) m_globals.erase(found);
        m_globals.push_back({name, uint32_t(m_globalVectors.size()), uint32_t(values.size())});
        m_globalVectors.resize(m_globalVectors.size() + values.size());
        found = m_globals.end() - 1;
    }
    std::copy(values.begin(), values.end(), m_globalVectors.begin() + found->First);
}
void Pipeline::SetGlobal(PropertyId name, vec4 value) { Set(name, std::span(&value, 1)); }
void Pipeline::SetGlobal(PropertyId name, std::span<const float> values) {
    static std::vector<vec4> vectors; // static, to avoid allocations: blind spots are set every frame
    vectors.assign((values.size() + 3) / 4, vec4(0));
    if (!vectors.empty()) std::copy(values.begin(), values.end(), &vectors[0].x);
    Set(name, vectors);
}
vec4 Pipeline::Global(PropertyId name) const {
    for (const Values& each : m_globals)
        if (each.Name == name) return m_globalVectors[each.First];
    return vec4(0);
}
void Pipeline::SetGlobalKeyword(std::string_view name, bool on) {
    if (on)
        m_keywords |= Keyword(name);
    else
        m_keywords &= ~Keyword(name);
    SetGlobal(GlobalKeywords, vec4(bool(m_keywords & FogKeyword), bool(m_keywords & BlindSpotKeyword),
                                   Settings.ShaderDetail <= PlainShaderDetail, 0));
}
bool Pipeline::IsGlobalKeywordOn(std::string_view name) const { return m_keywords & Keyword(name); }

void Pipeline::SendGlobals(CommandBuffer& out) const {
    for (const Values& each : m_globals) out.SetGlobal(each.Name, std::span(&m_globalVectors[each.First], each.Count));
    static const PropertyId detail = Property("_Detail");
    out.SetGlobal(detail, m_detail.get());
    for (auto& [name, texture] : m_around->Textures) out.SetGlobal(name, texture.get());
    out.SetGlobal(GlobalIds::Time, vec4(float(std::fmod(m_seconds, 3600.))));
}

// --- Features

RenderFeature& Pipeline::AddFeature(std::unique_ptr<RenderFeature> feature) {
    m_features.push_back(std::move(feature));
    m_features.back()->Create();
    return *m_features.back();
}
void Pipeline::RemoveFeature(const RenderFeature& feature) {
    auto found = std::find_if(m_features.begin(), m_features.end(), [&](auto& each) { return each.get() == &feature; });
    if (found == m_features.end()) return;
    (*found)->Dispose();
    m_features.erase(found);
}

// --- A frame

void Pipeline::DrawMesh(const Mesh& mesh, const Material& look, std::span<const InstanceData> at) {
    for (const InstanceData& each : at) m_extra.Add(mesh, look, each);
}

void Pipeline::Collect() {
    m_list.Clear();
    m_list.Items = m_extra.Items;
    m_list.Instances = m_extra.Instances;
    m_extra.Clear();
    for (Renderer* renderer : Renderer::Live) {
        const size_t first = m_list.Items.size();
        Guarded(renderer->Class().Name, [&] { renderer->Collect(m_list); });
        for (size_t i = first; i < m_list.Items.size(); ++i) {
            DrawItem& item = m_list.Items[i];
            item.Of = renderer;
            item.Order = int16_t(renderer->sortingOrder);
            item.Priority = int8_t(std::clamp(renderer->priority, -128, 127));
            item.Layer = uint8_t(renderer->Owner().Layer & 31);
            item.Shadows = item.Shadows && renderer->castShadows;
        }
    }
}

void Pipeline::Record(double seconds) {
    m_seconds = seconds;
    ++m_frame;
    m_commands.Clear();
    m_commands.Joints = m_list.Joints;
    for (auto& feature : m_features)
        if (feature->IsEnabled) feature->BeginFrame();
    vec4 keywords = Global(GlobalKeywords);
    keywords.z = Settings.ShaderDetail <= PlainShaderDetail;
    SetGlobal(GlobalKeywords, keywords);
    SendGlobals(m_commands);
    if (Light::Main) {
        m_commands.SetGlobal(GlobalIds::Sun, vec4(-Light::Main->Forward(), 0));
        m_commands.SetGlobal(GlobalIds::SunColor, ToVector(Light::Main->color) * Light::Main->intensity);
    }
    m_cameras.assign(Camera::Live.begin(), Camera::Live.end());
    // Cameras with a target texture come first, since others may show their image.
    std::sort(m_cameras.begin(), m_cameras.end(), [](const Camera* a, const Camera* b) {
        const bool aShows = !a->TargetTexture, bShows = !b->TargetTexture;
        return aShows != bShows ? bShows : a->depth != b->depth ? a->depth < b->depth : a < b;
    });
    // Determined anew each frame, since TargetTexture can change while a camera is enabled.
    auto shows = [](const Camera* each) { return each->role == CameraRole::Base && !each->TargetTexture; };
    const auto main = std::find_if(Camera::Live.begin(), Camera::Live.end(), shows);
    Camera::Main = main == Camera::Live.end() ? nullptr : *main;
    const int width = std::max(1, int(std::lround(float(m_width) * Settings.RenderScale)));
    const int height = std::max(1, int(std::lround(float(m_height) * Settings.RenderScale)));
    EnsureTexture(m_picture, {.Width = width, .Height = height, .Depth = true, .Samples = Settings.Samples});
    if (!Camera::Main) // clears the window for the interface
        m_commands.SetTarget({m_picture.get(), width, height, true, true, vec4(0, 0, 0, 1), {0, 0, 1, 1}});
    for (const Camera* camera : m_cameras) {
        if (camera->role == CameraRole::Overlay) continue;
        const Texture* target = camera->TargetTexture ? camera->TargetTexture.get() : m_picture.get();
        DrawCamera(*camera, target, false);
        for (const Ref<Camera>& over : camera->stack)
            if (over && over->IsLive()) DrawCamera(*over, target, true);
    }
    m_commands.Begin("window");
    m_commands.Copy(m_picture.get(), nullptr);
    NotifyVisibility();
}

void Pipeline::DrawCamera(const Camera& camera, const Texture* target, bool isOverlay) {
    RenderView view;
    view.Of = &camera;
    view.View = camera.View();
    view.Projection = camera.Projection();
    view.Eye = camera.Eye();
    const Ray middle{view.Eye, camera.Forward()};
    const std::optional<vec3> ground = middle.AtHeight(0);
    view.Target = ground && glm::distance(*ground, view.Eye) < 60 ? *ground : view.Eye + middle.Direction * 15.f;
    view.Layers = camera.CullingMask;
    view.HasSky = camera.clearFlags == ClearFlags::Sky && !isOverlay;
    view.ShadowDistance = Settings.ShadowDistance;
    view.Sun = Light::Main ? -Light::Main->Forward() : vec3(Global(GlobalIds::Sun));
    view.ShadowMapSize = Settings.ShadowMapSize;
    const bool clearsColor = !isOverlay && camera.clearFlags <= ClearFlags::Color;
    view.Begin = {target,
                  target->Width(),
                  target->Height(),
                  clearsColor,
                  camera.clearFlags != ClearFlags::Nothing,
                  ToVector(camera.backgroundColor),
                  camera.viewport};
    const DrawList* const lists[] = {&m_list, &m_around->Static, &m_around->Roofs};
    view.Lists = std::span(lists, ShowRoofs ? 3 : 2);
    DrawView(m_commands, view, m_visible);
    m_visible.EachRenderer([this](Renderer& renderer) { renderer.m_seenFrame = m_frame; });
}

void Pipeline::DrawView(CommandBuffer& out, RenderView& view, VisibleList& visible) {
    view.ViewProjection = view.Projection * view.View;
    const mat4 axes = glm::transpose(view.View);
    out.SetView(view.ViewProjection);
    out.SetGlobal(GlobalIds::InverseViewProjection, glm::inverse(view.ViewProjection));
    out.SetGlobal(GlobalIds::Eye, vec4(view.Eye, 1));
    out.SetGlobal(GlobalIds::ViewRight, vec4(vec3(axes[0]), 0));
    out.SetGlobal(GlobalIds::ViewUp, vec4(vec3(axes[1]), 0));
    const vec4 inSight = view.Of ? m_inSight : vec4(0);
    out.SetGlobal(GlobalIds::InSight, inSight);
    // No shadows until a shadow pass of this view has run: this matrix maps every point outside the shadow map.
    out.SetGlobal(GlobalIds::ShadowViewProjection, mat4(vec4(0), vec4(0), vec4(0), vec4(9, 9, 0, 1)));
    VisibleList::Settings seen{view.ViewProjection, view.Layers, false, inSight, view.Eye};
    if (view.Of) seen.Water = m_around->Water;
    visible.Fill(view.Lists, seen, out);
    if (visible.Count() == 0 && view.Of && view.Of->role == CameraRole::Overlay) return; // nothing to add
    view.Seen = &visible;
    m_queue.Clear();
    for (auto& feature : m_features)
        if (feature->IsEnabled) feature->AddPasses(m_queue, view);
    m_queue.Run(out, view);
}

// Called after all cameras are recorded, since listeners may change the scene.
void Pipeline::NotifyVisibility() {
    m_changed.clear();
    for (Renderer* renderer : Renderer::Live)
        if (renderer->m_isVisible != (renderer->m_seenFrame == m_frame)) m_changed.push_back(renderer);
    for (const Ref<Renderer>& renderer : m_changed)
        if (renderer) renderer->SetVisible(renderer->m_seenFrame == m_frame);
}

DrawStats Pipeline::Run() {
    m_device->Run(m_commands);
    return m_commands.Count();
}

// --- Rendering outside the frame

TexturePtr Pipeline::Draw(const Shot& shot, std::span<const DrawList* const> lists, int width, int height,
                          int samples) {
    TexturePtr target = MakeTexture({.Width = width, .Height = height, .Depth = true, .Samples = samples});
    CommandBuffer out;
    SendGlobals(out);
    out.SetGlobal(GlobalIds::FogRange, vec4(0));
    out.SetGlobal(GlobalIds::DamageCircle, vec4(0));
    out.SetGlobal(GlobalKeywords, vec4(0));
    out.SetGlobal(GlobalIds::OutlineWidth, vec4(shot.OutlineWidth));
    if (shot.Sun != vec3(0)) out.SetGlobal(GlobalIds::Sun, vec4(glm::normalize(shot.Sun), 0));
    RenderView view;
    view.Sun = shot.Sun == vec3(0) ? vec3(Global(GlobalIds::Sun)) : glm::normalize(shot.Sun);
    view.HasOutlines = shot.OutlineWidth > 0;
    view.View = shot.View;
    view.Projection = shot.Projection;
    view.Eye = shot.Eye;
    view.Target = shot.Target;
    view.HasSky = shot.Sky;
    view.ShadowDistance = shot.ShadowDistance;
    view.ShadowMapSize = shot.ShadowMapSize;
    view.Begin = {target.get(), width, height, true, true, shot.Background, {0, 0, 1, 1}};
    view.Lists = lists;
    for (const DrawList* list : lists) // at most one of the lists has joints
        if (!list->Joints.empty()) out.Joints = list->Joints;
    VisibleList visible;
    DrawView(out, view, visible);
    m_device->Run(out);
    m_device->Finish(*target);
    return target;
}

TexturePtr Pipeline::DrawModel(std::string_view model, Portrait part, int width, int height, float yaw) {
    const Mesh& mesh = GetMesh(std::string(model));
    std::optional<Mesh> fine; // more detail for a close view
    if (Models().Has(model)) fine.emplace(Models().BuildOrBox(model, {{"fine", 1}}, m_colors));
    DrawList list;
    InstanceData at = InstanceData::At(glm::rotate(mat4(1), glm::radians(yaw), vec3(0, 1, 0)));
    at.Fx.w = float(list.AddJoints(RestPose()));
    list.Add(fine ? *fine : mesh, MaterialOf(Look::Solid), at);
    const bool isHead = part == Portrait::Head;
    const vec3 target = isHead ? vec3(0, 1.45f, 0) : mesh.Center;
    const float high = isHead ? .68f : mesh.Radius * 1.02f, wide = high * float(width) / float(height);
    Shot shot;
    shot.Target = target;
    shot.Eye = target + vec3(0, isHead ? 1.2f : 2.2f, -8);
    shot.View = glm::lookAtLH(shot.Eye, target, vec3(0, 1, 0));
    shot.Projection = glm::orthoLH_NO(-wide, wide, -high, high, 1.f, 20.f);
    shot.OutlineWidth = high * .012f;
    shot.Sun = {-.45f, .6f, -.75f}; // lights the face
    shot.ShadowDistance = isHead ? 0 : 3;
    const DrawList* const lists[] = {&list};
    return Draw(shot, lists, width, height);
}

static Picture FromTop(int width, int height, std::vector<uint8_t> pixels) { // GPU images have the bottom row first
    const long row = long(width) * 4;
    for (int y = 0; y < height / 2; ++y)
        std::swap_ranges(pixels.begin() + row * y, pixels.begin() + row * (y + 1), pixels.end() - row * (y + 1));
    return {width, height, std::move(pixels)};
}
Picture Pipeline::Read(const Texture& texture) {
    return FromTop(texture.Width(), texture.Height(), m_device->Read(texture));
}
Picture Pipeline::ReadWindow() { return FromTop(m_width, m_height, m_device->ReadWindow()); }

// --- Models

const ModelLibrary& Pipeline::Models() const {
    if (!m_models) m_models = std::make_unique<ModelLibrary>(common::ContentFile("Models/Models"));
    return *m_models;
}

void Pipeline::Prepare(std::span<const std::string> models) {
    for (const std::string& model : models) GetMesh(model);
}
const Mesh& Pipeline::GetMesh(const std::string& model) {
    std::unique_ptr<Mesh>& mesh = m_meshes[model];
    if (!mesh)
        mesh = std::make_unique<Mesh>(Models().BuildOrBox(model, {}, m_colors),
                                      Models().BuildOrBox(model, {{"low", 1}}, m_colors));
    return *mesh;
}

} // namespace engine
