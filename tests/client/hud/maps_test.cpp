#include <cstdio>
#include <set>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/poison_circle_view.h"
#include "client/hud/count_down.h"
#include "client/hud/map_avatars.h"
#include "client/hud/ui_info_control.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_mini_map.h"
#include "client/hud/ui_pick_prop_control.h"
#include "client/hud/ui_poison_circle_control.h"
#include "client/hud/ui_reward_info_control.h"
#include "client/hud/ui_toggle_backup.h"
#include "client/hud/ui_versus_info.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/widgets/slots.h"
#include "client/widgets/widget_tools.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/button.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/poison_circle_system.h"
#include "sim/match/versus_system.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/versus_game_config.h"
#include "tests/client/hud/hud_test.h"

namespace client {

using glm::vec2;

// Icons outside a map are moved to its edge: on the minimap towards its centre, on the big map towards the player.
TEST_F(HudTest, IconsOutsideAreMovedToTheMapsEdge) {
    UIMiniMap::LimitLength = 200;
    UIMiniMap::CenterPoint = {50, 0, 0};
    const vec2 far = UIMiniMap::GetPos({350, 400}, 10);
    EXPECT_NEAR(far.x, 50 + 90 * 0.6f, 0.01f);
    EXPECT_NEAR(far.y, 90 * 0.8f, 0.01f);
    EXPECT_EQ(UIMiniMap::GetPos({50, -300}, 10), vec2(50, -90));
    EXPECT_EQ(UIMiniMap::GetPos({100, 20}, 10), vec2(100, 20));

    engine::Object& mark = engine::NewObject("Mark");
    mark.Rect = std::make_unique<engine::Rect>();
    mark.Rect->SizeDelta = {20, 20};
    UIMap::LimitLength = 220;
    UIMap::MapPosition = {0, 0};
    UIMap::SelfPoint = {50, 0, 0};
    const struct {
        vec2 At, Shown;
    } cases[] = {{{-250, 150}, {-100, 75}}, {{30, 90}, {30, 90}}, {{50, 400}, {50, 100}}, {{150, -400}, {75, -100}}};
    for (const auto& each : cases) {
        mark.Rect->Position = each.At;
        UIMap::UpdateViewLocalPosition(mark);
        EXPECT_NEAR(glm::distance(mark.Rect->Position, each.Shown), 0, 0.01f) << each.At.x << " " << each.At.y;
    }
}

static int ShownChildren(const engine::Object& parent) {
    int shown = 0;
    for (const engine::Object* child : parent.Children()) shown += child->IsActive();
    return shown;
}

static void CheckCircle(sim::Frame& frame) {
    const auto& panel = *UIPoisonCircleControl::Instance;
    const auto& circle = frame.Get<sim::PoisonCircle>(frame.Global()->PoisonCircleEntity);
    const auto* stage = sim::PoisonCircleConfig::GetPoisonCircleDataByIndex(circle.CurrIndex);
    if (!stage || frame.GameStatus() != sim::GameStatus::Gaming || !circle.CreateTime) return;
    const int waits = circle.StartShrinkTime - frame.Number(), rest = waits > 0 ? waits : waits + stage->ShrinkTime - 1;
    EXPECT_EQ(panel.sliderNode->IsActive(), rest > 0);
    EXPECT_EQ(panel.timeNode->IsActive(), waits >= 30 && waits < 300);
    EXPECT_EQ(panel.warnNode->IsActive(), waits > 0 && waits < 90);
    if (rest <= 0) return;
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d", rest / 1800, rest / 30 % 60);
    if (waits > 0)
        EXPECT_EQ(panel.progressText->text, text);
    else
        EXPECT_LE(panel.progressText->text, text); // a pump may have paused the shrinking
}

// A pump makes the poison circle wait. The clock and the circle's view pause and continue with it.
TEST_F(BattleTest, TheClockPausesWithThePoisonCircle) {
    const UIPoisonCircleControl& panel = *UIPoisonCircleControl::Instance;
    const lockstep::EntityHandle entity = Frame().Global()->PoisonCircleEntity;
    const auto& circle = Frame().Get<sim::PoisonCircle>(entity);
    auto now = [&] { return panel.progressText->text + (panel.waitNode->IsActive() ? " waits" : " shrinks"); };
    sim::PoisonCircleSystem::SetWaiting(*VorlanTools::GetFrameVerified(), 30);
    Play(15);
    EXPECT_EQ(now(), "00:00 waits");
    Play(15 + 300);
    EXPECT_EQ(now(), "00:19 shrinks");
    sim::StateDevSystem::AddStateDev(*VorlanTools::GetFrameVerified(), entity, 422, 5); // the pump of the boat yard
    const lockstep::FixedNum radius = circle.CurrRadius;
    Play(10);
    EXPECT_EQ(now(), "00:29 waits");
    Play(500);
    EXPECT_EQ(circle.CurrRadius, radius);
    EXPECT_NEAR(PoisonCircleView::Position.w, ToFloat(radius), 0.01f);
    Play(390 + 30);
    EXPECT_EQ(now(), "00:18 shrinks");
}

static void CheckMarks(sim::Frame& frame, const UIMapAvatarControl& marks) {
    int seen = 0;
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        const RoomData* data = RoomData::GetData(entity);
        const auto* flag = frame.TryGet<sim::SquadFlag>(entity);
        if (!data || !flag) continue;
        if (!CameraFollow::IsFlag(flag->Flag, false))
            seen += data->InScoutRange && data->State != sim::CombatState::Death;
        else
            EXPECT_EQ(marks.deathsRect[size_t(flag->Index)]->IsActive(), data->State == sim::CombatState::Death);
    }
    EXPECT_EQ(ShownChildren(*marks.enemyParent), seen);
}

