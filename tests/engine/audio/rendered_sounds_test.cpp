#include "engine/audio/rendered_sounds.h"

#include <gtest/gtest.h>

#include "common/file.h"
#include "engine/audio/sound_library.h"
#include "tests/engine/temp_content.h"

// The cache file of rendered sounds.
namespace engine {

constexpr const char* Recipes = R"({"Groups": {"Hits": {"Loudness": -20}, "Music": {"Loudness": -21}},
    "Instruments": {"Bell": {"Layers": [{"Env": [1, 100]}]}},
    "Sounds": {"Knock": {"Group": "Hits", "Layers": [{"Pitch": 300, "Env": [1, 50]}]}},
    "Music": {"Song": {"Bpm": 240, "Key": "D4", "Scale": "Major", "Tracks": [{"Play": "Bell", "A": "1 3 5 1"}]}}})";

struct RenderedSoundsTest : testing::Test {
    TempContent content;
    const std::string recipes = content.Path("content/Sounds.json"), kept = content.Path("sounds.bin");
    RenderedSoundsTest() { content.Write("Sounds.json", Recipes); }

    std::string RenderAll() { // renders all sounds, as at the start of the game
        SoundLibrary library;
        library.Load(recipes);
        library.SetCacheFiles({kept});
        library.RenderAll();
        return library.CacheContent();
    }
};

TEST_F(RenderedSoundsTest, AreReusedAtTheNextStart) {
    const std::string first = RenderAll();
    ASSERT_EQ(common::ReadFile(kept), first); // written before the library is destroyed
    RenderedSounds changed = ReadRenderedSounds(first, Recipes);
    ASSERT_EQ(changed.size(), 2u);
    changed["Knock"].Samples[0].assign(100, 7);
    common::WriteFile(kept, WriteRenderedSounds(changed, Recipes));
    EXPECT_EQ(RenderAll(), common::ReadFile(kept)) << "it was rendered again";
}

TEST_F(RenderedSoundsTest, InvalidFilesAreIgnored) {
    const std::string file = RenderAll();
    EXPECT_TRUE(ReadRenderedSounds(file, "other recipes").empty());
    for (size_t size : {size_t(0), size_t(7), size_t(20), file.size() - 1})
        EXPECT_TRUE(ReadRenderedSounds(file.substr(0, size), Recipes).empty()) << size;
    std::string damaged = file;
    damaged[damaged.size() / 2] ^= 1;
    common::WriteFile(kept, damaged);
    EXPECT_EQ(RenderAll(), file);
    EXPECT_EQ(common::ReadFile(kept), file);
}

} // namespace engine
