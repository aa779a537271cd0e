#include <cstdlib>

#include "client/setup/launch_view.h"
#include "client/setup/start_up.h"
#include "engine/render/picture.h"
#include "tests/client/setup/update_fixture.h"

// Saves images of the start sequence, from the first frame to the login:
//     PICTURES=/tmp SDL_VIDEODRIVER=offscreen tests_client --gtest_filter='StartPictures.*'
namespace client {

class StartPictures : public tests::UpdateFixture {
  protected:
    void SetUp() override {
        if (!std::getenv("PICTURES")) GTEST_SKIP();
        App = std::make_unique<engine::Application>(engine::ApplicationOptions{.Title = "Start"});
    }
    void TearDown() override {
        if (App) engine::Scene::Quit();
        App.reset();
    }
    void Save(const char* name) {
        for (int i = 0; i < 3; ++i) App->Frame(0.1);
        engine::SavePicture(std::string(std::getenv("PICTURES")) + "/" + name + ".png", {1280, 720, App->Picture()});
    }
    void Launch() {
        Start();
        View = std::make_shared<LaunchView>(Result, [] {});
        View->Open("UIRoot");
    }
    std::unique_ptr<engine::Application> App;
    std::shared_ptr<LaunchView> View;
};

TEST_F(StartPictures, OfTheLaunch) {
    UIManager::Instance();
    Save("00-welcome");
    StartUp::IsReachable = [] { return false; };
    StartUp::CheckNetwork();
    ASSERT_TRUE(Shows("No network permissions, please check your network connection!"));
    Save("40-no-network");

    Server->Admin(R"({"On": "/cdn/version.txt", "Do": "delay", "Ms": 5000})");
    Launch();
    ASSERT_TRUE(Shows("Checking Game Version"));
    Save("01-launch");
    ASSERT_TRUE(Shows("Update"));
    Save("01b-update");
    Server->Admin(R"([{"Act": "clear"}, {"On": "/cdn/sounds.bundle", "Do": "delay", "Ms": 3000}])");
    Press("Update");
    ASSERT_TRUE(Until([&] { return Result->Status == HotUpdateStatus::Downloading && Result->Current > 0; }));
    Save("01c-download");
    ASSERT_TRUE(Shows("Entering Game"));
    Save("01d-enter");
    View->Close();

    Server->Admin(R"([{"Act": "clear"}, {"On": "/cdn/version.txt", "Do": "rubbish", "Times": 0}])");
    Launch();
    ASSERT_TRUE(Shows("The version can't be checked. Please try again."));
    Save("41-update-error");
}

} // namespace client