// Each player of the team has an icon of their own.
static void CheckSide(sim::Frame& frame, const UIMapAvatarControl& marks) {
    int players = 0, shown = 0;
    for (auto [entity, squad] : frame.All<sim::SquadFlag>()) players += CameraFollow::IsFlag(squad->Flag, false);
    for (size_t i = 0; i < marks.iconsRect.size(); ++i)
        shown += marks.iconsRect[i]->IsActive() || marks.deathsRect[i]->IsActive();
    EXPECT_EQ(shown, players);
}

// Several battles in one process, while the player fights and while they watch others.
TEST_F(HudTest, MapsMatchTheFrame) {
    int enemies = 0;
    for (int round = 0; round < 3; ++round) {
        app.Frame(0); // deletes the last battle's objects
        OfflineBattleScene battle({.Players = 22, .Seed = 3 + round, .Steered = false});
        for (int i = 0; i < 30 * 100; ++i) {
            app.Frame(1 / 30.);
            if (i % 10 || HasFailure()) continue;
            if (i == 450) UIMap::Show();
            if (i == 500) { // the map closes with the player's death
                ASSERT_TRUE(UIMap::Instance);
                EXPECT_EQ(UIMap::Instance->IsLive(), !UIWatchControl::IsShow);
            }
            if (i % 150 == 0 && UIWatchControl::IsShow) {
                engine::Scene::Find("MainUINode")->GetBelow<UIWatchControl>()->OnWatchClick();
                continue;
            }
            sim::Frame& frame = *VorlanTools::GetFrame();
            CheckCircle(frame);
            auto* marks = UIMiniMap::Instance->Owner().GetBelow<UIMiniAvatarControl>();
            ASSERT_TRUE(marks);
            CheckMarks(frame, *marks);
            enemies += ShownChildren(*marks->enemyParent);
            if (frame.GameStatus() != sim::GameStatus::Gaming) continue; // the icons are hidden while a battle begins
            if (const RoomData* data = RoomData::GetData(CameraFollow::Followed())) {
                const glm::vec3 at = ToScene(data->Point);
                EXPECT_NEAR(UIMiniMap::SelfPoint.x, at.x * UIMiniMap::MapScale, 0.01f);
                EXPECT_NEAR(UIMiniMap::SelfPoint.y, at.z * UIMiniMap::MapScale, 0.01f);
            }
        }
    }
    EXPECT_GT(enemies, 0);
    app.Frame(0);
}

