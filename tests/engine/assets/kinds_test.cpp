#include <gtest/gtest.h>

#include <algorithm>
#include <ranges>

#include "common/content.h"
#include "common/log.h"
#include "engine/animation/clip.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/audio/sound_clip.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/render/picture.h"
#include "engine/render/pipeline.h"
#include "engine/ui/sprite.h"
#include "tests/content_folder.h"
#include "tests/engine/temp_content.h"

// Assets of other engine folders can be loaded by key.
namespace engine {

TEST(AssetKinds, LoadByKey) {
    FindSound("none"); // loads the sound library before the content folder changes
    TempContent content;
    content.Write("Effects/Glow.json",
                  R"({"Shader": "Lit", "Queue": 3100, "Values": {"_Width": 0.5, "_Area": [1, 2]}})");
    SavePicture(content.Path("content/Face.png"), {2, 1, {255, 0, 0, 255, 0, 0, 255, 255}});
    EXPECT_EQ(Load<Texture>("Assets/Face.png").Width(), 2);
    EXPECT_EQ(Load<Sprite>("Face.png").Texture->Width(), 2);
    EXPECT_TRUE(Load<Sprite>("Assets/Packages/Sprites/Pistol.png").IsIcon); // a vector icon, not a file
    const Material& glow = Load<Material>("Assets/Effects/Glow.mat");
    EXPECT_EQ(glow.RenderQueue, 3100);
    EXPECT_EQ(glow.Values.Float(Property("_Width")), 0.5f);
    EXPECT_EQ(glow.Values.Vector(Property("_Area")).y, 2);

    int64_t errors = common::SimLog::ErrorCount();
    content.Write("Broken.png", "no picture");
    content.Write("Bad.json", R"({"Shader": "Nothing"})");
    EXPECT_EQ(Load<Texture>("Broken.png").Width(), WhiteTexture()->Width());
    EXPECT_EQ(Load<Material>("Bad.mat").RenderQueue, 2000);
    EXPECT_EQ(Load<AnimationClip>("Nowhere.anim").length, 0);
    EXPECT_EQ(Load<SoundClip>("Nowhere.mp3").Seconds(), 0);
    EXPECT_GE(common::SimLog::ErrorCount(), errors + 3);
}

// A second application in the same process: cached textures must be uploaded to its new device.
TEST(AssetKinds, CachedTexturesAreUploadedToANewDevice) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    common::SetContentFolder(SourceContentFolder);
    std::vector<uint8_t> first;
    for (int run = 0; run < 2; ++run) {
        std::unique_ptr<Application> app;
        try {
            app = std::make_unique<Application>(ApplicationOptions{.Title = "Pictures", .Samples = 1});
        } catch (const common::Error& error) {
            GTEST_SKIP() << "no OpenGL here: " << error.what();
        }
        const std::vector<uint8_t> pixels =
            app->GetPipeline().Read(*Sprites::Get("UI/Maps/Harbour.png").Texture).Pixels;
        EXPECT_GT(std::ranges::max(pixels | std::views::take(3)), 0);
        if (run == 0) first = pixels;
        EXPECT_TRUE(pixels == first);
        EXPECT_EQ(app->GetPipeline().Read(*WhiteTexture()).Pixels, std::vector<uint8_t>(4, 255));
    }
}

} // namespace engine
