#include <malloc.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <map>
#include <thread>
#include <vector>

#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/game_setting.h"
#include "client/framework/ui_manager.h"
#include "client/net/battle_newbie_data.h"
#include "client/screens/load_controller.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "common/content.h"
#include "common/profiler.h"
#include "engine/app/application.h"
#include "engine/app/settings.h"
#include "engine/audio/audio.h"
#include "engine/scene/scene.h"
#include "engine/ui/button.h"
#include "server/game_server.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"
#include "tools/measure.h"
#include "tools/pictures/fingers.h"

// Benchmark of the whole game, as in the README's table: from the start to the lobby, into a battle of 22 players (on
// the map given as argument), and each frame there, by part. The unit is a copy of 1 MiB in the same run. All times are
// CPU time of the main thread, without the graphics driver.
namespace {

using engine::Object;
constexpr double FrameSeconds = 1 / 30.;

double Seconds(clockid_t of = CLOCK_THREAD_CPUTIME_ID) {
    timespec time;
    clock_gettime(of, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

enum Part { Views, Effects, Controls, Display, Other, PartCount };

// Maps each component class to its part of the client, by the folder with its COMPONENT line.
std::map<std::string, Part, std::less<>> ReadParts() {
    const std::pair<const char*, Part> folders[] = {
        {"client/views", Views},     {"client/bridge", Views},    {"engine/animation", Views},
        {"client/effects", Effects}, {"engine/render", Effects},  {"client/input", Controls},
        {"client/hud", Display},     {"client/widgets", Display}, {"engine/ui", Display},
        {"client/screens", Display}, {"client/framework", Other}, {"client/net", Other},
        {"engine/audio", Other}};
    std::map<std::string, Part, std::less<>> parts;
    const std::filesystem::path root = std::filesystem::path(SourceContentFolder).parent_path();
    for (const auto& [folder, part] : folders)
        for (const auto& file : std::filesystem::directory_iterator(root / folder)) {
            std::ifstream in(file.path());
            for (std::string line; std::getline(in, line);)
                if (line.starts_with("COMPONENT(")) parts[line.substr(10, line.find_first_of(",)") - 10)] = part;
        }
    return parts;
}

// Sums the profiler's times of the last frame by part. Nested scopes belong to the innermost component; scopes outside
// of components aren't counted.
std::array<double, PartCount> Share(const std::map<std::string, Part, std::less<>>& parts) {
    std::array<double, PartCount> sums{};
    const std::string report = common::SimProfiler::Report();
    for (size_t at = 0, end; (end = report.find('\n', at)) != report.npos; at = end + 1) {
        const std::string line = report.substr(at, end - at);
        std::string path = line.substr(line.find("x  ") + 3);
        for (size_t cut = 0; cut != path.npos; path.resize(cut == path.npos ? 0 : cut)) {
            cut = path.rfind(" > ");
            auto found = parts.find(cut == path.npos ? path : path.substr(cut + 3));
            if (found == parts.end()) continue;
            sums[found->second] += std::atof(line.c_str()) / 1e6;
            break;
        }
    }
    return sums;
}

class Game {
  public:
    Game() : m_app(std::make_unique<engine::Application>(engine::ApplicationOptions{.Title = "Costs"})) {
        m_app->DrawsPixels = false;
        client::ConnectScreens();
        client::StartUp::Begin();
    }
    engine::Application& App() { return *m_app; }
    Object* Node(const char* name) {
        Object* root = client::UIManager::Instance().Root("UIRoot");
        return root ? root->FindBelow(name) : nullptr;
    }
    engine::Button& Await(const char* name) { // runs frames until the button exists and is enabled
        for (Object* node = nullptr; !node || !node->Get<engine::Button>()->interactable; node = Node(name)) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10)); // gives the server time
            m_app->Frame(FrameSeconds);
        }
        return *Node(name)->Get<engine::Button>();
    }

  private:
    std::unique_ptr<engine::Application> m_app;
};

void Enter(const std::string& map) { // starts a battle as the lobby does
    using namespace client;
    const int32_t hero = GameData::AvatarId(), skin = GameData::SkinId;
    if (map == "Drill")
        BattleTrainData::JoinTrainRoom(hero, skin, 1, "", "", {});
    else if (map == "Yard")
        BattleChallengeData::JoinChallengeRoom("YardGame", {});
    else
        BattleNewbieData::JoinNewbieRoom(map + "Game", hero, skin, 1, 1, 21, {}, {});
}

} // namespace

