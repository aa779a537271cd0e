#pragma once
#include <gtest/gtest.h>

#include "client/framework/time_utils.h"
#include "client/framework/ui_manager.h"
#include "client/tables/resource_asset_config.h"
#include "common/content.h"
#include "common/task.h"
#include "engine/animation/tween.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

// Fixture with an interface of 1280 x 720 units; the test controls frames and clock.
namespace client {

using engine::Object, engine::Ref, glm::vec2;

class WidgetTest : public testing::Test {
  protected:
    WidgetTest() {
        engine::Scene::Quit(); // earlier tests may have left objects
        common::SetContentFolder(SourceContentFolder);
        engine::LoadLook();
        engine::Screen::Set(1280, 720);
        TimeUtils::SetClock([this] { return int64_t(Now * 1000); });
        Root = &engine::NewObject("Test", UIManager::Instance().Root("UITest"));
        Root->Rect = std::make_unique<engine::Rect>();
        Root->Rect->SizeDelta = {1280, 720};
        Step(5); // so that the first tap isn't taken for a quick second one
    }
    ~WidgetTest() override {
        for (int finger = -1; finger < 2; ++finger) engine::Pointers::Cancel(finger);
        Root->Destroy();
        Step(0);
        TimeUtils::SetClock({});
    }
    Object& Add(std::string text) {
        std::unique_ptr<Object> made(&engine::ReadTemplate(std::move(text), "test"));
        return engine::Instantiate(*made, Root.Get());
    }
    void Step(float seconds) {
        Now += seconds;
        common::MainThread::Pump();
        engine::Scene::Step(seconds);
        engine::Interface::Step(seconds);
    }
    void Wait(float seconds) {
        for (; seconds > 0.0001f; seconds -= 0.02f) Step(0.02f);
    }
    void Press(const Object& object) {
        const vec2 at = engine::LocalToScreen(object, vec2(0));
        engine::Pointers::Down(0, at);
        engine::Pointers::Up(0, at);
    }
    std::string Take() { return std::exchange(Notes, ""); }
    std::function<void()> Note(std::string text) {
        return [this, text] { Notes += text + " "; };
    }

    double Now = 1'700'000'000;
    Ref<Object> Root;
    std::string Notes;
};

} // namespace client
