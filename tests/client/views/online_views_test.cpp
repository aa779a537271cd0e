#include <gtest/gtest.h>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/net/match_manager.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/renderer.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/tactical_prop.h"
#include "tests/content_folder.h"
#include "tests/relay/room.h"

namespace client {

// What a battle shows when a network lies between the player and the others.
struct OnlineViews : testing::Test {
    tests::RelayRoom room;
    engine::Application app{{.Title = "Online", .Headless = true}};
    std::unique_ptr<OfflineBattleScene> battle;

    void SetUp() override {
        common::SetContentFolder(SourceContentFolder);
        MatchManager::Instance(); // it lets online battles go on
        VorlanConstants::LocalWire = [this] { return room.Connect("player", {60, 0, 0}); };
        app.OnAdvance.Add([this](double seconds) { room.Advance(int64_t(seconds * 1e6)); }, this);
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Map = "Drill", .Players = 2});
        for (int i = 0; i < 60 * 40 && VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming; ++i)
            app.Frame(1 / 60.);
        ASSERT_EQ(VorlanTools::GetFrameVerified()->GameStatus(), sim::GameStatus::Gaming);
        for (int i = 0; i < 60; ++i) app.Frame(1 / 60.);
    }
    void TearDown() override {
        battle.reset();
        VorlanConstants::LocalWire = {};
        app.OnAdvance.RemoveOwner(this);
    }
};

// Seen from the hand on, and in the air until it is where it lands.
TEST_F(OnlineViews, WhatIsThrownFliesToWhereItLands) {
    sim::KnapsackUtils::AddProp(*VorlanTools::GetFrameVerified(), CameraFollow::Self(), 21001, 1, 0, false);
    VorlanTools::GetFrameVerified()->Get<sim::Knapsack>(CameraFollow::Self()).TacVal = 3;
    LocalCommand::SendTacCommand({lockstep::FixedNum::FromRaw(50000), 0});
    std::vector<glm::vec3> way;
    int unseen = 0;
    for (int i = 0; i < 60 * 5; ++i) {
        app.Frame(1 / 60.);
        for (auto [entity, prop] : VorlanTools::GetFrameVerified()->All<sim::TacticalProp>()) {
            const auto* view = EntityViewUpdaterPool::ViewOf(entity);
            const auto* model = view ? view->Owner().GetBelow<engine::ModelRenderer>() : nullptr;
            if (!model) ++unseen;
            if (model && VorlanTools::GetFrameVerified()->Number() <= prop->LandingTime2 + 3)
                way.push_back(model->Owner().WorldPosition());
        }
    }
    ASSERT_GT(way.size(), 20u);
    EXPECT_LE(unseen, 2);
    const float length = way.back().x - way.front().x, ground = way.back().y;
    ASSERT_GT(length, 2);
    for (size_t i = 1; i < way.size(); ++i) {
        EXPECT_GT(way[i].x, way[i - 1].x - 0.05f) << i;
        const bool isUnderWay = way[i].x < way.front().x + length * 0.85f;
        EXPECT_TRUE(!isUnderWay || way[i].y > ground + 0.1f) << i;
    }
}

} // namespace client
