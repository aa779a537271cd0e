#include <gtest/gtest.h>

#include "client/bridge/camera_follow.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/poison_circle_view.h"
#include "client/effects/runtime_info.h"
#include "client/effects/shadow_map.h"
#include "client/effects/toon_render_feature.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/pipeline.h"
#include "engine/scene/scene.h"
#include "tests/content_folder.h"

namespace client {

class Drawing : public testing::Test {
  protected:
    Drawing() { common::SetContentFolder(SourceContentFolder); }
    ~Drawing() override {
        GraphicsController& graphics = GraphicsController::Instance();
        graphics.AutoOptimize = false;
        graphics.OptimizeLevel = 2;
        graphics.EnableToon = graphics.EnableOutline = graphics.EnableSketch = graphics.EnablePostProcessing = true;
    }
    engine::Application m_app{{.Title = "Drawing", .Headless = true}};
};

// A quality level stays for at least a thousand frames. Then twenty fast or ten slow ones change it by one step.
TEST_F(Drawing, QualityFollowsTheFrameRate) {
    RuntimeInfo& info = RuntimeInfo::Instance();
    GraphicsController& graphics = GraphicsController::Instance();
    graphics.AutoOptimize = false;
    graphics.OptimizeLevel = 3;
    info.Optimize();
    EXPECT_FLOAT_EQ(graphics.RenderScale(), 0.85f);
    graphics.AutoOptimize = true;
    auto play = [&](int frames, float seconds) {
        for (int i = 0; i < frames; ++i) {
            info.Measure(seconds);
            info.Optimize();
        }
    };
    play(1000, 1 / 61.f);
    EXPECT_EQ(info.OptimizeLevel * 10 + info.OptimizeType, 31);
    play(1, 1 / 61.f);
    EXPECT_EQ(info.OptimizeLevel * 10 + info.OptimizeType, 30);
    play(1001, 1 / 61.f);
    EXPECT_EQ(info.OptimizeLevel * 10 + info.OptimizeType, 41);
    EXPECT_FLOAT_EQ(graphics.RenderScale(), 0.85f) << "only the render scale's step applies it";
    play(1001, 1 / 61.f);
    EXPECT_EQ(info.OptimizeLevel * 10 + info.OptimizeType, 40);
    EXPECT_FLOAT_EQ(graphics.RenderScale(), 1);
    play(10000, 1 / 20.f);
    EXPECT_EQ(info.OptimizeLevel, 0);
    EXPECT_FLOAT_EQ(graphics.RenderScale(), 0.6f);
    EXPECT_FALSE(graphics.EnableOutline || graphics.EnableSketch);

    m_app.TargetFrameRate = 30; // a low target isn't a low frame rate
    play(20000, 1 / 30.f);
    EXPECT_EQ(info.OptimizeLevel, RuntimeInfo::OptimizeLevelMax);
    RuntimeInfo::SetIsInGame(true);
    EXPECT_FLOAT_EQ(graphics.RenderScale(), 1) << "the battle's render scale is applied with the next level";
    play(2500, 1 / 20.f); // below the target
    EXPECT_EQ(info.OptimizeLevel, 3);
    EXPECT_FLOAT_EQ(graphics.RenderScale(), 0.75f);
    RuntimeInfo::SetIsInGame(false);
}

TEST_F(Drawing, SettingsSelectTheRenderPasses) {
    OfflineBattleScene battle({.Steered = false});
    auto draw = [&](int frames = 1) {
        for (int i = 0; i < frames; ++i) m_app.Frame(1 / 30.);
        return engine::Pipeline::Main->Commands().Text();
    };
    auto has = [](const std::string& text, const char* pass) { return text.find(pass) != text.npos; };
    const std::string all = draw(30 * 12);
    for (const char* pass : {"shadows", "still", "strokes", "moving", "outlines", "transparent"})
        EXPECT_TRUE(has(all, pass)) << pass;
    EXPECT_GT(PoisonCircleView::Position.w, 0);
    const engine::PropertyId circle = engine::Property("_DamageCirclePositionWS");
    EXPECT_EQ(engine::Pipeline::Main->Global(circle).w, PoisonCircleView::Position.w);
    GraphicsController& graphics = GraphicsController::Instance();
    graphics.EnableOutline = graphics.EnableSketch = false;
    const std::string cheap = draw();
    EXPECT_FALSE(has(cheap, "outlines") || has(cheap, "strokes"));
    graphics.EnableToon = false;
    EXPECT_FALSE(has(draw(), "moving"));
}

TEST_F(Drawing, TheLastEnabledRigCastsTheShadows) {
    engine::Object* rigs[2];
    for (engine::Object*& rig : rigs) {
        rig = &engine::NewObject("Rig");
        rig->Add<engine::Camera>();
        rig->Add<ShadowMap>();
    }
    const engine::Camera* last = rigs[1]->Get<engine::Camera>();
    EXPECT_EQ(ToonShadowPass::ShadowCamera, last);
    m_app.Frame(1 / 30.);
    EXPECT_EQ(ToonShadowPass::ShadowViewMatrix, last->View());
    rigs[1]->SetActive(false);
    EXPECT_EQ(ToonShadowPass::ShadowCamera, last);
    rigs[0]->SetActive(false);
    EXPECT_FALSE(ToonShadowPass::ShadowCamera);
}

} // namespace client
