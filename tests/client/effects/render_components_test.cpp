#include "client/effects/render_components.h"

#include "client/effects/graphics_controller.h"
#include "client/effects/outlines.h"
#include "client/effects/poison_circle_view.h"
#include "client/effects/render_texture_inst.h"
#include "client/effects/simple_render.h"
#include "client/screens/gui_info.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "sim/graphs/param_utils.h"
#include "tests/client/hud/hud_test.h"

namespace client {

struct RenderComponents : HudTest {
    engine::Object& Thing = engine::NewObject("Thing");
    void TearDown() override {
        Thing.Destroy();
        HudTest::TearDown();
    }
};

TEST_F(RenderComponents, WaterIsLitFromBehindTheCharacter) {
    const glm::vec3 light = Thing.Add<ToonPlaneWater>().LightAt({30, 0, 40});
    EXPECT_LT(glm::distance(light, glm::vec3(12, 80, 36)), 1e-3f);
}

TEST_F(RenderComponents, EachShellOfACloudIsThinner) {
    auto& cloud = Thing.Add<VolumeCloud>();
    cloud.m_BumpCount = 3;
    EXPECT_FLOAT_EQ(cloud.GetOffest(2), 0.02f);
    EXPECT_FLOAT_EQ(cloud.GetAlphaClip(2), 0.15f);
    EXPECT_FLOAT_EQ(cloud.GetColor(0).a, 1 / 3.f);
}

TEST_F(RenderComponents, ACameraRendersToTheImageWhileItIsEnabled) {
    Thing.Rect = std::make_unique<engine::Rect>();
    auto& picture = Thing.Add<engine::RawImage>();
    auto& camera = engine::NewObject("Eye", &Thing).Add<engine::Camera>();
    auto& shown = Thing.Add<RenderTextureInst>();
    shown.SetRenderCamera(&camera);
    const engine::TexturePtr texture = shown.Texture();
    EXPECT_TRUE(texture && picture.Texture == texture && camera.TargetTexture == texture);
    shown.OnPause(true);
    EXPECT_FALSE(camera.IsEnabled() || camera.TargetTexture || picture.Texture);
    shown.OnPause(false);
    EXPECT_TRUE(camera.IsEnabled() && camera.TargetTexture == texture);
}

// Compute buffers have room for what whole thread groups write.
TEST_F(RenderComponents, ComputeBuffersFitWholeThreadGroups) {
    auto& outline = Thing.Add<Outline>();
    outline.SetLines(std::vector<Line>(1000));
    EXPECT_EQ(outline.GroupCount(), 16u);
    EXPECT_EQ(outline.TrianglesBuffer().Count, 6144u);
    auto& shadow = Thing.Add<ShadowSmooth>();
    shadow.m_ComputeShader.Name = "ShadowEdge";
    shadow.Prepare(100, 300);
    EXPECT_EQ(shadow.GroupCount(), 2u);
    EXPECT_EQ(shadow.TrianglesBuffer().Count, 384u);
    EXPECT_EQ(shadow.EdgeVerticesBuffer().Count, 512u);
    EXPECT_EQ(shadow.EdgeTrianglesBuffer().Count, 768u);
    EXPECT_EQ(shadow.SmoothVertexCount(), 600u);
}

// The automatic mode comes between the highest and the lowest level.
TEST_F(RenderComponents, TestersStepThroughAllLevels) {
    GraphicsController& graphics = GraphicsController::Instance();
    GUIInfo& info = GUIInfo::Instance();
    info.SetQuality(2);
    graphics.AutoOptimize = true;
    for (const int level : {0, 1, 2, 3, 4}) {
        info.NextQuality();
        EXPECT_EQ(graphics.OptimizeLevel, level);
        EXPECT_FALSE(graphics.AutoOptimize);
    }
    info.NextQuality();
    EXPECT_TRUE(graphics.AutoOptimize);
    info.SetMSAA(0);
    for (const int samples : {2, 4, 8, 1}) {
        info.SetMSAA(info.MSAA() + 1);
        EXPECT_EQ(graphics.MsaaSampleCount(), samples);
    }
    for (int i = 0; i < 61; ++i) info.Measure(1 / 50.f, 40);
    EXPECT_EQ(GUIInfo::FpsStr() + " " + GUIInfo::LagStr(), "50.00 40");
    graphics.AutoOptimize = false;
    graphics.OptimizeLevel = 2;
}

// The battle's state graphs switch the fog of war on and off. It is off in the next battle.
TEST_F(BattleTest, GraphsSwitchTheFogOfWar) {
    const GraphicsController& graphics = GraphicsController::Instance();
    for (const auto& [value, isDark] : {std::pair(lockstep::FixedNum(1) / 2, false),
                                        {lockstep::FixedNum(1), true},
                                        {lockstep::FixedNum(0), false},
                                        {lockstep::FixedNum(1), true}}) {
        sim::Frame& frame = *VorlanTools::GetFrameVerified();
        sim::ParamUtils::ChangeNodeValue(&frame, frame.Global()->PoisonCircleEntity, PoisonCircleView::FovControlKey,
                                         value, false);
        Play(2);
        EXPECT_EQ(graphics.EnableFov(), isDark) << value.ToInt();
    }
    battle.reset();
    EXPECT_FALSE(graphics.EnableFov());
}

} // namespace client
