#pragma once
#include "client/framework/ui_manager.h"
#include "client/net/match_utils.h"
#include "client/setup/screen_hooks.h"
#include "client/tables/multilingual_asset_config.h"
#include "engine/ui/canvas.h"
#include "tests/client/running_client.h"
#include "tools/pictures/fingers.h"

namespace client {

// A new player, signed in as a guest, who sees the lobby.
class LobbyClient : public RunningClient {
  protected:
    using RunningClient::RunningClient;
    void SetUp() override {
        ConnectScreens();
        UIManager::Instance().LoadCommon();
        ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
        Press("Guest");
        ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 20'000)) << Log;
        if (SkipsGuide) SkipGuide();
        Problems.clear(); // left by an earlier client in this process
    }
    static std::string Localized(const char* key) { return MultilingualAssetConfig::GetContentByKey(key); }
    static Object* Any(const char* name) { return engine::Scene::Find(name); }
    bool IsFree(const char* button) { return Node(button) && Node(button)->Get<engine::Button>()->interactable; }
    bool Shows(const char* name) { return Node(name) && Node(name)->IsActiveInScene(); }
    std::string TextOf(const char* name) {
        Object* node = Node(name);
        auto* text = node ? node->Get<engine::Text>() : nullptr;
        if (!text && node) text = node->GetBelow<engine::Text>();
        return text ? text->text : "";
    }
    static bool Reads(const std::string& words) { // whether any text on the screen contains the words
        for (auto* text : Any("MainUINode")->AllBelow<engine::Text>())
            if (text->Owner().IsActiveInScene() && text->text.find(words) != std::string::npos) return true;
        return false;
    }
    // Touch input.
    static glm::vec2 MiddleOf(const Object& object) { // in pixels
        const engine::Box2 box = engine::BoxOf(object);
        return engine::LocalToScreen(object, (box.Min + box.Max) * 0.5f);
    }
    void TapAt(glm::vec2 screen) {
        const glm::vec2 size(engine::Screen::Width(), engine::Screen::Height());
        const glm::vec2 at{screen.x * 1280 / size.x, 720 - screen.y * 720 / size.y};
        for (const uint32_t what : {SDL_FINGERDOWN, SDL_FINGERUP}) {
            tools::Touch(what, 1, at);
            Wait(15);
        }
    }
    void Tap(const Object& object) { TapAt(MiddleOf(object)); }
    void PressEscape() { PressKey(SDL_SCANCODE_ESCAPE); }
    template <class T>
    static T* Panel() {
        return Any("MainUINode")->GetBelow<T>();
    }
    bool SkipsGuide = true;
};

} // namespace client
