#include "client/setup/start_up.h"

#include "client/net/platform_manager.h"
#include "client/setup/config_manager.h"
#include "client/setup/hard_update_manager.h"
#include "tests/client/setup/update_fixture.h"

namespace client {

class StartUpTest : public tests::UpdateFixture {};

TEST_F(StartUpTest, AnUnresponsiveServerCanBeReplacedByALocalOne) {
    GameSetting::SetServerUrl("http://127.0.0.1:9");
    int started = 0;
    StartUp::StartLocalServer = [&] {
        if (++started == 1) throw common::InvalidOperationError("its file is damaged");
        GameSetting::SetServerUrl(Server->BaseUrl());
    };
    StartUp::CheckNetwork();
    ASSERT_TRUE(Shows("127.0.0.1:9 doesn't answer. Play on a server of your own?"));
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
        Server->Admin(R"([{"Act": "clear"}, {"On": "/.well-known", "Do": "rubbish", "Times": 0, "Text": )"
                      R"("{\"minAndroidNativeVersion\": \")" +
                      minimum + R"(\", \"MinIOSNativeVersion\": \"9\", \"HotUpdateAndroidUrl\": \"https://a\"}"}])");
        UpdateManager::Instance().CheckHardUpdate([&] { ++passed; });
    };
    check("1.2.3");
    EXPECT_TRUE(Until([&] { return passed == 1; }));
    EXPECT_EQ(GameSetting::ASSETS_CDN_URL, "https://a");
    check("1.2.4");
    EXPECT_TRUE(Shows("There is a new version. Please update!"));
    EXPECT_EQ(passed, 1);
    GameSetting::IsSkipHardUpdate = true;
    check("1.2.4");
    EXPECT_TRUE(Until([&] { return passed == 2; }));
    GameSetting::IsSkipHardUpdate = false;

    Server->Admin(R"([{"Act": "clear"}, {"On": "/.well-known", "Do": "empty", "Times": 2}])");
    UpdateManager::Instance().CheckHardUpdate([&] { ++passed; });
    ASSERT_TRUE(Shows("The game's settings can't be loaded. Please try again."));
    EXPECT_TRUE(Until([&] { // repeats until it succeeds
        tests::Press("Retry");
        return passed == 3;
    }));
    HardUpdateManager::PlatformOf = &engine::Device::GetPlatform;
    engine::Device::SetAppVersion(installed);
}

} // namespace client
