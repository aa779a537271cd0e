#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "common/content.h"
#include "common/file.h"
#include "engine/app/application.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/render/picture.h"
#include "engine/scene/template.h"
#include "engine/ui/interface_shader.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

namespace engine {

struct EnterKey : Component {}; // stands for the game's component, which the kit's buttons refer to
COMPONENT(EnterKey, Component)

// Gives each image below "Materials" the shader that it is named after, in the middle of its effect.
static void ShowMaterials(Object& sheet) {
    Object* row = sheet.FindBelow("Materials");
    if (!row) return;
    for (Image* image : row->AllBelow<Image>()) {
        auto material = std::make_shared<Material>("UI/" + image->Owner().Name);
        EXPECT_TRUE(InterfaceShaderText(material->Shader())) << image->Owner().Name;
        PropertyBlock& values = material->Values;
        values.Set(Property("_Color"), vec4(1.6f));
        values.Set(Property("_MaskTex_ST"), vec4(3, 1, 0, 0));
        values.Set(Property("_MaskTex"), Sprites::Get("Fading").Texture);
        values.Set(Property("_BlendTex"), BlackTexture());
        values.Set(Property("_AlphaClip"), 0.5f);
        values.Set(Property("_Offset"), vec4(0.3f, 0, 0, 0));
        values.Set(Property("_ScanFactor"), vec4(0.5f, 0.5f, 0, 0));
        values.Set(Property("_ScanDirection"), vec4(1, 0.3f, 0, 0));
        values.Set(Property("_ScanAlpha"), vec4(1));
        values.Set(Property("_ScanLineColor"), vec4(1));
        values.Set(Property("_Param1"), vec4(1));
        material->EnableKeyword("ENABLE_SCAN_LINE");
        image->Material = material;
    }
}

// Renders the whole UI kit in all states and checks the number of draw calls. If the environment variable PICTURES is
// set, it saves the images in that folder:
//     PICTURES=/tmp build/tests/tests_engine --gtest_filter='Sheet.*'
TEST(Sheet, TheKitIsDrawnInFewDraws) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    common::SetContentFolder(SourceContentFolder);
    std::unique_ptr<Application> app;
    try {
        app = std::make_unique<Application>(ApplicationOptions{.Title = "Sheet", .Samples = 1});
    } catch (const common::Error& error) {
        GTEST_SKIP() << "no OpenGL here: " << error.what();
    }
    const char* folder = std::getenv("PICTURES");
    std::vector<uint8_t> fading; // alpha from 0 to 1, left to right
    for (int i = 0; i < 256; ++i) fading.insert(fading.end(), 4, uint8_t(i));
    Sprites::Add("Fading", MakeTexture({.Width = 256, .Height = 1}, fading.data()));
    std::vector<uint8_t> round;
    for (int i = 0; i < 128 * 128; ++i)
        round.insert(round.end(), 4, glm::length(vec2(i % 128, i / 128) - 63.5f) < 62 ? 255 : 0);
    Sprites::Add("Round", MakeTexture({.Width = 128, .Height = 128}, round.data()));
    Object& root = NewObject("Interface");
    root.Add<Canvas>();
    for (const std::string page : {"kit_pressed", "kit_shown", "kit_masked"}) {
        const std::string file = TestContentFolder + "/../engine/ui/" + page + ".json";
        std::unique_ptr<Object> made(&ReadTemplate(common::ReadFile(file), file));
        Object& sheet = Instantiate(*made, &root);
        app->Frame(0.1);
        for (Button* button : sheet.AllBelow<Button>())
            if (button->Owner().Name.ends_with("Down")) {
                Pointer finger;
                button->OnPointerDown(finger);
            }
        if (Object* field = sheet.FindBelow("Written")) field->Get<InputField>()->Activate();
        for (int i = 0; i < 9; ++i) app->Frame(0.1);
        EXPECT_LE(app->Figures().InterfaceDraws, page == "kit_masked" ? 6 : 5);
        ShowMaterials(sheet);
        app->Frame(0.1);
        const std::vector<uint8_t> pixels = app->Picture();
        ASSERT_EQ(pixels.size(), 1280u * 720 * 4);
        if (folder) SavePicture(std::string(folder) + "/" + page + ".png", {1280, 720, pixels});
        sheet.Destroy();
    }
    // The outline of a small icon ends within its picture: the corner stays transparent.
    std::unique_ptr<Object> made(&ReadTemplate(
        R"({"Rect": ["Center", 0, 0, 20, 20], "Image": {"sprite": "Skull", "outline": 3, "outlineColor": "#FF0000"}})",
        "icon"));
    const auto cornerOf = [&] {
        app->Frame(0.1);
        const std::vector<uint8_t> pixels = app->Picture();
        return std::vector<uint8_t>(&pixels[(351 * 1280 + 631) * 4], &pixels[(351 * 1280 + 631) * 4] + 3);
    };
    const std::vector<uint8_t> before = cornerOf();
    Instantiate(*made, &root);
    EXPECT_EQ(cornerOf(), before);
    root.Destroy();
    app->Frame(0.1);
}

} // namespace engine
