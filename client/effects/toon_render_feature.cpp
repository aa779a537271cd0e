#include "client/effects/toon_render_feature.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/poison_circle_view.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/pipeline.h"
#include "engine/render/shader.h"
#include "engine/scene/time.h"

namespace client {

using namespace engine;
using glm::vec4;

static constexpr float DuskSeconds = 3; // s until the fog of war has its full strength

namespace {

struct ToonRenderData { // as the content stores it
    FogSetting fog;
    FovSetting fov;
    DamageCircleSetting damageCircle;
    ToonRenderSetting mirror{Stage::AfterTransparents, 0, 5000, DrawOrder::BackToFront},
        effect{Stage::AfterTransparents, TransparentFrom, 5000, DrawOrder::BackToFront},
        outline{Stage::AfterOpaques, 0, TransparentFrom},
        still{Stage::BeforeOpaques, 0, SceneFeature::StaticTo}, // static objects
        moving{Stage::BeforeOpaques, SceneFeature::StaticTo, TransparentFrom},
        occlusion{Stage::BeforeOpaques, 0, TransparentFrom}, // strokes in place of hidden characters
        transparent{Stage::BeforeTransparents, TransparentFrom};
    RECORD(ToonRenderData, 0, fog, fov, damageCircle, mirror, effect, outline, still, moving, occlusion, transparent)
};

void Apply(DrawPass& pass, const ToonRenderSetting& setting) {
    pass.When = setting.renderPassEvent;
    pass.Filter.QueueFrom = setting.queueFrom;
    pass.Filter.QueueTo = setting.queueTo;
    pass.Filter.Order = setting.sortingCriteria;
}

// Distorts the image behind the model. "_BaseColor" tints it; its alpha is the strength.
const char* const Haze = R"(
uniform sampler2D _TransparentTexture;
void main() {
    vec2 size = vec2(textureSize(_TransparentTexture, 0)) / .6, at = gl_FragCoord.xy / size;
    float rim = clamp(1. - dot(normalize(vNormal), normalize(_Eye.xyz - vPos)), 0., 1.);
    vec2 bend = vec2(sin(_Time.x * 6. + vPos.y * 9.), cos(_Time.x * 5. + vPos.x * 9.)) * .012 * vTint.a * (1. - rim);
    oColor = vec4(mix(texture(_TransparentTexture, at + bend).rgb, vTint.rgb, rim * .35 * vTint.a), 1);
})";

// A board with a picture on its front, in a round frame of the board's colour.
const char* const Board = R"(
uniform sampler2D _BaseMap;
void main() {
    vec3 color = vColor.rgb * vTint.rgb;
    if (vLocal.z < -.02) {
        vec4 face = texture(_BaseMap, vLocal.xy + .5);
        float inside = step(length(vLocal.xy), .43);
        color = mix(mix(color, vec3(1, .95, .84), inside), face.rgb / max(face.a, .01), face.a * inside);
    }
    oColor = vec4(Air(Toon(color, normalize(vNormal), vPos, 0.), vPos), 1);
})";

const PropertyId TransparentTextureId = Property("_TransparentTexture");
constexpr const char* ToonEffectTag = "Toon Effect";

} // namespace

TransparentTexturePass::TransparentTexturePass() {
    When = Stage::AfterTransparents;
    Name = "Transparent Texture";
    HasOwnTarget = true;
}
void TransparentTexturePass::SetUp(CommandBuffer&, const RenderView& view) {
    auto part = [](int side) { return std::max(1, int(std::nearbyint(float(side) * RenderScale))); };
    EnsureTexture(Destination, {.Width = part(view.Begin.Width), .Height = part(view.Begin.Height), .Depth = true});
}
void TransparentTexturePass::Execute(CommandBuffer& out, const RenderView& view) {
    out.Copy(view.Begin.To, Destination.get());
}

ToonEffectPass::ToonEffectPass() : DrawPass("Toon Effect", Stage::AfterTransparents, {.Tag = PassTag(ToonEffectTag)}) {}
void ToonEffectPass::Execute(CommandBuffer& out, const RenderView& view) {
    if (TransparentTexturePass::Destination)
        out.SetGlobal(TransparentTextureId, TransparentTexturePass::Destination.get());
    DrawPass::Execute(out, view);
}

