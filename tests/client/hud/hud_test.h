#pragma once
#include <gtest/gtest.h>

#include <memory>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"

namespace client {

// Battles without a picture, one after another in the same game.
struct HudTest : testing::Test {
    static void SetUpTestSuite() {
        common::SetContentFolder(SourceContentFolder);
        App = std::make_unique<engine::Application>(engine::ApplicationOptions{.Headless = true});
    }
    static void TearDownTestSuite() { App.reset(); }
    void TearDown() override { App->Frame(0); } // what the battle has left goes
    static inline std::unique_ptr<engine::Application> App;
    engine::Application& app = *App;
};

// The same with a battle of six that has just begun.
struct BattleTest : HudTest {
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Players = 6});
        while (Frame().GameStatus() != sim::GameStatus::Gaming) Play(1);
        Play(60);
        self = CameraFollow::Self();
    }
    void TearDown() override {
        battle.reset();
        HudTest::TearDown();
    }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) app.Frame(1 / 30.);
    }
    static sim::Frame& Frame() { return *VorlanTools::GetFrame(); }
    std::unique_ptr<OfflineBattleScene> battle;
    lockstep::EntityHandle self;
};

} // namespace client
