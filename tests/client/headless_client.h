#pragma once
#include <SDL.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <thread>

#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/game_setting.h"
#include "client/framework/lua_manager.h"
#include "client/framework/ui_manager.h"
#include "client/net/auth_manager.h"
#include "client/net/http_manager.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "client/screens/constants.h"
#include "client/setup/start_up.h"
#include "client/tables/guide_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "common/content.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/app/credentials.h"
#include "engine/app/settings.h"
#include "engine/render/picture.h"
#include "engine/scene/scene.h"
#include "engine/ui/ui.h"
#include "tests/client/client_pages.h"
#include "tests/content_folder.h"

namespace client {

using engine::Object;

// Replaces the system's protected storage during a test.
inline std::map<std::string, std::string> s_secrets;
struct Vault : engine::Credentials::Store {
    std::string Get(const std::string& key) override { return s_secrets.contains(key) ? s_secrets[key] : ""; }
    void Set(const std::string& key, const std::string& secret) override { s_secrets[key] = secret; }
    void Delete(const std::string& key) override { s_secrets.erase(key); }
};

// A client without a window, connected to a server, as after the start's check for updates. If the environment variable
// PICTURES names a folder, Draw saves screenshots there.
class HeadlessClient {
  public:
    // `settings`: path of the file for persistent settings.
    HeadlessClient(const std::string& server, const std::string& settings) {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        setenv("SDL_AUDIODRIVER", "dummy", 0);
        auto keep = [this](std::string_view line) { Log += std::string(line) + "\n"; };
        auto keepProblem = [this](std::string_view line) {
            Log += std::string(line) + "\n";
            Problems += std::string(line) + "\n";
        };
        common::SimLog::Init(keep, keepProblem, keepProblem, keepProblem);
        common::SetContentFolder(SourceContentFolder);
        engine::Settings::Open(settings);
        engine::Settings::Clear();
        s_secrets.clear();
        engine::Credentials::SetStore(std::make_unique<Vault>());
        m_server = server;
        AuthManager::SignedOut(true); // ends the session of the previous test
        GameData::ClearTokens();
        StartUp::ConnectNetHost();
        Begin();
    }
    ~HeadlessClient() {
        End();
        Host() = {};
        engine::Credentials::SetStore(nullptr);
        GameSetting::SetServerUrl("");
        common::SimLog::Reset();
    }
    HeadlessClient(const HeadlessClient&) = delete;

    void Face(const std::string& server, bool isOwn = false) { // selects the server, for later starts, too
        m_server = server;
        m_isOwn = isOwn;
        GameSetting::SetServerUrl(server, isOwn);
        // Rebuilds the index, which depends on the server.
        MatchQueueConfig::SetInstance(MatchQueueConfig(MatchQueueConfig::Instance()));
        HttpManager::Instance().SetBaseUrl(server + "/");
    }
    void End() {
        engine::Scene::Quit(); // also deletes objects of earlier tests
        App.reset();
    }
    void Begin() { // starts the scripts, as after the check for updates
        End();
        Face(m_server, m_isOwn);
        HttpManager::Instance().ApiVersion = "v1";
        App = std::make_unique<engine::Application>(engine::ApplicationOptions{
            .Title = "Sign-in", .Width = PictureWidth(), .Headless = !std::getenv("PICTURES")});
        UIManager::Instance().DestroyRootDefaultBackground();
        LuaManager::Instance().RestartLua(false);
        LuaManager::Instance().DispatchLuaEvent("OnInitAfterHotUpdate");
    }
    // Runs frames until `test` returns true, or false after the timeout. As in the game, a frame counts as 0.25 s at
    // most: on a busy machine, short-lived panels would be missed otherwise.
    bool Within(const std::function<bool()>& test, int milliseconds) {
        using Clock = std::chrono::steady_clock; // real time, as on the server
        double left = milliseconds / 1000.;
        for (Clock::time_point last = Clock::now(), now; left > 0; last = now) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            now = Clock::now();
            const double seconds = std::min(0.25, std::chrono::duration<double>(now - last).count());
            App->Frame(seconds);
            if (test()) return true;
            left -= seconds;
        }
        return false;
    }
    // Like Within, with a longer timeout in builds with AddressSanitizer. Wait is as long as in other builds, since
    // panels open and close by time.
    bool Until(const std::function<bool()>& test, int milliseconds = 10'000) {
#ifdef __SANITIZE_ADDRESS__
        milliseconds *= 5;
#endif
        return Within(test, milliseconds);
    }
    void Wait(int milliseconds) {
        Within([] { return false; }, milliseconds);
    }
    static int PictureWidth() { // the screen's width; PICTURE_WIDTH=960 selects 4:3, 1600 selects 20:9
        const char* width = std::getenv("PICTURE_WIDTH");
        return width ? std::atoi(width) : 1280;
    }
    void Draw(const char* name, int settles = 500) { // settles: ms until the screenshot
        const char* folder = std::getenv("PICTURES");
        if (!folder) return;
        Wait(settles);
        engine::SavePicture(std::string(folder) + "/" + name + ".png", {PictureWidth(), 720, App->Picture()});
    }

    void SkipGuide() { // otherwise the tutorial comes first
        Press("SkipGuide");
        Until([] { return tests::Press(MultilingualAssetConfig::GetContentByKey("Common_Tips_Confirm")); });
        Until([] { return !GuideAssetConfig::IsBefore("Play", true); });
    }

    Object* Node(const char* name) {
        Object* root = UIManager::Instance().Root("UIRoot");
        return root ? root->FindBelow(name) : nullptr;
    }
    // Whether the sign-in page accepts input.
    bool IsWaiting() { return Node("Guest") && Node("Guest")->Get<engine::Button>()->interactable; }
    void Press(const char* name) { Node(name)->Get<engine::Button>()->Click(); }
    void PressKey(SDL_Scancode code) { // while no text field has the focus
        for (const uint32_t turn : {SDL_KEYDOWN, SDL_KEYUP}) {
            SDL_Event key{};
            key.type = turn;
            key.key.keysym.scancode = code;
            SDL_PushEvent(&key);
            Wait(15);
        }
    }
    void PressSignUp() {
        Press("SignUp");
        Until([] { return tests::Press(MultilingualAssetConfig::GetContentByKey("Common_Tips_Confirm")); });
    }
    void Write(const char* name, const char* text) { Node(name)->Get<engine::InputField>()->SetText(text); }
    std::string Written(const char* name) { return Node(name)->Get<engine::InputField>()->text; }
    std::string Message() { return Node("Message")->Get<engine::Text>()->text; }
    bool IsInLobby() { return DuvSceneManager::Instance().CurrentSceneName() == "Lobby"; }

    std::unique_ptr<engine::Application> App;
    std::string Log, Problems; // all log lines; only warnings and errors

  private:
    std::string m_server;
    bool m_isOwn = false;
};

} // namespace client
