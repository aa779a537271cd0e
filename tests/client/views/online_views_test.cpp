#include <gtest/gtest.h>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/ui_weapon_item.h"
#include "client/net/match_manager.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/render/renderer.h"
#include "lockstep/session/dispatcher.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/tactical_prop.h"
#include "tests/content_folder.h"
#include "tests/relay/room.h"
#include "tools/pictures/fingers.h"

namespace client {

// What views show in an online battle with a latency of 60 ms in each direction.
struct OnlineViews : testing::Test {
    tests::RelayRoom room;
    engine::Application app{{.Title = "Online", .Headless = true}};
    std::unique_ptr<OfflineBattleScene> battle;

    void SetUp() override {
        common::SetContentFolder(SourceContentFolder);
        MatchManager::Instance(); // online battles don't continue without it
        VorlanConstants::LocalConnection = [this] { return room.Connect("player", {60, 0, 0}); };
        app.OnAdvance.Add([this](double seconds) { room.Advance(int64_t(seconds * 1e6)); }, this);
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Map = "Drill", .Players = 2});
        for (int i = 0; i < 60 * 40 && VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming; ++i)
            app.Frame(1 / 60.);
        ASSERT_EQ(VorlanTools::GetFrameVerified()->GameStatus(), sim::GameStatus::Gaming);
        for (int i = 0; i < 60; ++i) app.Frame(1 / 60.);
    }
    void TearDown() override {
        battle.reset();
        VorlanConstants::LocalConnection = {};
        app.OnAdvance.RemoveOwner(this);
    }
};

// A thrown prop is visible from the start, and in the air until it reaches its landing point.
TEST_F(OnlineViews, ThrownPropsFlyToTheirLandingPoint) {
    sim::KnapsackUtils::AddProp(*VorlanTools::GetFrameVerified(), CameraFollow::Self(), 21001, 1, 0, false);
    VorlanTools::GetFrameVerified()->Get<sim::Knapsack>(CameraFollow::Self()).TacVal = 3;
    LocalCommand::SendTacCommand({lockstep::FixedNum::FromRaw(50000), 0});
    std::vector<glm::vec3> path;
    int unseen = 0;
    for (int i = 0; i < 60 * 5; ++i) {
        app.Frame(1 / 60.);
        for (auto [entity, prop] : VorlanTools::GetFrameVerified()->All<sim::TacticalProp>()) {
            const auto* view = EntityViewUpdaterPool::ViewOf(entity);
            const auto* model = view ? view->Owner().GetBelow<engine::ModelRenderer>() : nullptr;
            if (!model) ++unseen;
            if (model && VorlanTools::GetFrameVerified()->Number() <= prop->LandingTime2 + 3)
                path.push_back(model->Owner().WorldPosition());
        }
    }
    ASSERT_GT(path.size(), 20u);
    EXPECT_LE(unseen, 2);
    const float length = path.back().x - path.front().x, ground = path.back().y;
    ASSERT_GT(length, 2);
    for (size_t i = 1; i < path.size(); ++i) {
        EXPECT_GT(path[i].x, path[i - 1].x - 0.05f) << i;
        const bool isUnderWay = path[i].x < path.front().x + length * 0.85f;
        EXPECT_TRUE(!isUnderWay || path[i].y > ground + 0.1f) << i;
    }
}

// Prediction shows the player's own actions without waiting for the server. The verified tick must not repeat them:
// that would look like a second throw or shot.
TEST_F(OnlineViews, OwnActionsArePredictedAndShownOnce) {
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto verified = [] { return VorlanTools::GetFrameVerified(); };
    // Both weapons fire when the stick is released.
    sim::WeaponUtils::AddWeapon(*verified(), self, 13001, 0, -1, false, 1);
    sim::WeaponUtils::AddWeapon(*verified(), self, 16001, 0, -1, false, 2);
    sim::KnapsackUtils::AddProp(*verified(), self, 21001, 1, 0, false);
    int heard = 0;
    const auto count = [&](auto& event) { heard += event.Entity == self; };
    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventTriggerThrow>(&heard, count);
    Subscribe<sim::EventTriggerSwitch>(&heard, count);
    Subscribe<sim::EventOnAttack>(&heard, count);
    const auto play = [&](int frames) {
        for (; frames > 0; --frames) {
            verified()->Get<sim::Knapsack>(self).TacVal = 3;
            verified()->Get<sim::Damageable>(self).InvincibleTime = 2;
            app.Frame(1 / 60.);
        }
    };
    const lockstep::FixedVector2 ahead{lockstep::FixedNum::FromRaw(50000), 0};
    const std::pair<const char*, std::function<void()>> acts[] = {
        {"throw", [&] { LocalCommand::SendTacCommand(ahead); }},
        {"another gun", [] { LocalCommand::SendSwitchCommand(-1); }},
        {"shot", [&] { LocalCommand::SendAttackCommand(ahead); }}};
    for (const auto& [name, act] : acts)
        for (int part : {0, 1}) { // starts at both frames of a tick
            SCOPED_TRACE(name);
            play(330 + part); // until the action is possible again
            heard = 0;
            act();
            play(8);
            const sim::Frame& hands = OwnHero::FrameOfHands(*verified(), self);
            EXPECT_NE(hands.TryGet<sim::CombatFsm>(self)->State, sim::CombatState::Idle);
            EXPECT_EQ(verified()->Get<sim::CombatFsm>(self).State, sim::CombatState::Idle);
            play(90);
            EXPECT_EQ(heard, 1);
        }
    lockstep::SimEventDispatcher::UnsubscribeAll(&heard);
}

