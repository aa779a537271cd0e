#pragma once
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "client/framework/asset_catalog_ex.h"
#include "client/framework/downloader.h"
#include "client/framework/game_setting.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/setup/update_manager.h"
#include "client/tables/base_config.h"
#include "client/widgets/ui_message_controller.h"
#include "common/file.h"
#include "common/task.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/scene/scene.h"
#include "server/game_server.h"
#include "tests/client/client_pages.h"
#include "tests/content_folder.h"
#include "tests/engine/temp_content.h"

// Fixture with an installed game and a server with newer content, which can simulate failures.
namespace client {

namespace fs = std::filesystem;

class UpdateFixture : public testing::Test {
  protected:
    UpdateFixture() {
        fs::create_directories(Content.Path("source"));
        fs::copy(SourceContentFolder, Content.Path("source"), fs::copy_options::recursive);
        Pack("1", "old", Content.Path("package"));
        Pack("2", "new", "");
        common::SetContentFolder(Content.Path("package"));
        engine::Device::SetDataFolder(Content.Path("data"));
        engine::Settings::Open(Content.Path("data/settings.json"));
        Server = std::make_unique<server::GameServer>(server::ServerOptions{.Cdn = Content.Path("cdn")});
        Server->Start();
    }
    ~UpdateFixture() override {
        UIMessageController::Instance().CloseAll();
        engine::Scene::Quit(); // as when the application is closed
        GameSetting::SetServerUrl("");
        common::SetContentFolder(SourceContentFolder);
        engine::Device::SetDataFolder(DataFolder);
        engine::Settings::Open(DataFolder + "/settings.json");
        Forget();
        BaseConfig::Reload();
    }
    void Pack(const std::string& resources, const std::string& text, const std::string& package) {
        for (const char* file : {"News.txt", "Maps/News.txt", "Sounds/News.txt", "Graphs/News.txt"})
            std::ofstream(Content.Path("source/") + file) << text;
        std::string command = std::string("'" BUNDLE_PROGRAM "' --content ") + Content.Path("source") + " " +
                              Content.Path("cdn") + " " + package + " --version 1.0.0 --resources " + resources +
                              " > /dev/null";
        ASSERT_EQ(std::system(command.c_str()), 0);
    }
    static void Forget() {
        VersionInfo::Forget();
        AssetCatalogEx::Clear();
        Downloader::ClearCachedList();
        engine::ClearTemplates();
    }
    // Simulates the start of a new process.
    void Start() {
        UIMessageController::Instance().CloseAll();
        Forget();
        GameSetting::SetServerUrl(Server->BaseUrl());
        VersionInfo::UpdateLocalVersionByDefault();
        Result = UpdateManager::Instance().CheckHotUpdate();
    }
    static void Frame() {
        if (engine::Application* app = engine::Application::Current()) return app->Frame(0.004);
        common::MainThread::Pump();
        engine::Scene::Step(0.004f);
    }
    bool Until(const std::function<bool()>& test) {
        for (int i = 0; i < 5000; ++i) {
            Frame();
            if (test()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return false;
    }
    bool Shows(std::string_view text) {
        return Until([&] { return tests::FindText(text) != nullptr; });
    }
    bool IsDone() {
        return Until([&] { return Result->Status == HotUpdateStatus::Done; });
    }
    void Press(std::string_view label) { ASSERT_TRUE(Shows(label) && tests::Press(label)) << label; }
    static std::string News(const std::string& folder = "") { // the content that the game reads now
        return common::TryReadFile(common::ContentFile(folder + "News.txt")).value_or("");
    }
    static std::string StoredVersion() { // the version that the next start will read
        VersionInfo::Forget();
        return VersionInfo::LocalVersion() + "." + VersionInfo::Local().ResVer.value_or("?");
    }

    const std::string DataFolder = engine::Device::DataFolder(); // folder before the test
    TempContent Content;
    std::unique_ptr<server::GameServer> Server;
    std::shared_ptr<HotUpdateResult> Result;
};

} // namespace client
