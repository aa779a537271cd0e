#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/picture.h"
#include "engine/scene/template.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

namespace engine {

// Draws the whole kit in all its states. With the variable PICTURES it leaves the pictures in that folder:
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
    Object& root = NewObject("Interface");
    root.Add<Canvas>();
    for (const std::string page : {"kit_pressed", "kit_shown"}) {
        const std::string file = TestContentFolder + "/../engine/ui/" + page + ".json";
        std::stringstream text;
        text << std::ifstream(file).rdbuf();
        std::unique_ptr<Object> made(&ReadTemplate(text.str(), file));
        Object& sheet = Instantiate(*made, &root);
        app->Frame(0.1);
        for (Button* button : sheet.AllBelow<Button>())
            if (button->Owner().Name.ends_with("Down")) {
                Pointer finger;
                button->OnPointerDown(finger);
            }
        if (Object* field = sheet.FindBelow("Written")) field->Get<InputField>()->Activate();
        for (int i = 0; i < 3; ++i) app->Frame(0.1);
        EXPECT_LE(app->Figures().InterfaceDraws, 5);
        const std::vector<uint8_t> pixels = app->Picture();
        ASSERT_EQ(pixels.size(), 1280u * 720 * 4);
        if (folder) SavePicture(std::string(folder) + "/" + page + ".png", {1280, 720, pixels});
        sheet.Destroy();
    }
    root.Destroy();
    app->Frame(0.1);
}

} // namespace engine