TEST_F(HudTest, ModeBoardsMatchTheFrame) {
    int dealt = 0;
    for (const char* map : {"Quarry", "Orchard", "Harbour"}) {
        app.Frame(0); // deletes the last battle's objects
        OfflineBattleScene battle({.Map = map, .Players = 10, .Steered = false});
        engine::Object& boards = *UIInfoControl::Instance->Owner().FindBelow("ModeBoards");
        auto& reward = *boards.GetBelow<UIRewardInfoControl>(engine::Which::All);
        auto& versus = *boards.GetBelow<UIVersusInfo>(engine::Which::All);
        for (int i = 0; i < 30 * 60; ++i) {
            const bool hasPicks = UIPickPropControl::IsOpen(); // the list of items covers the board's lower rows
            app.Frame(1 / 30.);
            if (i % 10 || HasFailure()) continue;
            sim::Frame& frame = *VorlanTools::GetFrame();
            EXPECT_EQ(reward.Owner().IsActive(), std::string(map) == "Quarry");
            EXPECT_EQ(versus.Owner().IsActive(), std::string(map) == "Orchard");
            if (versus.Owner().IsActive()) {
                const auto scores = sim::VersusSystem::CalcScore(frame);
                EXPECT_EQ(versus.BlueScore->text, std::to_string(scores.Even));
                EXPECT_EQ(versus.RedScore->text, std::to_string(scores.Odd));
                if (frame.Global()->GameStartTick == 0) {
                    EXPECT_EQ(versus.timeLeft->text, ClockText(sim::VersusGameConfig::GameDuration / 30));
                }
                if (frame.GameStatus() == sim::GameStatus::Gaming)
                    CheckSide(frame, *UIMiniMap::Instance->Owner().GetBelow<UIMiniAvatarControl>());
                // While the prices change, they are animated, and no fruit can be picked.
                const bool rolls = versus.priceboard->GetBelow<UiFruitPriceItem>()->container->IsActive();
                dealt += rolls;
                for (auto [entity, bag] : frame.All<sim::Knapsack>())
                    if (frame.Global()->GameStartTick != 0 && sim::VersusSystem::IsInBan(frame)) {
                        EXPECT_TRUE(frame.Resolve(bag->Fruits).Empty()) << i;
                    }
            }
            if (!reward.Owner().IsActive() || hasPicks) continue;
            int sum = 0, shown = 0, players = 0;
            for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
                sum += frame.Get<sim::KdaRecord>(entity).CurrData.RewardScore;
                ++players;
            }
            for (const engine::Object* row : reward.scoreBoard->Children())
                if (row->IsActive()) {
                    shown += std::stoi(row->Get<RewardScoreItem>()->score->text);
                    --players;
                }
            EXPECT_EQ(players, 0);
            EXPECT_EQ(shown, sum);
        }
    }
    EXPECT_GT(dealt, 10); // the animation lasts some seconds
    app.Frame(0);
}

// A player who joins shortly before the fight gets updates before the board is active.
TEST_F(HudTest, TheInactiveBoardIgnoresUpdates) {
    OfflineBattleScene battle({.Map = "Quarry", .Players = 10, .Steered = false});
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    engine::Object& above = engine::NewObject("Above", &engine::Canvas::Main->Owner());
    above.SetActive(false);
    auto& reward = *engine::Instantiate(engine::Template("Packages/Prefabs/UI/Game/InfoNode"), &above)
                        .GetBelow<UIRewardInfoControl>(engine::Which::All);
    reward.UpdateRewardInfo(*VorlanTools::GetFrame());
    EXPECT_TRUE(reward.scoreBoard->AllBelow<RewardScoreItem>().empty());
}