int main(int count, char** texts) {
    using namespace client;
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    setenv("GALLIUM_NOOP", "1", 0); // software rendering would count as main thread time
    common::SetContentFolder(SourceContentFolder);
    const std::string settings = std::filesystem::temp_directory_path() / ("costs_" + std::to_string(getpid()));
    engine::Settings::Open(settings);
    server::GameServer server;
    server.Start();
    GameSetting::SetServerUrl(server.BaseUrl());

    const double copy = tools::SecondsOfACopy();
    double start = Seconds(), all = Seconds(CLOCK_PROCESS_CPUTIME_ID);
    Game game;
    game.Await("Guest").Click();
    game.Await("Play");
    const double toLobby = Seconds() - start;
    engine::Audio::WaitUntilRendered();
    all = Seconds(CLOCK_PROCESS_CPUTIME_ID) - all;

    start = Seconds();
    Enter(count > 1 ? texts[1] : "Harbour");
    auto status = [] {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        return frame && !LoadController::Instance().IsLoading() ? frame->GameStatus() : sim::GameStatus::UnInit;
    };
    double longest = 0;
    while (status() == sim::GameStatus::UnInit) {
        const double before = Seconds();
        game.App().Frame(FrameSeconds);
        longest = std::max(longest, Seconds() - before);
    }
    const double toBattle = Seconds() - start;

    while (status() != sim::GameStatus::Gaming) game.App().Frame(FrameSeconds);
    tools::Touch(SDL_FINGERDOWN, 1, {187, 562}); // the player walks and shoots
    tools::Touch(SDL_FINGERMOTION, 1, {230, 530});
    tools::Touch(SDL_FINGERDOWN, 2, {1136, 580});
    tools::Touch(SDL_FINGERMOTION, 2, {1180, 540});
    const auto parts = ReadParts();
    std::vector<double> ticks, frames, layout, drawing;
    std::array<std::vector<double>, PartCount> shares;
    int draws = 0;
    for (int i = 0; i < 900; ++i) {
        game.App().DrawsPixels = i % 300 == 299;
        game.App().Frame(FrameSeconds);
        if (game.App().DrawsPixels)
            draws = std::max(draws, game.App().Figures().Draws + game.App().Figures().InterfaceDraws);
        game.App().DrawsPixels = false;
        const double withTick = game.App().Times().Advance + game.App().Times().Scene;
        game.App().Frame(1e-5); // a frame without a tick
        const engine::FrameTimes& times = game.App().Times();
        ticks.push_back(withTick - times.Advance - times.Scene);
        frames.push_back(times.WithoutDriver());
        layout.push_back(times.Interface);
        drawing.push_back(times.Items + times.Commands);
        common::SimProfiler::Reset();
        common::SimProfiler::On = true;
        game.App().Frame(1e-5);
        common::SimProfiler::On = false;
        const auto share = Share(parts);
        for (size_t part = 0; part < PartCount; ++part) shares[part].push_back(share[part]);
    }
    std::printf("| | copies of 1 MiB | at most |\n|---|---|---|\n");
    auto print = [&](const char* what, double seconds, const char* max) {
        std::printf(seconds / copy < 100 ? "| %s | %.1f | %s |\n" : "| %s | %.0f | %s |\n", what, seconds / copy, max);
    };
    print("a tick of 22 players", tools::Median(ticks), "");
    print("a frame without a tick", tools::Median(frames), "40");
    print("- views", tools::Median(shares[Views]), "15");
    print("- effects", tools::Median(shares[Effects]), "");
    print("- controls and aim", tools::Median(shares[Controls]), "4");
    print("- display and its layout", tools::Median(shares[Display]) + tools::Median(layout), "5");
    print("- drawing, without the driver", tools::Median(drawing), "");
    print("start to lobby", toLobby, "");
    print("- with all threads, until every sound is ready", all, "");
    print("lobby to battle", toBattle, "");
    print("- its longest frame", longest, "5000");
    const auto memory = mallinfo2(); // hblkhd: large allocations, counted separately
    std::printf("\n%d draws (at most 200), %zu MB in use; a copy takes %.0f microseconds\n", draws,
                (memory.uordblks + memory.hblkhd) >> 20, copy * 1e6);
    std::fflush(stdout);
    engine::Scene::Quit();
    std::filesystem::remove(settings);
}
