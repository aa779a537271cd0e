#include <cstdio>
#include <ctime>
#include <sstream>

#include "client/bridge/entity_view_pool.h"
#include "client/bridge/vorlan_tools.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/match_utils.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_versus_watch_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/screen_hooks.h"
#include "client/views/player_view.h"
#include "common/profiler.h"
#include "engine/audio/audio.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/model/frame.h"
#include "tests/client/running_client.h"
#include "tests/client/screens/random_player.h"
#include "tests/long_runs.h"

// Many battles in one process, each from the lobby and back to it. tests/long_run plays hundreds.
namespace client {
namespace {

using tests::BytesInUse, tests::Setting;

double ProcessorMs() { // CPU time of this thread
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

struct Usage { // resources in use after a battle
    size_t Renderers, Subscriptions, Bytes;
    int Voices; // sounds that still play
};

} // namespace

class LongRun : public RunningClient {
  protected:
    LongRun() : RunningClient({.AdminKey = "k", .BotsFrom = 0, .FillAfter = 300, .StartTimeout = 2000}) {}
    void SetUp() override {
        ConnectScreens();
        engine::Audio::WaitUntilRendered(); // the game generates its sounds in the background before the first battle
        ASSERT_TRUE(Until([&] { return IsWaiting(); }, 60'000)) << Log;
        Press("Guest");
        ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 60'000)) << Log;
        SkipGuide();
    }
    void TearDown() override {
        common::SimProfiler::On = false;
        lockstep::SessionRunner::ShutdownAll(true); // while the match connection still exists
    }
    bool IsFree(const char* button) { return Node(button) && Node(button)->Get<engine::Button>()->interactable; }
    static bool IsInBattle() { return DuvSceneManager::Instance().CurrentSceneName().ends_with("Game"); }
    static bool IsOut() {
        return UIWatchControl::IsShow || UIRewardWatchControl::IsShow || UIVersusWatchControl::IsShow;
    }
    static sim::GameStatus Status() { // UnInit during the loading screen
        const sim::Frame* frame = VorlanTools::GetFrame();
        return frame && !LoadController::Instance().IsLoading() ? frame->GameStatus() : sim::GameStatus::UnInit;
    }

    void Enter(const std::string& map) {
        const int32_t hero = GameData::AvatarId(), skin = GameData::SkinId;
        const auto back = std::make_shared<LobbyOptions>(LobbyOptions{"Hero", hero, skin});
        if (map == "Drill")
            BattleTrainData::JoinTrainRoom(hero, skin, 1, "", "", back);
        else if (map == "Yard")
            BattleChallengeData::JoinChallengeRoom("YardGame", back);
        else
            BattleNewbieData::JoinNewbieRoom(map + "Game", hero, skin, 1, 1, 11, {}, back);
    }

    // Runs a frame and measures its CPU time; of the longest one it also keeps the most expensive part.
    void Frame() {
        common::SimProfiler::On = true;
        common::SimProfiler::Reset();
        const double start = ProcessorMs();
        App->Frame(1 / 30.);
        const double spent = ProcessorMs() - start;
        common::SimProfiler::On = false;
        if (spent <= Longest) return;
        Longest = spent;
        std::istringstream report(common::SimProfiler::Report()); // the most expensive first
        while (std::getline(report, Cause) && std::atof(Cause.c_str()) > spent * 1000) {
        } // above the frame's own time: the thread was suspended
    }
    // Plays until the battle has ended or the time is up; then the player surrenders or just leaves. Returns the number
    // of frames.
    int Fight(RandomPlayer& player, int seconds, bool givesUp) {
        Longest = 0;
        int frames = 0, ended = 0;
        for (; IsInBattle() || frames < 30; ++frames) {
            const sim::GameStatus status = Status();
            if (status == sim::GameStatus::UnInit)
                App->Frame(1 / 30.);
            else
                Frame();
            ended += status == sim::GameStatus::End;
            const int late = frames - 30 * seconds;
            if (ended > 300 || late > 30 * 60 || (late > 0 && (!givesUp || IsOut()))) break;
            if (status != sim::GameStatus::UnInit && frames % 10 == 0) late > 0 ? player.GiveUp() : player.Act();
        }
        return frames;
    }

    Usage MeasureUsage() { // checks that the lobby has cleaned up
        EXPECT_FALSE(EntityViewUpdaterPool::Instance());
        EXPECT_TRUE(PlayerView::Views.empty());
        EXPECT_FALSE(VorlanTools::GetFrame());
        std::istringstream lines(Problems);
        for (std::string line; std::getline(lines, line);)
            EXPECT_TRUE(line.find("Warn==>") != line.npos) << line; // the game's own warnings
        for (std::string* text : {&Log, &Problems}) std::string().swap(*text);
        return {engine::Renderer::Live.size(), lockstep::SimEventDispatcher::SubscriptionCount(), BytesInUse(),
                engine::Audio::VoiceCount()};
    }

    double Longest = 0; // ms
    std::string Cause;
};

TEST_F(LongRun, BattlesInARowLeakNothing) {
    const int count = Setting("BATTLES", 5);
    constexpr const char* Maps[] = {"Harbour", "Quarry", "Orchard", "Yard", "Drill"};
    std::mt19937 random{uint32_t(Setting("BATTLES_SEED", 1))};
    const int warmUp = std::max(5, count / 2); // pools and tables have grown to their size by then
    Usage before{};
    for (int i = 0; i < count && !HasFailure(); ++i) {
        const char* map = Maps[i % 5];
        SCOPED_TRACE(map);
        const bool hasEnd = i % 3 == 0 && map != Maps[4]; // training has no end
        const int seconds = count <= 5 ? 40 : hasEnd ? 900 : 20 + int(random() % 100);
        const bool givesUp = random() % 2;
        RandomPlayer player(random());
        std::printf("%3d %-8s", i + 1, map);
        std::fflush(stdout); // names the battle that crashes or hangs
        Enter(map);
        ASSERT_TRUE(Until([] { return IsInBattle(); }, 60'000)) << Log; // the map is built over some frames
        const int frames = Fight(player, seconds, givesUp);
        if (IsInBattle()) player.Leave();
        ASSERT_TRUE(Until([&] { return Node("HeroView") || IsFree("Play"); }, 60'000)) << Log;
        Wait(200); // some panels close slowly
        const Usage now = MeasureUsage();
        std::printf(
            "%6d frames, %zu renderers, %zu subscriptions, %d voices and %zu KB left; longest frame %.1f ms: %s\n",
            frames, now.Renderers, now.Subscriptions, now.Voices, now.Bytes / 1024, Longest, Cause.c_str());
        EXPECT_LT(now.Voices, 16) << "at 64 no further sound can play";
#ifndef __SANITIZE_ADDRESS__
        EXPECT_LT(Longest, 33) << Cause;
#endif
        if (i <= warmUp) { // maps need different amounts, so the highest counts
            before.Renderers = std::max(before.Renderers, now.Renderers);
            before.Subscriptions = std::max(before.Subscriptions, now.Subscriptions);
            before.Bytes = std::max(before.Bytes, now.Bytes);
            continue;
        }
        EXPECT_LE(now.Renderers, before.Renderers + 3) << "the gun of the lobby's hero may still be missing";
        EXPECT_LE(now.Subscriptions, before.Subscriptions + 20);
        EXPECT_LT(now.Bytes, before.Bytes + (2 << 20)) << "a leak";
    }
}

// Against a server's bots, in real time.
TEST_F(LongRun, OnlineBattlesInARowLeakNothing) {
    const int count = Setting("ONLINE_BATTLES", 1);
    constexpr const char* Queues[] = {"battle_royale_single", "reward_single", "fruit_team", "battle_royale_team"};
    std::mt19937 random{uint32_t(Setting("BATTLES_SEED", 1))};
    for (int i = 0; i < count && !HasFailure(); ++i) {
        const char* queue = Queues[(i + 1) % 4];
        SCOPED_TRACE(queue);
        std::printf("%3d %s", i + 1, queue);
        std::fflush(stdout);
        RandomPlayer player(random());
        MatchUtils::SetModeByQueueName(queue);
        Press("Play");
        ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming; }, 60'000)) << Log;
        auto act = [&](int milliseconds, void (RandomPlayer::*what)()) {
            int frames = 0;
            return Until(
                [&] {
                    if (++frames % 40 == 0) (player.*what)();
                    return !IsInBattle() || (what == &RandomPlayer::GiveUp && IsOut());
                },
                milliseconds);
        };
        act(count == 1 ? 5000 : 10'000 + int(random() % 40'000), &RandomPlayer::Act);
        ASSERT_TRUE(act(30'000, &RandomPlayer::GiveUp)) << Log;
        act(3000, &RandomPlayer::Act);
        if (IsInBattle()) player.Leave();
        ASSERT_TRUE(Until([&] { return Node("ResultView") || IsFree("Play"); }, 40'000)) << Log;
        if (Node("ResultView")) {
            Wait(6000); // until all its animations have ended
            Press(Node("ToChest")->IsActive() ? "ToChest" : "ToLobby");
            Until([&] { return Node("ResultView") == nullptr; });
            if (Node("ChestView")) Press("Back");
        }
        ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 30'000)) << Log;
        const Usage now = MeasureUsage();
        std::printf(": %zu renderers, %zu subscriptions and %zu KB left\n", now.Renderers, now.Subscriptions,
                    now.Bytes / 1024);
    }
}

} // namespace client
