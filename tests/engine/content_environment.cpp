#include <gtest/gtest.h>

#include "common/content.h"
#include "engine/audio/sound_clip.h"
#include "engine/scene/layers.h"
#include "engine/scene/template.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

// Tests can use their own content folder. Data cached for the whole process is loaded here, from the game's content.
namespace engine {
namespace {

struct GameContent : testing::Environment {
    void SetUp() override {
        LoadLook();
        Layers::Number("");
        FindSound("Button");
        testing::UnitTest::GetInstance()->listeners().Append(new RestoresContent);
    }
    struct RestoresContent : testing::EmptyTestEventListener {
        void OnTestSuiteStart(const testing::TestSuite&) override {
            if (common::ContentFolder() == SourceContentFolder) return;
            common::SetContentFolder(SourceContentFolder);
            ClearTemplates();
        }
    };
};
[[maybe_unused]] const testing::Environment* const Content = testing::AddGlobalTestEnvironment(new GameContent);

} // namespace
} // namespace engine
