#include "client/setup/start_up.h"

#include <sys/wait.h>

#include <csignal>

#include "client/net/platform_manager.h"
#include "client/setup/config_manager.h"
#include "client/setup/hard_update_manager.h"
#include "client/setup/hot_update_manager.h"
#include "client/setup/screen_hooks.h"
#include "common/safe_file.h"
#include "tests/client/headless_client.h"
#include "tests/client/setup/update_fixture.h"

namespace client {

using tests::FindText;

class StartUpTest : public UpdateFixture {};

// The whole game, started as tools/game.cpp does.
class GameStartTest : public UpdateFixture {
  protected:
    GameStartTest() { engine::Credentials::SetStore(std::make_unique<Vault>()); }
    ~GameStartTest() override {
        engine::Scene::Quit(); // while the application still exists
        engine::Credentials::SetStore(nullptr);
    }
    void Draw(const char* name) {
        const char* folder = std::getenv("PICTURES");
        if (!folder) return;
        App->Frame(0.25); // until boxes have opened
        engine::SavePicture(std::string(folder) + "/" + name + ".png", {1280, 720, App->Picture()});
    }
    std::unique_ptr<engine::Application> App;
};

TEST_F(GameStartTest, LeadsThroughAnUpdateToTheLobby) {
    GameSetting::SetServerUrl(Server->BaseUrl());
    HotUpdateManager::UseEarlierDownloads();
    App = std::make_unique<engine::Application>(engine::ApplicationOptions{.Headless = !std::getenv("PICTURES")});
    ConnectScreens();
    const auto isReachable = std::exchange(StartUp::IsReachable, [] { return false; });
    StartUp::Begin();
    ASSERT_TRUE(Shows("No network. Please check your connection!"));
    Draw("40-no-network");
    StartUp::IsReachable = isReachable;
    const int64_t errors = common::SimLog::ErrorCount();
    Press("OK");
    ASSERT_TRUE(Shows("Checking the game's version"));
    ASSERT_TRUE(Shows("Update"));
    Draw("01-update");
    Server->Admin(R"({"On": "/cdn/sounds.bundle", "Do": "delay", "Ms": 1000})");
    Press("Update");
    ASSERT_TRUE(Until([] {
        const engine::Object* progress = engine::Scene::Find("ProgSlider");
        return progress && progress->IsActiveInScene();
    }));
    Draw("01b-download");
    ASSERT_TRUE(Shows("Entering the game"));
    ASSERT_TRUE(Until([] { return !FindText("Entering the game"); })) << "the launch screen covers the login";
    Draw("01c-login");
    common::SafeFile::ReportWriteFailure(ENOSPC);
    Press("Play anyway");
    Press("PLAY AS GUEST");
    ASSERT_TRUE(Shows("PLAY"));
    EXPECT_EQ(News(), "new");
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

// The program itself, with its local server, until the scripts run.
TEST(GameProgram, StartsAndQuits) {
    const std::string data = testing::TempDir() + "game_program", home = "XDG_DATA_HOME=" + data;
    std::filesystem::remove_all(data); // if the test is repeated
    const pid_t game = fork();
    if (game == 0) {
        execl("/usr/bin/env", "env", home.c_str(), "SDL_VIDEODRIVER=offscreen", "SDL_AUDIODRIVER=dummy", GAME_PROGRAM,
              nullptr);
        _exit(127);
    }
    int status = 0;
    bool isQuitting = false; // a second signal would kill it
    for (int i = 0; waitpid(game, &status, WNOHANG) == 0; ++i) {
        const std::string settings = common::TryReadFile(data + "/battle/settings.json").value_or("");
        const bool hasServer = settings.find("PreviousNode") != settings.npos; // chosen by the scripts
        if (hasServer && !std::exchange(isQuitting, true)) kill(game, SIGTERM);
        if (i == 1200) kill(game, SIGKILL);
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    EXPECT_EQ(status, 0) << "it has crashed, or hasn't got to the login within two minutes";
}

TEST_F(StartUpTest, AnUnresponsiveServerCanBeReplacedByALocalOne) {
    GameSetting::SetServerUrl("http://127.0.0.1:9");
    int started = 0;
    StartUp::StartLocalServer = [&] {
        if (++started == 1) throw common::InvalidOperationError("its file is damaged");
        GameSetting::SetServerUrl(Server->BaseUrl());
    };
    StartUp::CheckNetwork();
    ASSERT_TRUE(Shows("No game server answers at http://127.0.0.1:9. Play on a server of your own?"));
    Press("TRY AGAIN");
    ASSERT_TRUE(Until([&] { // still no response, so the question is shown again
        tests::Press("PLAY HERE");
        return started == 1;
    }));
    ASSERT_TRUE(Shows("Is the game open already? If not, the device is full, or your account's file in " +
                      engine::Device::DataFolder() + " can't be used."));
    Press("TRY AGAIN");
    ASSERT_TRUE(Until([] {
        tests::Press("PLAY HERE");
        return PlatformManager::AreOnlineServicesInitialized();
    }));
    EXPECT_EQ(started, 2);
    EXPECT_FALSE(StartUp::StartLocalServer);
}

TEST_F(StartUpTest, AnInvalidTableShowsAnError) {
    common::WriteFile(Content.Path("package/Packages/Configs/BuffAssetConfig.json"), "{");
    ConfigManager::HotUpdateDoneClearConfig();
    ConfigManager::Instance().EnterLoginConfigInit({});
    EXPECT_TRUE(Shows("The game's settings can't be loaded. Please try again."));
}

TEST_F(StartUpTest, AnOutdatedProgramOnAPhoneCannotStart) {
    GameSetting::SetServerUrl(Server->BaseUrl());
    const std::string installed = engine::Device::AppVersion();
    engine::Device::SetAppVersion("1.2.3");
    HardUpdateManager::PlatformOf = [] { return engine::Platform::Android; };
    int passed = 0;
    auto check = [&](const std::string& minimum) {
        UIMessageController::Instance().CloseAll();
        std::ofstream(Content.Path("cdn/client_version_conf"))
            << R"({"minAndroidNativeVersion": ")" << minimum << R"(", "MinIOSNativeVersion": "9"})";
        UpdateManager::Instance().CheckHardUpdate([&] { ++passed; });
    };
    check("1.2.3");
    EXPECT_TRUE(Until([&] { return passed == 1; }));
    EXPECT_EQ(GameSetting::ASSETS_CDN_URL, Server->BaseUrl() + "/cdn");
    check("1.2.4");
    EXPECT_TRUE(Shows("There is a new version. Please update!"));
    EXPECT_EQ(passed, 1);
    GameSetting::IsSkipHardUpdate = true;
    check("1.2.4");
    EXPECT_TRUE(Until([&] { return passed == 2; }));
    GameSetting::IsSkipHardUpdate = false;

    check("1.2.4\\"); // a damaged file demands nothing
    EXPECT_TRUE(Until([&] { return passed == 3; }));
    fs::remove(Content.Path("cdn/client_version_conf"));
    Server->Admin(R"({"On": "/.well-known", "Do": "empty", "Times": 2})");
    UpdateManager::Instance().CheckHardUpdate([&] { ++passed; });
    ASSERT_TRUE(Shows("The game's settings can't be loaded. Please try again."));
    EXPECT_TRUE(Until([&] { // repeats until it succeeds
        tests::Press("Retry");
        return passed == 4;
    }));
    HardUpdateManager::PlatformOf = &engine::Device::GetPlatform;
    engine::Device::SetAppVersion(installed);
}

} // namespace client
