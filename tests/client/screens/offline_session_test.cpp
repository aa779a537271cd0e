#include <gtest/gtest.h>

#include "client/framework/constants.h"
#include "client/framework/game_data.h"
#include "client/framework/vorlan_tools.h"
#include "client/net/battle_match_data.h"
#include "client/screens/screen_hooks.h"
#include "client/screens/vorlan_constants.h"
#include "client/screens/vorlan_runner_local.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

// An offline battle on its own way: a pending start, the scene's runner with its players, the session.
class OfflineSession : public testing::Test {
  protected:
    void SetUp() override {
        ConnectScreens();
        GameData::SetUserId(7);
        BattleMatchData::InitRoomData();
        BattleMatchData::InitMapData("DrillGame", 1, 6);
    }
    void TearDown() override {
        VorlanConstants::ResetClient();
        if (m_runner) m_runner->Destroy();
        engine::Scene::Step(0.03f);
        Constants::NetWorkIsError = false;
    }
    void OpenScene() {
        engine::Object& object = engine::NewObject("Runner");
        m_runner = &object;
        object.SetActive(false); // so that its players stand before it wakes
        auto& runner = object.Add<VorlanRunnerLocal>();
        runner.players = {LocalPlayData()};
        runner.robotNum = 5;
        runner.robotPools = {LocalRobotData()};
        object.SetActive(true);
    }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) {
            lockstep::SessionRunner::UpdateLocalRunners(1 / 30.0);
            engine::Scene::Step(1 / 30.f);
            VorlanConstants::CheckPlayersInRoom();
        }
    }
    engine::Ref<engine::Object> m_runner;
};

TEST_F(OfflineSession, BringsItsPlayersIntoTheBattle) {
    BattleData::LocalType = 2;
    OpenScene();
    VorlanConstants::SetEnterLocalRoomCall(1);
    EXPECT_EQ(VorlanTools::GetVorlanGame(), nullptr) << "it waits for the scene's root";
    VorlanConstants::CombatAwake();
    Play(90);
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    ASSERT_NE(frame, nullptr);
    EXPECT_NE(frame->GameStatus(), sim::GameStatus::Matching);
    int characters = 0;
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) characters += avatar != nullptr;
    EXPECT_EQ(characters, 6);
}

TEST_F(OfflineSession, StartsOnceAndOnlyWithoutANetworkError) {
    VorlanConstants::SetEnterLocalRoomCall(1);
    Constants::NetWorkIsError = true;
    VorlanConstants::CombatAwake(); // drops the start
    Constants::NetWorkIsError = false;
    VorlanConstants::CombatAwake();
    EXPECT_EQ(VorlanTools::GetVorlanGame(), nullptr);

    VorlanConstants::SetEnterLocalRoomCall(1);
    VorlanConstants::CombatAwake();
    const lockstep::SimGame* game = VorlanTools::GetVorlanGame();
    EXPECT_NE(game, nullptr);
    VorlanConstants::CombatAwake();
    EXPECT_EQ(VorlanTools::GetVorlanGame(), game);
}

} // namespace client
