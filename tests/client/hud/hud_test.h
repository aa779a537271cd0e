#pragma once
#include <gtest/gtest.h>

#include <memory>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"

namespace client {

// Battles without rendering, one after another in the same application.
struct HudTest : testing::Test {
    static void SetUpTestSuite() {
        common::SetContentFolder(SourceContentFolder);
        App = std::make_unique<engine::Application>(engine::ApplicationOptions{.Headless = true});
    }
    static void TearDownTestSuite() { App.reset(); }
    void TearDown() override { App->Frame(0); } // deletes the battle's objects
    static inline std::unique_ptr<engine::Application> App;
    engine::Application& app = *App;
};

// A battle of six players that has just begun.
struct BattleTest : HudTest {
    void SetUp() override { Begin({.Players = 6}); }
    void Begin(const OfflineBattleOptions& options) {
        battle = std::make_unique<OfflineBattleScene>(options);
        while (Frame().GameStatus() != sim::GameStatus::Gaming) Play(1);
        Play(120);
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

// A battle in one of the lobby's modes.
struct ModeTest : BattleTest {
    void SetUp() override {}
    void Begin(int mode) { BattleTest::Begin({.Players = 0, .Mode = mode}); }
    // Kills the victim, who may be knocked down first.
    void Defeat(lockstep::EntityHandle victim) {
        for (int blow = 0; blow < 2; ++blow) Strike(victim);
    }
    void Strike(lockstep::EntityHandle victim) {
        lockstep::EntityHandle foe;
        for (auto [entity, avatar] : Frame().All<sim::Avatar>())
            if (sim::SquadUtils::Flag(Frame(), entity) != sim::SquadUtils::Flag(Frame(), victim)) foe = entity;
        Frame().Get<sim::Damageable>(victim).InvincibleTime = 0;
        sim::CombatUtils::ReceiveDamage(Frame(), victim, {sim::HarmSource::Weapon, 99999, false, {}, foe}, 0, 0, true);
        Play(2);
    }
};

} // namespace client
