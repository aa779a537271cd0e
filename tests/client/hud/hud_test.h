#pragma once
#include <gtest/gtest.h>

#include <memory>

#include "common/content.h"
#include "engine/app/application.h"
#include "tests/content_folder.h"

namespace client {

// Battles without a picture, one after another in the same game.
struct HudTest : testing::Test {
    static void SetUpTestSuite() {
        common::SetContentFolder(SourceContentFolder);
        engine::ApplicationOptions options;
        options.Headless = true;
        App = std::make_unique<engine::Application>(options);
    }
    static void TearDownTestSuite() { App.reset(); }
    void TearDown() override { App->Frame(0); } // what the battle has left goes
    static inline std::unique_ptr<engine::Application> App;
    engine::Application& app = *App;
};

} // namespace client
