#include <GLES3/gl3.h>
#include <SDL.h>
#include <gtest/gtest.h>

#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/camera.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

namespace engine {

// SDL does the same on Android, if the system has taken the context away in the background.
TEST(GraphicsContext, ANewOneShowsTheSamePicture) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    common::SetContentFolder(SourceContentFolder);
    std::unique_ptr<Application> app;
    try {
        app = std::make_unique<Application>(ApplicationOptions{.Title = "Context", .Width = 320, .Height = 180});
    } catch (const common::Error& error) {
        GTEST_SKIP() << "no OpenGL here: " << error.what();
    }
    NewObject("Eye").Add<Camera>().LookAt({0, 3, -4}, {0, 1, 0});
    Object& canvas = NewObject("Interface");
    canvas.Add<Canvas>();
    auto show = [&](const std::string& model, float x) {
        Object& thing = NewObject(model);
        thing.Position.x = x;
        thing.Add<ModelRenderer>().model = model;
        Object& portrait = NewObject("Portrait", &canvas);
        portrait.Rect = std::make_unique<Rect>();
        portrait.Rect->Position.x = 90 * x;
        portrait.Add<RawImage>().Texture = app->GetPipeline().DrawModel(model, Pipeline::Portrait::Whole, 64, 64);
    };
    auto send = [&](uint32_t type) {
        SDL_Event event{};
        event.type = type;
        SDL_PushEvent(&event);
        app->Frame(0);
    };
    show("Barrel", 0);
    float x = -1;
    for (const char* late : {"Ilmari", "Hedda"}) {
        send(SDL_APP_WILLENTERBACKGROUND);
        show(late, x); // SDL stops the game only some frames after the event
        x = 1;
        app->Frame(0);
        const std::vector<uint8_t> before = app->Picture();
        app->Frame(0);
        SDL_Window* window = SDL_GL_GetCurrentWindow();
        SDL_GL_DeleteContext(SDL_GL_GetCurrentContext());
        SDL_GL_CreateContext(window);
        glClear(GL_COLOR_BUFFER_BIT); // the window still has the old picture
        send(SDL_APP_DIDENTERFOREGROUND);
        EXPECT_TRUE(app->Picture() == before) << late;
    }
}

} // namespace engine
