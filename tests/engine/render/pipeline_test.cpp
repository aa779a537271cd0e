#include "engine/render/scene_passes.h"
#include "tests/engine/render/scene_fixture.h"

namespace engine {

struct PipelineTest : DrawnScene {};

// Material values that effects change are per-instance: seven characters with different materials need one draw call.
TEST_F(PipelineTest, BatchesObjectsWithDifferentMaterials) {
    for (int i = 0; i < 7; ++i) {
        CharacterModel& each = Show<CharacterModel>("Figure", {i - 3, 0, 0}, Look::Solid);
        Material& own = each.OwnMaterial();
        own.Values.Set(BaseColor, glm::vec4(1, float(i) / 7, 0, 1));
        own.EnableKeyword("ENABLE_BLINK");
        own.Values.Set(BlinkIntensity, float(i));
    }
    EXPECT_EQ(Pass("moving"), "use lit depth less write\ndraw 284 triangles x 7\n");
    EXPECT_EQ(Drawing->Commands().Joints.size(), size_t(7 * JointCount * 3));
}

TEST_F(PipelineTest, UsesSeparateDrawsForDifferentState) {
    struct Case {
        const char* What;
        std::function<void(ModelRenderer&)> Change;
        const char* Pass;
        const char* Lines;
    };
    const Case cases[] = {
        {"transparent, with a depth pre-pass", [](ModelRenderer& it) { it.OwnMaterial().RenderQueue = 3001; },
         "transparent",
         "use depth depth less write\ndraw 44 triangles x 1\nuse lit depth less blend\ndraw 44 triangles x 1\n"},
        {"dissolving, with a program of its own",
         [](ModelRenderer& it) { it.OwnMaterial().EnableKeyword("ENABLE_DISLOVE"); }, "moving",
         "use lit depth less write\ndraw 44 triangles x 1\nuse lit, dissolving depth less write\ndraw 44 triangles x "
         "1\n"},
        {"dissolving with drifting vertices",
         [](ModelRenderer& it) {
             it.OwnMaterial().EnableKeyword("ENABLE_DISLOVE");
             it.OwnMaterial().EnableKeyword("ENABLE_DISLOVE_VERTEX");
         },
         "moving",
         "use lit depth less write\ndraw 44 triangles x 1\nuse lit, drifting depth less write\ndraw 44 triangles x "
         "1\n"},
        {"with a value that doesn't fit into InstanceData",
         [](ModelRenderer& it) { it.OwnMaterial().Values.Set(Property("_Wobble"), 2.f); }, "moving",
         "use lit depth less write\ndraw 44 triangles x 1\nvalues _Wobble\ndraw 44 triangles x 1\n"},
        {"with a pass switched off", [](ModelRenderer& it) { it.OwnMaterial().SetPassEnabled("ToonOutline", false); },
         "outlines", "use outline depth less write\ndraw 44 triangles x 1\n"},
    };
    Show("Box", {-2, 0, 0});
    for (const Case& each : cases) {
        ModelRenderer& other = Show("Box", {2, 0, 0});
        each.Change(other);
        EXPECT_EQ(Pass(each.Pass), each.Lines) << each.What;
        other.Owner().Destroy();
        Scene::Step(0);
    }
}

TEST_F(PipelineTest, ARenderersOwnValuesOverrideTheMaterial) {
    ModelRenderer &first = Show("Box", {-2, 0, 0}), &second = Show("Box", {2, 0, 0});
    first.OwnMaterial().Values.Set(BaseColor, Color{10, 20, 30});
    EXPECT_EQ(&first.OwnMaterial(), &first.OwnMaterial());
    PropertyBlock block;
    block.Set(BaseColor, Color{200, 0, 0});
    first.SetPropertyBlock(block);
    block.Clear(); // no effect: the renderer has a copy
    auto colorAt = [&](float x) {
        Draw();
        for (const InstanceData& each : Drawing->Commands().Instances)
            if (each.Row[0].w == x) return each.Base;
        return Color{1, 1, 1, 1};
    };
    EXPECT_EQ(colorAt(-2), (Color{200, 0, 0}));
    EXPECT_EQ(colorAt(2), Color());
    first.ClearPropertyBlock();
    EXPECT_EQ(colorAt(-2), (Color{10, 20, 30}));
    EXPECT_FALSE(second.HasPropertyBlock());
}

// A feature's passes run by stage. After a pass with its own target, the camera's target is restored.
TEST_F(PipelineTest, RunsPassesOfFeaturesByStage) {
    struct Noted final : RenderPass {
        Noted(const char* name, Stage when, bool own, std::string& log) : Log(log) {
            Name = name;
            When = when;
            HasOwnTarget = own;
        }
        void SetUp(CommandBuffer&, const RenderView&) override { Log += std::string(Name) + " set up, "; }
        void Configure(CommandBuffer& out, const RenderView& view) override {
            if (HasOwnTarget) out.SetTarget({view.Begin.To, 320, 200, true, true, {}, {0, 0, 1, 1}});
        }
        void Execute(CommandBuffer&, const RenderView& view) override {
            Log += "run, ";
            EXPECT_TRUE(view.Of);
        }
        void CleanUp(CommandBuffer&, const RenderView&) override { Log += "clean up; "; }
        void Dispose() override { Log += std::string(Name) + " gone; "; }
        std::string& Log;
    };
    struct Feature final : RenderFeature {
        explicit Feature(std::string& log)
            : Last("last", Stage::AfterTransparents, false, log), Copy("copy", Stage::AfterOpaques, true, log) {}
        void AddPasses(PassQueue& queue, const RenderView&) override {
            queue.Add(Last);
            queue.Add(Copy);
        }
        void Dispose() override { Copy.Dispose(); }
        Noted Last, Copy;
    };
    std::string log;
    RenderFeature& feature = Drawing->AddFeature(std::make_unique<Feature>(log));
    Draw();
    EXPECT_EQ(log, "copy set up, run, clean up; last set up, run, clean up; ");
    std::string order;
    const std::string text = Drawing->Commands().Text();
    for (size_t at = text.find("\n-- "); at != std::string::npos; at = text.find("\n-- ", at + 1))
        order += text.substr(at + 4, text.find('\n', at + 1) - at - 4) + " ";
    EXPECT_EQ(order, "still strokes moving strokes over roofs rest sky outlines copy transparent last window ");
    EXPECT_NE(text.find("-- copy\ntarget texture 320x200 clear\ntarget texture 1280x720\n-- transparent"),
              std::string::npos);
    feature.IsEnabled = false;
    log.clear();
    Draw();
    Drawing->RemoveFeature(feature);
    EXPECT_EQ(log, "copy gone; ");
}

TEST_F(PipelineTest, ReportsVisibilityChangesToListeners) {
    struct Witness : Component, VisibilityListener {
        void OnVisible(bool isVisible) override { Heard += isVisible ? "in " : "out "; }
        std::string Heard;
    };
    static ClassInfo& type = ClassOf<Witness>;
    type.Name = "Witness";
    type.Base = &ClassOf<Component>;
    type.Create = []() -> Component* { return new Witness; };
    ModelRenderer& box = Show("Box");
    Witness& witness = box.Owner().Add<Witness>();
    Draw();
    Draw();
    EXPECT_TRUE(box.IsVisible());
    box.Owner().Position.x = 500;
    Draw();
    EXPECT_FALSE(box.IsVisible());
    box.Owner().Position.x = 0;
    box.Owner().Layer = 5;
    Eye->CullingMask = ~(1u << 5);
    Draw();
    Eye->CullingMask = ~0u;
    Draw();
    EXPECT_EQ(witness.Heard, "in out in ");
}

// Static objects between a camera and the player's own hero use a program that cuts them open.
TEST_F(PipelineTest, CutsOpenWhatHidesTheHero) {
    Surroundings around;
    const Mesh wall(Drawing->Models().Build("Box", {{"w", 3}}, {}));
    const Material look("Lit");
    around.Static.Add(wall, look, InstanceData::At(glm::mat4(1)));
    Drawing->Show(&around);
    struct Case {
        glm::vec3 Hero;
        float Radius;
        const char* Program;
    };
    for (const Case& each : {Case{{0, 0, 3}, 1.6f, "lit, cut"}, {{0, 0, -8}, 1.6f, "lit"}, {{0, 0, 3}, 0, "lit"}}) {
        Drawing->KeepInSight(each.Hero, each.Radius);
        EXPECT_EQ(Pass("still"), std::string("use ") + each.Program + " depth less write\ndraw 44 triangles x 1\n");
    }
    Drawing->Show(nullptr);
}

// Hidden characters fade out, and must not remain visible in the water.
TEST_F(PipelineTest, MirrorsOnlyVisibleCharactersBesideWater) {
    struct Mirrors final : RenderFeature {
        void AddPasses(PassQueue& queue, const RenderView&) override { queue.Add(Water); }
        DrawPass Water{"mirrors", Stage::AfterTransparents, {.Tag = Tags::Mirror}};
    };
    Drawing->AddFeature(std::make_unique<Mirrors>());
    Surroundings around;
    around.Water = {{-50, -50, 50, 0}};
    Drawing->Show(&around);
    Show("Box", {2, 0, .5f});
    CharacterModel& hero = Show<CharacterModel>("Figure", {0, 0, .5f}, Look::Solid);
    EXPECT_EQ(Pass("mirrors"), "use lit, mirrored depth less blend\ndraw 284 triangles x 1\n");
    hero.Owner().Position.z = 8;
    EXPECT_EQ(Pass("mirrors"), "") << "far from the water";
    hero.Owner().Position.z = .5f;
    hero.OwnMaterial().RenderQueue = TransparentFrom + 1;
    EXPECT_EQ(Pass("mirrors"), "") << "fading";
    Drawing->Show(nullptr);
}

TEST_F(PipelineTest, AMissingModelIsReplacedByABox) {
    Show("Nobody made this");
    EXPECT_EQ(Pass("moving"), "use lit depth less write\ndraw 44 triangles x 1\n");
}

// The device binds global textures when it sets a program, so the same program has to be set again.
TEST(CommandBuffer, AGlobalTextureIsBoundByTheNextUse) {
    CommandBuffer commands;
    for (int i = 0; i < 2; ++i) commands.Use(0, {});
    EXPECT_EQ(commands.Count().States, 1);
    commands.SetGlobal(Property("_MainTex"), nullptr);
    commands.Use(0, {});
    EXPECT_EQ(commands.Count().States, 2);
}

TEST_F(PipelineTest, KeepsGlobalValuesAndKeywords) {
    const PropertyId circle = Property("_DamageCirclePositionWS"), map = Property("_BlindSpotSample");
    Drawing->SetGlobal(circle, {1, 2, 3, 4});
    const std::vector<float> depths(1080, 7);
    Drawing->SetGlobal(map, depths);
    Drawing->SetGlobalKeyword("DUV_FOV", true);
    Draw();
    const std::string text = Drawing->Commands().Text();
    EXPECT_NE(text.find("set _DamageCirclePositionWS 1 2 3 4\n"), std::string::npos);
    EXPECT_NE(text.find("set _GlobalKeywords 0 1 0 0\n"), std::string::npos);
    EXPECT_EQ(Drawing->Global(circle), glm::vec4(1, 2, 3, 4));
    EXPECT_TRUE(Drawing->IsGlobalKeywordOn("DUV_FOV"));
    Drawing->SetGlobalKeyword("DUV_FOV", false);
    EXPECT_FALSE(Drawing->IsGlobalKeywordOn("DUV_FOV"));
}

} // namespace engine