// For each program, one with the same vertex shader that draws a constant colour.
static int OverdrawProgram(int program) {
    static std::map<int, int> twins;
    auto [twin, isNew] = twins.try_emplace(program, 0);
    if (isNew) {
        const std::string defines = GetProgram(program).Defines;
        twin->second = AddProgram("overdraw " + defines, "void main() { oColor = vec4(.1, .045, .015, 0); }", defines);
    }
    return twin->second;
}
void OverdrawPass::Execute(CommandBuffer& out, const RenderView& view) {
    const size_t first = out.Commands.size();
    view.Draw(out, {});
    for (size_t i = first; i < out.Commands.size(); ++i)
        if (auto* use = std::get_if<Cmd::Use>(&out.Commands[i])) {
            use->Program = OverdrawProgram(use->Program);
            use->State.DepthWrite = false;
            use->State.Mix = Blend::Over;
        }
    out.SetTarget(view.WithoutClearing()); // makes the next pass set its program again
}

void ToonRenderFeature::Install() {
    Pipeline* pipeline = Pipeline::Main;
    if (!pipeline) return;
    auto& features = pipeline->Features();
    if (std::ranges::any_of(features, [](auto& each) { return dynamic_cast<ToonRenderFeature*>(each.get()); })) return;
    for (auto& each : features)
        if (dynamic_cast<SceneFeature*>(each.get())) each->IsEnabled = false;
    pipeline->AddFeature(std::make_unique<ToonRenderFeature>(*pipeline));
}

void ToonRenderFeature::Create() {
    if (!FindShader("Haze")) {
        AddProgram("haze", Haze);
        AddShader({.Name = "Haze",
                   .Passes = {{ToonEffectTag, "haze", {.DepthWrite = false}}},
                   .Properties = {BaseColor},
                   .RenderQueue = 3500});
        AddProgram("board", Board);
        AddShader({.Name = "Board",
                   .Passes = {{"ToonRender", "board"},
                              {"ToonShadow", "depth"},
                              {"ToonOutline", "outline", {.Sides = Cull::Front}}},
                   .Properties = {BaseColor, Property("_BaseMap")},
                   .RenderQueue = 2002,
                   .KeywordMask = Keywords::Outline});
    }
    ToonRenderData data;
    if (IsAsset(Path)) data = Load<ToonRenderData>(Path);
    S_FogSetting = data.fog;
    S_FovSetting = data.fov;
    DuvFov::IsOn = data.fov.Enable;
    S_DamageCircleSetting = data.damageCircle;
    Apply(Static, data.still);
    Apply(Moving, data.moving);
    Apply(Strokes, data.occlusion);
    Apply(Outlines, data.outline);
    Apply(Transparent, data.transparent);
    Apply(m_ToonMirrorPass, data.mirror);
    Apply(m_ToonEffectPass, data.effect);
}
void ToonRenderFeature::Dispose() {
    SceneFeature::Dispose();
    m_TransparentTexturePass.Dispose();
}

void ToonRenderFeature::CheckCameraFollow() {
    if (!s_CameraFollow) s_CameraFollow = CameraFollow::Instance;
}

