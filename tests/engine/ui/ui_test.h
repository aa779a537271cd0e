#pragma once
#include <gtest/gtest.h>

#include "common/content.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/ui.h"
#include "tests/content_folder.h"

// Fixture with an empty canvas of 1280 x 720 units, one pixel per unit, and the game's own look.
namespace engine {

struct InterfaceTest : testing::Test {
    InterfaceTest() : m_before(common::ContentFolder()) {
        common::SetContentFolder(SourceContentFolder);
        LoadLook();
        Screen::Set(1280, 720);
        Root = &NewObject("Interface");
        Root->Add<Canvas>();
    }
    ~InterfaceTest() override {
        for (int finger = -1; finger < 4; ++finger) Pointers::Cancel(finger);
        Root->Destroy();
        Step(0);
        common::SetContentFolder(m_before);
    }
    Object& Add(std::string text, Object* parent = nullptr) {
        std::unique_ptr<Object> made(&ReadTemplate(std::move(text), "test"));
        return Instantiate(*made, parent ? parent : Root.Get());
    }
    static void Step(float seconds = 0.016f) {
        Scene::Step(seconds);
        Interface::Step(seconds);
    }
    // From canvas to screen coordinates.
    static vec2 At(float x, float y) { return Screen::FromCanvas({x, y}); }

    Ref<Object> Root;

  private:
    std::string m_before;
};

} // namespace engine