// The first prices come with the fight, also at a low frame rate with several ticks for each frame. The battle may end
// meanwhile, and its result stands where the countdown was.
TEST_F(HudTest, TheCountdownOfNewPricesEndsWithTheBattle) {
    OfflineBattleScene battle({.Map = "Orchard", .Players = 10, .Steered = false});
    const auto& versus = *UIInfoControl::Instance->Owner().GetBelow<UIVersusInfo>(engine::Which::All);
    const engine::Object& countdown = versus.countDown->Owner();
    for (int i = 0; i < 200 && VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming; ++i) app.Frame(0.4);
    ASSERT_TRUE(countdown.IsActiveInScene());
    VorlanTools::GetFrameVerified()->GameEnd();
    app.Frame(1 / 30.);
    app.Frame(1 / 30.);
    EXPECT_FALSE(countdown.IsActiveInScene());
}

// Plays at a low frame rate, with several ticks for each frame.
TEST_F(HudTest, TheFinalCountdownMatchesTheClock) {
    OfflineBattleScene battle({.Map = "Quarry", .Players = 10, .Steered = false});
    auto& reward = *UIInfoControl::Instance->Owner().GetBelow<UIRewardInfoControl>(engine::Which::All);
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    const sim::Frame& frame = *VorlanTools::GetFrame();
    const int32_t duration =
        std::exchange(*sim::RewardGameConfig::GameDuration, frame.Number() - frame.Global()->GameStartTick + 13 * 30);
    std::set<std::string> counted;
    for (int i = 0; i < 50; ++i) {
        app.Frame(0.4);
        if (!reward.endCountingText->Owner().IsActive()) continue;
        const std::string& clock = reward.countDown->text;
        EXPECT_EQ(reward.endCountingText->text, GetNumStr(std::stoi(clock.substr(clock.find(':') + 1))));
        counted.insert(clock);
    }
    EXPECT_EQ(counted.size(), 10);
    EXPECT_FALSE(reward.endCountingText->Owner().IsActive());
    sim::RewardGameConfig::GameDuration = duration;
}

// With more players than rows, no rows overlap at rest. Those that change places are opaque.
TEST_F(HudTest, TheBoardShowsTheBestPlayersAndTheLocalOne) {
    OfflineBattleScene battle({.Map = "Quarry", .Players = 22, .Steered = false});
    auto& reward = *UIInfoControl::Instance->Owner().GetBelow<UIRewardInfoControl>(engine::Which::All);
    int settled = 0, crossings = 0;
    for (int i = 0; i < 30 * 60; ++i) {
        const bool hasPicks = UIPickPropControl::IsOpen(); // the list of items covers the lower rows
        app.Frame(1 / 30.);
        const auto drawn = reward.scoreBoard->AllBelow<RewardScoreItem>(); // the last one on top
        for (size_t k = 0; k < drawn.size(); ++k)
            for (size_t below = 0; below < k; ++below) {
                const float apart = drawn[k]->Owner().Rect->Position.y - drawn[below]->Owner().Rect->Position.y;
                if (std::abs(apart) > 8) continue;
                EXPECT_GE(drawn[k]->Owner().Get<engine::Image>()->color.A, 230) << i;
                ++crossings;
            }
        if (i < 30 * 20 || i % 5 || HasFailure()) continue;
        std::vector<float> heights;
        int own = 0;
        bool isMoving = false;
        for (const RewardScoreItem* row : reward.scoreBoard->AllBelow<RewardScoreItem>(engine::Which::All)) {
            if (!row->Owner().IsActive()) continue;
            heights.push_back(row->Place.y);
            own += row->Owner().Scale.x > 1;
            isMoving = isMoving || row->Owner().Rect->Position != row->Place;
        }
        EXPECT_TRUE(reward.scoreBoard->IsActive());
        EXPECT_EQ(heights.size(), hasPicks ? 3 : reward.scoreBoard->Children().size()) << i;
        EXPECT_EQ(own, 1);
        std::ranges::sort(heights);
        for (size_t k = 1; k < heights.size(); ++k) EXPECT_GE(heights[k] - heights[k - 1], 19) << k;
        settled += !isMoving;
    }
    EXPECT_GT(settled, 50);
    EXPECT_GT(crossings, 0);
    app.Frame(0);
}

} // namespace client