// These values are the same for all cameras, so they are set once per frame.
void ToonRenderFeature::BeginFrame() {
    static const PropertyId player = Property("_PlayerPositionWS"), fogColor = Property("_DUV_FogColor"),
                            fogParams = Property("_DUV_FogParams"), circle = Property("_DamageCirclePositionWS"),
                            circleColor = Property("_DamageCircleColor"), edge = Property("_DamageCircleEdgeColor"),
                            glow = Property("_DamageCircleGlowColor"), option = Property("_DamageCircleOption"),
                            blindColor = Property("_BlindSpotColor"), blindParam = Property("_BlindSpotParam"),
                            blindSample = Property("_BlindSpotSample");
    CheckCameraFollow();
    if (s_CameraFollow) m_pipeline.SetGlobal(player, vec4(s_CameraFollow->PlayerPosition(), 0));

    const FogSetting& fog = S_FogSetting;
    m_pipeline.SetGlobalKeyword("_DUV_FOG", fog.Enable);
    if (fog.Enable) m_pipeline.SetGlobal(fogColor, fog.Color);
    m_pipeline.SetGlobal(fogParams, fog.Enable ? vec4(fog.Density, fog.FallOff, fog.Height, fog.Range) : vec4(0));

    if (const DamageCircleSetting& ring = S_DamageCircleSetting; ring.Enable) {
        m_pipeline.SetGlobal(circle, PoisonCircleView::Position);
        m_pipeline.SetGlobal(circleColor, ring.DamageColor);
        m_pipeline.SetGlobal(edge, ring.EdgeColor);
        m_pipeline.SetGlobal(glow, ring.GlowColor);
        m_pipeline.SetGlobal(option, vec4(ring.EdgeWidth, ring.GlowWidth, ring.GlowPower, 0));
    }

    const DuvFov* fov = s_CameraFollow && DuvFov::IsOn ? CameraFollow::PlayerFov() : nullptr;
    m_pipeline.SetGlobalKeyword("DUV_FOV", fov != nullptr);
    m_dusk = fov ? std::min(1.f, m_dusk + Time::Delta() / DuskSeconds) : 0;
    if (!fov) return;
    m_pipeline.SetGlobal(blindColor, vec4(glm::vec3(S_FovSetting.BlindColor), S_FovSetting.BlindColor.a * m_dusk));
    m_pipeline.SetGlobal(blindParam, vec4(fov->BlindSpotBoxCount(), fov->BlindSpotCylinderCount(), fov->FovRange(), 0));
    m_pipeline.SetGlobal(blindSample, std::span<const float>(fov->PolarMap()));
}

void ToonRenderFeature::AddPasses(PassQueue& queue, const RenderView& view) {
    if (view.Of && view.Of->rendererIndex == OverdrawIndex) return queue.Add(m_OverdrawPass);
    const GraphicsController& graphics = GraphicsController::Instance();
    const bool isPortrait = !view.Of; // portraits always use all passes
    const bool hasRig = bool(ToonShadowPass::ShadowCamera);
    Shadows.Rig.reset();
    Shadows.Width = hasRig ? ToonShadowPass::ShadowMapWidth : 0;
    Shadows.Height = hasRig ? ToonShadowPass::ShadowMapHeight : 0;
    if (hasRig) Shadows.Rig = ToonShadowPass::ShadowProjMatrix * ToonShadowPass::ShadowViewMatrix;
    if (view.ShadowDistance > 0 && (isPortrait || graphics.EnableToonShadowMap) &&
        (hasRig || m_pipeline.Settings.MainLightShadows)) {
        queue.Add(Shadows);
        if (!isPortrait && m_ShadowEvent.HasHandlers()) queue.Add(m_ShadowEvent);
    }
    const bool isToon = isPortrait || graphics.EnableToon;
    if (isToon) queue.Add(Static);
    if (graphics.EnableSketch && m_pipeline.Settings.Occlusion) queue.Add(Strokes);
    if (isToon) queue.Add(Moving);
    if (graphics.EnableSketch && m_pipeline.Settings.Occlusion) queue.Add(FoundStrokes);
    if (isToon) queue.Add(Rest);
    if (view.HasSky) queue.Add(Sky);
    if ((isPortrait || graphics.EnableOutline) && m_pipeline.Settings.Outlines && view.HasOutlines) {
        m_OutlineBegin.When = m_OutlineEnd.When = Outlines.When;
        if (!isPortrait && m_OutlineBegin.HasHandlers()) queue.Add(m_OutlineBegin);
        queue.Add(Outlines);
        if (!isPortrait && m_OutlineEnd.HasHandlers()) queue.Add(m_OutlineEnd);
    }
    if (isToon) queue.Add(Transparent);
    if (isToon && view.Seen->Has(m_ToonMirrorPass.Filter.Tag)) queue.Add(m_ToonMirrorPass);
    // The copy is expensive for large screens: made only if something shows it.
    if (!graphics.EnablePostProcessing || !view.Seen->Has(m_ToonEffectPass.Filter.Tag)) return;
    queue.Add(m_TransparentTexturePass);
    queue.Add(m_ToonEffectPass);
}

} // namespace client