// The prediction draws a gun that the player walks onto before the verified frame has it in a slot.
TEST_F(OnlineViews, OneWeaponSlotIsMarkedDuringAPickUp) {
    const lockstep::EntityHandle self = CameraFollow::Self();
    sim::Frame& start = *VorlanTools::GetFrameVerified();
    sim::PropNodeUtils::CreateProp(start, {.PropId = 14001, .Value = 30},
                                   start.Get<lockstep::Pose3D>(self).Position.XZ());
    const UIEquipmentControl& panel = *UIEquipmentControl::Instance;
    const Ref<Object>* slots[] = {&panel.weapon0, &panel.weapon1, &panel.weapon2};
    bool wasPredicted = false;
    for (int i = 0; i < 180; ++i) {
        app.Frame(1 / 60.);
        const int32_t inHand = sim::WeaponUtils::Weapon(*VorlanTools::GetFrameVerified(), self).Index;
        wasPredicted |= sim::WeaponUtils::Weapon(*VorlanTools::GetFrame(), self).Index != inHand;
        for (int32_t index : {0, 1, 2})
            EXPECT_EQ((*slots[index])->Get<UIWeaponItem>()->markImg->IsActive(), index == inHand) << index;
    }
    EXPECT_TRUE(wasPredicted);
    EXPECT_EQ(sim::WeaponUtils::Weapon(*VorlanTools::GetFrameVerified(), self).WeaponId, 14001);
}

// Attacks of weapons that fire while the stick is held are predicted, too, however short the tap. They stop when the
// finger is lifted.
TEST_F(OnlineViews, HeldAttacksArePredictedAndShownOnce) {
    const lockstep::EntityHandle self = CameraFollow::Self();
    int heard = 0, bullets = 0, waited = 0;
    const auto count = [self](int& all) { return [&all, self](auto& event) { all += event.Entity == self; }; };
    lockstep::SimEventDispatcher::Subscribe<sim::EventOnAttack>(&heard, count(heard));
    lockstep::SimEventDispatcher::Subscribe<sim::EventConsumeBullet>(&heard, count(bullets));
    engine::Input::SetUsesTouch(true);
    for (const int held : {1, 2, 3, 20, 60}) { // frames
        SCOPED_TRACE(held);
        for (int i = 0; i < 120; ++i) app.Frame(1 / 60.);
        heard = bullets = waited = 0;
        tools::Touch(SDL_FINGERDOWN, 1, {1136, 580});
        for (int i = 0; i < held + 60; ++i) {
            if (i == held) tools::Touch(SDL_FINGERUP, 1, {1136, 580});
            app.Frame(1 / 60.);
            waited += heard == 0;
        }
        EXPECT_LE(waited, 10); // InputDelay and PreheatTime; a round trip takes longer
        EXPECT_GE(heard, 1);
        EXPECT_EQ(heard, bullets);
    }
    engine::Input::SetUsesTouch(false);
    lockstep::SimEventDispatcher::UnsubscribeAll(&heard);
}

// A shot during a reload is cached and sent again afterwards, but not while its command is still on the way.
TEST_F(OnlineViews, OneTapFiresOneShot) {
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto hands = [&]() -> sim::WeaponContainer& {
        return VorlanTools::GetFrameVerified()->Get<sim::WeaponContainer>(self);
    };
    sim::WeaponUtils::AddWeapon(*VorlanTools::GetFrameVerified(), self, 13001, 0, -1, false, 1);
    for (int i = 0; i < 90; ++i) app.Frame(1 / 60.);
    ASSERT_EQ(hands().CurIndex, 1);
    int shots = 0, fired = 0;
    lockstep::SimEventDispatcher::Subscribe<sim::EventOnAttack>(&shots,
                                                                [&](auto& event) { shots += event.Entity == self; });
    for (int before : {10, 8, 6, 4, 2, 0}) { // ticks until the end of the reload
        SCOPED_TRACE(before);
        shots = 0;
        hands().First.BulletNum = 0;
        VorlanTools::GetFrameVerified()->Get<sim::Knapsack>(self).BulletBagVal = 100;
        LocalCommand::SendReloadCommand();
        const int takes = hands().First.ReloadTime;
        for (int i = 0; i < (takes - before) * 2 + 6; ++i) app.Frame(1 / 60.);
        LocalCommand::SendAttackCommand({lockstep::FixedNum::FromRaw(50000), 0});
        for (int i = 0; i < 120; ++i) app.Frame(1 / 60.);
        EXPECT_LE(shots, 1);
        fired += shots;
    }
    EXPECT_GE(fired, 3);
    lockstep::SimEventDispatcher::UnsubscribeAll(&shots);
}

} // namespace client
