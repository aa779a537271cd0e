#include <gtest/gtest.h>

#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_runner_local.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_utils.h"
#include "client/setup/screen_hooks.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "lockstep/assets/asset.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

// An offline battle as the game starts it: a pending start, the scene's VorlanRunnerLocal with its players, the
// session.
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
        MatchUtils::NetWorkIsError = false;
    }
    void OpenScene() {
        engine::Object& object = engine::NewObject("Runner");
        m_runner = &object;
        object.SetActive(false); // until its players are set
        auto& runner = object.Add<VorlanRunnerLocal>();
        runner.players = {StoredPlayer()};
        runner.robotNum = 5;
        runner.robotPools = {StoredRobot()};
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
    EXPECT_EQ(VorlanTools::GetVorlanGame(), nullptr) << "the start is pending";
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
    MatchUtils::NetWorkIsError = true;
    VorlanConstants::CombatAwake(); // discards the start
    MatchUtils::NetWorkIsError = false;
    VorlanConstants::CombatAwake();
    EXPECT_EQ(VorlanTools::GetVorlanGame(), nullptr);

    VorlanConstants::SetEnterLocalRoomCall(1);
    VorlanConstants::CombatAwake();
    const lockstep::SimGame* game = VorlanTools::GetVorlanGame();
    EXPECT_NE(game, nullptr);
    VorlanConstants::CombatAwake();
    EXPECT_EQ(VorlanTools::GetVorlanGame(), game);
}

TEST_F(OfflineSession, UsesThePlayersThatTheSceneDefines) {
    BattleData::ResetLocal();
    m_runner = &engine::Instantiate(engine::ReadTemplate(R"({"Name": "Runner", "VorlanRunnerLocal": {
        "players": [{}, {"roleId": 1002, "flag": 5, "v3": [1, 0, 2.5], "botType": "GOAP",
                         "customData": {"graphId": "7", "GOAPRootGUIDs": ["AI/Hunt"]}}],
        "robotNum": 2, "robotPools": [{"roleId": 1003}]}})",
                                                         "scene"));
    std::vector<sim::PlayerData> players;
    BattleMatchData::GetPlayers(players);
    ASSERT_EQ(players.size(), 4u);
    EXPECT_EQ(players[0].AvatarId, 1001);
    EXPECT_EQ(players[1].AvatarId, 1002);
    EXPECT_EQ(players[1].Flag, 5);
    EXPECT_EQ(players[1].V3.Z, lockstep::FixedNum(5) / 2);
    EXPECT_EQ(players[1].GraphIDs, "7");
    EXPECT_EQ(BattleMatchData::AIDataDict().at(players[1].UserId).RootGUIDs().at(0), lockstep::AssetIdOf("AI/Hunt"));
    EXPECT_EQ(players[3].AvatarId, 1003);
}

} // namespace client
