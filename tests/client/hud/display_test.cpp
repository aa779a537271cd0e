#include <thread>

#include "client/bridge/room_data.h"
#include "client/effects/audio_source_info.h"
#include "client/input/joystick.h"
#include "client/input/ui_move_control.h"
#include "client/net/match_manager.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/screen_hooks.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_net_work_loading.h"
#include "engine/scene/scene.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "tests/client/client_pages.h"
#include "tests/client/hud/display_check.h"
#include "tests/client/hud/hud_test.h"
#include "tests/client/running_client.h"

namespace client {

// Several battles of all modes in one process, while the player fights and while they watch others.
TEST_F(HudTest, TheDisplayMatchesTheFrame) {
    DisplayCheck check;
    const struct {
        const char* Map;
        int Players, Seconds;
    } battles[] = {
        {"Harbour", 22, 80}, {"Quarry", 12, 60}, {"Orchard", 10, 60}, {"Quarry", 12, 40}, {"Harbour", 22, 40}};
    for (const auto& each : battles) {
        SCOPED_TRACE(each.Map);
        app.Frame(0); // deletes the last battle's objects
        OfflineBattleScene battle({.Map = each.Map, .Players = each.Players, .Seed = 5, .Steered = false});
        for (int i = 0; i < 30 * each.Seconds && !HasFailure(); ++i) {
            app.Frame(1 / 30.);
            if (i % 10 == 0) check.Look();
            sim::Frame& frame = *VorlanTools::GetFrameVerified();
            if (i == 15 * each.Seconds) // the player dies and watches others
                if (auto* own = frame.TryGet<sim::Damageable>(CameraFollow::Self())) own->Health = own->ReplyHealth = 0;
            if (i % 150 == 0 && UIWatchControl::IsShow)
                engine::Scene::Find("MainUINode")->GetBelow<UIWatchControl>()->OnWatchClick();
        }
    }
    app.Frame(0);
    for (int count : {check.Health, check.Clips, check.Numbers, check.Times, check.Scores, check.Prices, check.Sides})
        EXPECT_GT(count, 50);
    EXPECT_GT(check.Ranks, 0);
}

// A player in an online battle, whose client predicts, but displays the verified state.
struct OnlineDisplayTest : RunningClient {
    OnlineDisplayTest() : RunningClient({.AdminKey = "k", .BotsFrom = 0, .FillAfter = 300, .StartTimeout = 1500}) {}
    void SetUp() override { ConnectScreens(); }
    void TearDown() override { lockstep::SessionRunner::ShutdownAll(true); }
    bool IsFighting() const {
        const sim::Frame* frame = VorlanTools::GetFrame();
        return frame && frame->GameStatus() == sim::GameStatus::Gaming && !LoadController::Instance().IsLoading() &&
               frame->Exists(CameraFollow::Self());
    }
    void Watch(DisplayCheck& check, int milliseconds) {
        int frames = 0;
        Until(
            [&] {
                if (++frames < 30 || frames % 10 == 0) check.Look();
                // Turns during a slow frame, so that the input is late.
                if (frames % 60 == 0 && UIMoveControl::Instance) {
                    Joystick& stick = *UIMoveControl::Instance->joystick;
                    if (!stick.IsDown()) stick.Press(1, stick.originPosition);
                    stick.DragTo(1, stick.originPosition + glm::vec2(frames % 120 ? 80 : -80, 0));
                    std::this_thread::sleep_for(std::chrono::milliseconds(300));
                }
                return HasFailure();
            },
            milliseconds);
    }
};

TEST_F(OnlineDisplayTest, MatchesTheVerifiedFrameAlsoAfterARejoin) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return Node("Play") && Node("Play")->Get<engine::Button>()->interactable; })) << Log;
    SkipGuide();
    Press("Play");
    ASSERT_TRUE(Until([&] { return IsFighting(); }, 60'000)) << Log;
    DisplayCheck check;
    Watch(check, 6000);
    EXPECT_GT(check.Health, 10);

    // The connection is lost, and the player leaves. The lobby rejoins the battle by itself.
    const int32_t tick = VorlanTools::GetFrameVerified()->Number();
    Server.Admin(R"({"On": "/match/room/check", "Do": "cut", "Times": 0})");
    MatchManager::Network().Disconnect(0);
    const auto content = &MultilingualAssetConfig::GetContentByKey;
    ASSERT_TRUE(Until([&] { return tests::FindText(content("Match_ComesBack")); })) << Log;
    Server.Admin(R"({"Act": "clear"})");
    // Called directly: below the dialog, dead players have another button that leads to the lobby.
    UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return !VorlanTools::GetFrame(); })) << Log;
    // Whether the player is back in the battle, alive or dead.
    auto isBack = [&] {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        return frame && frame->Number() > tick && !LoadController::Instance().IsLoading() &&
               (IsFighting() || UIWatchControl::IsShow);
    };
    ASSERT_TRUE(Until(isBack, 60'000)) << Log;
    Draw("31-rejoin");
    DisplayCheck again;
    Watch(again, 4000);
    EXPECT_GT(again.Numbers, 0);
    if (!UIWatchControl::IsShow) { // dead players see no weapons
        EXPECT_GT(again.Clips, 0);
    }
    const engine::Object* music = engine::Scene::Find("Combat")->FindBelow("Fight");
    EXPECT_TRUE(music->Get<AudioSourceInfo>()->IsPlaying) << "the music from before the start plays";
}

} // namespace client
