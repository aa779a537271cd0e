#pragma once
#include <gtest/gtest.h>

#include "common/content.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "tests/content_folder.h"

namespace engine {

// An empty scene with a camera at (0, 10, -10) looking at the origin, on a null device: tests read the commands.
struct DrawnScene : testing::Test {
    DrawnScene() {
        common::SetContentFolder(TestContentFolder);
        Drawing = std::make_unique<Pipeline>(GraphicsDevice::Null());
        Drawing->Settings.MainLightShadows = false;
        Eye = &NewObject("Camera").Add<Camera>();
        Eye->LookAt({0, 10, -10}, {0, 0, 0});
    }
    ~DrawnScene() override {
        for (const Ref<Object>& each : Made)
            if (each) each->Destroy();
        Eye->Owner().Destroy();
        Scene::Step(0);
    }

    Object& Make(const char* name, glm::vec3 at = {0, 0, 0}) {
        Object& made = NewObject(name);
        made.Position = at;
        Made.push_back(&made);
        return made;
    }
    template <class T = ModelRenderer>
    T& Show(const char* model, glm::vec3 at = {0, 0, 0}, Look look = Look::Plain) {
        T& shown = Make(model, at).Add<T>();
        shown.model = model;
        shown.look = look;
        return shown;
    }
    // The commands of one pass, as text.
    std::string Pass(const std::string& name) {
        Draw();
        const std::string text = Drawing->Commands().Text();
        const size_t start = text.find("-- " + name + "\n");
        if (start == std::string::npos) return "no such pass";
        const size_t from = start + name.size() + 4;
        return text.substr(from, text.find("-- ", from) - from);
    }
    void Draw() {
        Drawing->Collect();
        Drawing->Record(0);
        Drawing->Run();
    }

    std::unique_ptr<Pipeline> Drawing;
    Camera* Eye;
    std::vector<Ref<Object>> Made;
};

} // namespace engine
