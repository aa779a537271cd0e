#pragma once
#include "client/effects/render_events.h"
#include "client/effects/toon_settings.h"
#include "common/lifetimes.h"
#include "engine/render/scene_passes.h"
#include "engine/scene/ref.h"

// The battle's render feature: selects the passes by the graphics settings, adds mirrored objects and distortion
// effects, and sets the shaders' global values for fog, poison and the fog of war.
namespace engine {
struct Camera;
struct Light;
} // namespace engine
namespace client {

class CameraFollow;

struct ToonRenderSetting { // settings of one pass; queueTo is exclusive
    engine::Stage renderPassEvent = engine::Stage::AfterOpaques;
    int queueFrom = 0, queueTo = 5000;
    engine::DrawOrder sortingCriteria = engine::DrawOrder::Natural;
    RECORD(ToonRenderSetting, 0, renderPassEvent, queueFrom, queueTo, sortingCriteria)
};

// The camera and the light that shadows are rendered from instead of the sun. None: the sun.
namespace ToonShadowPass {
inline engine::Ref<engine::Camera> ShadowCamera;
inline engine::Ref<engine::Light> ShadowLight;
inline auto& ShadowViewMatrix = common::PerGame<glm::mat4>(0);
inline auto& ShadowProjMatrix = common::PerGame<glm::mat4>(0);
constexpr int ShadowMapWidth = 1280, ShadowMapHeight = 720;
} // namespace ToonShadowPass

// A reduced copy of the rendered image, for effects that distort what is behind them.
struct TransparentTexturePass : engine::RenderPass {
    static constexpr float RenderScale = 0.6f;
    static inline engine::TexturePtr Destination;
    TransparentTexturePass();
    void SetUp(engine::CommandBuffer& out, const engine::RenderView& view) override;
    void Execute(engine::CommandBuffer& out, const engine::RenderView& view) override;
    void Dispose() override { Destination = nullptr; }
};
struct ToonEffectPass : engine::DrawPass {
    ToonEffectPass();
    void Execute(engine::CommandBuffer& out, const engine::RenderView& view) override;
};

// For testers: the more often a pixel is drawn, the brighter it is.
struct OverdrawPass : engine::RenderPass {
    OverdrawPass() { Name = "Overdraw"; }
    void Execute(engine::CommandBuffer& out, const engine::RenderView& view) override;
};

class ToonRenderFeature : public engine::SceneFeature {
  public:
    static constexpr const char* Path = "Assets/Packages/Configs/ToonRenderFeature.asset";
    static constexpr int DefaultIndex = 0, UIIndex = 1, OverdrawIndex = 2; // index of a camera's renderer
    static void Install(); // replaces the engine's own feature; once for each pipeline

    // Shared by all cameras. Changes take effect in the next frame.
    static inline auto& S_FogSetting = common::PerGame<FogSetting>();
    static inline auto& S_DamageCircleSetting = common::PerGame<DamageCircleSetting>();
    static inline auto& S_FovSetting = common::PerGame<FovSetting>();
    static inline engine::Ref<CameraFollow> s_CameraFollow; // its player's position is a global value of the shaders
    static void CheckCameraFollow();                        // finds it again in the next battle

    explicit ToonRenderFeature(engine::Pipeline& pipeline) : SceneFeature(pipeline), m_pipeline(pipeline) {}
    void Create() override;
    void BeginFrame() override;
    void AddPasses(engine::PassQueue& queue, const engine::RenderView& view) override;
    void Dispose() override;

  private:
    engine::Pipeline& m_pipeline;
    float m_dusk = 0; // current strength of the fog of war, 0 to 1
    engine::DrawPass m_ToonMirrorPass{
        "Toon Mirror Pass", engine::Stage::AfterTransparents, {.Tag = engine::PassTag("ToonMirror")}};
    TransparentTexturePass m_TransparentTexturePass;
    ToonEffectPass m_ToonEffectPass;
    OverdrawPass m_OverdrawPass;
    RenderEventPass m_OutlineBegin{RenderPipelineManagerExtensions::OnRenderToonOutlineBegin},
        m_OutlineEnd{RenderPipelineManagerExtensions::OnRenderToonOutlineEnd};
    ToonShadowEventPass m_ShadowEvent{Shadows};
};

} // namespace client
