#include "client/effects/render_components.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/framework/logger_manager.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/pipeline.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"

namespace client {

using namespace engine;
using glm::vec3, glm::vec4;

COMPONENT(RendererPriorityOffset, Component, m_Offset)
COMPONENT(RendererQueueOffset, Component, m_Offset)
COMPONENT(VolumeCloud, Component, m_Material, m_BumpCount, m_BumpSetp, m_AlphaClip, color)
COMPONENT(ToonPlaneWater, Component, height, length, offset)
COMPONENT(AnimationSprite, Component, m_Sprite, m_Index)

// --- Order of drawing

void RendererPriorityOffset::OnAwake() {
    for (Renderer* each : Owner().GetAll<Renderer>()) each->priority = m_Offset;
}
void RendererQueueOffset::OnAwake() {
    for (Renderer* each : Owner().GetAll<Renderer>()) each->OwnMaterial().RenderQueue += m_Offset;
}

// --- Surfaces

namespace {

// Drifting mist. Each shell draws only what is denser than the threshold of the one below.
constexpr const char* Cloud = R"(
uniform sampler2D _Detail;
void main() {
    vec2 drift = _Time.xx * vec2(.012, .004);
    float dense = texture(_Detail, vPos.xz / 37. + drift).a * .65 + texture(_Detail, vPos.xz / 13. - drift * 2.).a * .35;
    float rim = smoothstep(1., .55, length(vLocal.xz) / .5); // fades out before the edge of the model
    float there = smoothstep(.34 + vFx.y, .62 + vFx.y, dense * (.5 + .5 * rim)) * rim;
    float a = there * vTint.a;
    oColor = vec4(Air(mix(_ShadeColor.rgb * 1.3, vec3(1), .6 + .4 * there) * vColor.rgb, vPos) * a, a);
})";

// A pond with slowly moving rings of light, and reflections on the side of the light.
constexpr const char* PlaneWater = R"(
uniform sampler2D _Detail;
uniform vec4 _Uniform_Time, _Normal_Time, _LightPos;
void main() {
    float slow = _Normal_Time.x * .5;
    float one = texture(_Detail, vPos.xz / 9. + vec2(slow, slow * .6)).a;
    // Rings appear where the two samples are equal.
    float other = texture(_Detail, vPos.zx / 6. - vec2(slow, 0)).a, apart = abs(one - other);
    vec3 color = mix(_WaterDeep.rgb, _Water.rgb, smoothstep(.35, .65, one * .6 + other * .4));
    color = mix(color, _Water.rgb * 1.2, smoothstep(.03, .012, apart) * .6);
    float rim = max(abs(vLocal.x), abs(vLocal.z)) * 2., wave = .012 * sin(_Uniform_Time.x * 1.7 + vPos.x * 2.);
    color = mix(color, _Foam.rgb, smoothstep(.965, .98, rim + (other - .5) * .05 + wave) * .8);
    // Only the rings reflect the light.
    vec3 ripple = normalize(vec3(one - .5, 1.6, other - .5));
    vec3 halfWay = normalize(normalize(_LightPos.xyz - vPos) + normalize(_Eye.xyz - vPos));
    color += _Foam.rgb * smoothstep(.94, .99, dot(ripple, halfWay)) * smoothstep(.035, .02, apart) * .4;
    vec3 light = mix(_ShadeColor.rgb * 1.25, _SunColor.rgb, Lighted(vPos, vec3(0, 1, 0)));
    oColor = vec4(Air(color * light, vPos), 1);
})";

void AddShaders() {
    if (FindShader("Cloud")) return;
    AddProgram("cloud", Cloud, "#define SHELLS\n");
    AddProgram("plane water", PlaneWater);
    AddShader({.Name = "Cloud",
               .Passes = {{"ToonRender", "cloud", {.DepthWrite = false, .Mix = Blend::Over}}},
               .Properties = {BaseColor, Property("_VertOffset"), Property("_AlphaClip"), Property("_StepColors")},
               .RenderQueue = 3300});
    AddShader({.Name = "PlaneWater",
               .Passes = {{"ToonRender", "plane water"}},
               .Properties = {Property("_Uniform_Time"), Property("_Normal_Time"), Property("_LightPos")},
               .RenderQueue = 2200});
}

} // namespace

void VolumeCloud::OnStart() { Reset(); }
void VolumeCloud::Reset() {
    m_BumpCount = std::clamp(m_BumpCount, 1, MaxBumps);
    AddShaders();
    // Clouds with equal settings share a material. It is never destroyed, since a scene's last frame is drawn when its
    // objects are gone.
    static std::map<std::tuple<std::string, int32_t, float, float>, engine::Material> looks;
    const auto [kind, isNew] =
        looks.try_emplace({m_Material, m_BumpCount, m_BumpSetp, m_AlphaClip}, engine::Material(m_Material));
    engine::Material& look = kind->second;
    m_look = &look;
    if (!isNew) return;
    std::vector<float> offsets, clips;
    std::vector<vec4> colors;
    for (int i = 0; i < m_BumpCount; ++i) {
        offsets.push_back(GetOffest(i));
        clips.push_back(GetAlphaClip(i));
        colors.push_back(GetColor(i));
    }
    look.Values.Set(Property("_VertOffset"), std::span<const float>(offsets));
    look.Values.Set(Property("_AlphaClip"), std::span<const float>(clips));
    look.Values.Set(Property("_StepColors"), std::span<const vec4>(colors));
}
void VolumeCloud::OnFrame() {
    const auto* model = Owner().Get<ModelRenderer>();
    const Mesh* mesh = model ? model->GetMesh() : nullptr;
    if (!mesh || !m_look) return;
    InstanceData at = InstanceData::At(Owner().World());
    at.Base = color;
    m_shells.assign(size_t(m_BumpCount), at);
    Pipeline::Main->DrawMesh(*mesh, *m_look, m_shells);
}

vec3 ToonPlaneWater::LightAt(vec3 viewed) const {
    const float far = glm::length(viewed);
    const vec3 direction = far > 1e-5f ? viewed / far : vec3(0);
    return {direction.x * length, height, direction.z * length + offset};
}
void ToonPlaneWater::OnEnable() {
    AddShaders();
    m_renderer = Owner().Get<engine::Renderer>();
}
void ToonPlaneWater::OnFrame() {
    static const PropertyId uniform = Property("_Uniform_Time"), normal = Property("_Normal_Time"),
                            light = Property("_LightPos");
    if (!m_renderer) return;
    const EntityViewBase* viewed = EntityViewUpdaterPool::ViewOf(CameraFollow::Followed());
    const float now = float(std::fmod(Time::Now(), 3600));
    m_values.Set(uniform, now);
    m_values.Set(normal, now * 0.1f + 3.1415927f);
    m_values.Set(light, vec4(viewed ? LightAt(viewed->Owner().WorldPosition()) : vec3(0), 0));
    m_renderer->SetPropertyBlock(m_values);
}

// --- Animations

void AnimationSprite::OnAwake() { m_Image = Owner().Get<Image>(); }
void AnimationSprite::OnFrame() {
    if (m_Index == m_CurIndex) return;
    m_CurIndex = m_Index;
    if (m_Image && m_Index >= 0 && size_t(m_Index) < m_Sprite.size()) m_Image->sprite = m_Sprite[size_t(m_Index)];
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Cur Index->", std::to_string(m_Index));
}

} // namespace client
