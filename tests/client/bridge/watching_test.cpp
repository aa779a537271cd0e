#include <glm/geometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/duv_fov.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/effects/graphics_controller.h"
#include "client/input/ui_prop_control.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/battle_result_data.h"
#include "engine/scene/template.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "tests/client/hud/hud_test.h"

// Which characters the player watches and sees. The tests change the verified frame and check the result without
// further ticks.
namespace client {

using lockstep::EntityHandle, lockstep::Pose3D;
using sim::CombatState;

struct Watching : HudTest {
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Map = "Orchard", .Players = 10});
        while (Frame().GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
        app.Frame(1 / 30.);
        self = CameraFollow::Self();
        for (auto [entity, avatar] : Frame().All<sim::Avatar>())
            if (entity != self)
                (sim::SquadUtils::Flag(Frame(), entity) == CameraFollow::SelfFlag() ? mates : foes).push_back(entity);
        ASSERT_EQ(mates.size(), 4u);
    }
    void TearDown() override {
        battle.reset();
        HudTest::TearDown();
    }
    static sim::Frame& Frame() { return *VorlanTools::GetFrameVerified(); }
    static void Set(EntityHandle entity, bool isDead) {
        auto& fsm = Frame().Get<sim::CombatFsm>(entity);
        fsm.State = isDead ? CombatState::Death : CombatState::Idle;
        fsm.IsDeath = isDead;
    }
    void Put(EntityHandle entity, int away) {
        Frame().Get<Pose3D>(entity).Position = Frame().Get<Pose3D>(self).Position + lockstep::FixedVector3(away, 0, 0);
    }
    static EntityHandle Next() {
        CameraFollow::FindNextFollow();
        return CameraFollow::Followed();
    }
    std::unique_ptr<OfflineBattleScene> battle;
    EntityHandle self;
    std::vector<EntityHandle> mates, foes;
};

TEST_F(Watching, DeadPlayersWatchTheirTeamInTurnUntilTheyRespawn) {
    EXPECT_TRUE(CameraFollow::IsFollowSelf());
    for (size_t i = 0; i < mates.size(); ++i) Set(mates[i], i > 1);
    Put(mates[0], 9);
    Put(mates[1], -3);
    Set(self, true);
    EXPECT_EQ(Next(), mates[1]) << "the nearest first";
    EXPECT_EQ(Next(), mates[0]);
    EXPECT_EQ(Next(), mates[1]) << "all were watched";
    EXPECT_FALSE(CameraFollow::IsFollowSelf());

    Set(self, false);
    CameraFollow::Instance->OnUpdateView(Frame());
    EXPECT_TRUE(CameraFollow::IsFollowSelf());
}

TEST_F(Watching, RoofsOpenAboveTheNextWatchedPlayer) {
    const std::unique_ptr<engine::Object> hut(&engine::ReadTemplate(R"({"RoundBuildingView": {"buildingTops": ["#Top"],
        "inRadius": 3, "outRadius": 4, "useGradual": true}, "Children": [{"Name": "Top"}]})",
                                                                    "test"));
    engine::Object& made = engine::Instantiate(*hut);
    Put(mates[0], 20);
    made.Position = ToScene(Frame().Get<Pose3D>(mates[0]).Position);
    for (size_t i = 1; i < mates.size(); ++i) Set(mates[i], true);
    CameraFollow::Instance->OnUpdateView(Frame());
    Set(self, true);
    EXPECT_TRUE(made.Find("Top")->IsActive());
    EXPECT_EQ(Next(), mates[0]);
    EXPECT_FALSE(made.Find("Top")->IsActive());
}

TEST_F(Watching, OtherTeamsAreWatchedOnlyIfEnabled) {
    for (EntityHandle mate : mates) Set(mate, true);
    for (size_t i = 0; i < foes.size(); ++i) Put(foes[i], 9 + int(i));
    Put(foes[2], 4);
    Set(self, true);
    EXPECT_EQ(Next(), self);
    CameraFollow::IsWatchOther = true;
    EXPECT_EQ(Next(), foes[2]);
    CameraFollow::IsWatchOther = false;
}

TEST_F(Watching, TheCameraLooksAheadToAFarThrow) {
    BattleNewbieData::Switches.fill(true); // tutorials hide some controls
    sim::KnapsackUtils::AddProp(Frame(), self, 21001, 1, 0, false);
    Frame().Get<sim::Knapsack>(self).TacVal = 3;
    const auto play = [&] {
        for (int i = 0; i < 60; ++i) app.Frame(1 / 30.);
        return CameraFollow::RangeOffset.z;
    };
    EXPECT_NEAR(play(), 0, 0.01f);
    Joystick& stick = *UIPropControl::Instance->joystick;
    stick.Press(7, glm::vec2(0));
    stick.DragTo(7, glm::vec2(0, -stick.movableRadius / 2));
    stick.DragTo(7, glm::vec2(0, -stick.movableRadius));
    EXPECT_LT(play(), -2);
    stick.Release(7);
    EXPECT_NEAR(play(), 0, 0.5f);
}

TEST_F(Watching, TheCameraComesNearerWhenTheBattleHasEnded) {
    const auto height = [&] {
        for (int i = 0; i < 90; ++i) {
            CameraFollow::Instance->OnUpdateView(Frame());
            CameraFollow::Instance->OnLateFrame();
        }
        return CameraFollow::Instance->CameraPosition().y;
    };
    const float before = height();
    BattleResultData::IsEnd = true;
    const float after = height();
    BattleResultData::IsEnd = false;
    EXPECT_NEAR(after, before - 3.6f, 0.2f);
}

// The blind spots don't flicker while the next obstacle query is pending.
TEST_F(Watching, AreasBehindAWallStayHidden) {
    GraphicsController::Instance().SetEnableFov(true);
    const auto shapes = [&] {
        app.Frame(1 / 30.);
        const DuvFov* fov = CameraFollow::PlayerFov();
        return fov ? fov->BlindSpotBoxCount() + fov->BlindSpotCylinderCount() : 0;
    };
    for (int i = 0; i < 60 && shapes() == 0; ++i) continue;
    int least = 100;
    for (int i = 0; i < 90; ++i) least = std::min(least, shapes());
    EXPECT_GT(least, 0);
    GraphicsController::Instance().SetEnableFov(false);
}

TEST_F(Watching, StepsAreHeardFromOutsideTheScreen) {
    for (EntityHandle foe : foes) Put(foe, 60);
    auto& place = Frame().Get<Pose3D>(foes[0]).Position;
    place = Frame().Get<Pose3D>(self).Position - lockstep::FixedVector3(0, 0, 7);
    CameraFollow::Instance->OnUpdateView(Frame());
    const RoomData& data = *RoomData::GetData(foes[0]);
    EXPECT_FALSE(data.InCamera);
    EXPECT_TRUE(data.InSelfScoutRange && data.InScoutRange);
    EXPECT_LT(AimAssist::GetNearEnemyDirection(Frame()).y, -6);
}

TEST_F(Watching, ScoutedEnemiesStayScoutedUpToALargerDistance) {
    auto& avatar = Frame().Get<sim::Avatar>(self);
    avatar.ScoutDistance = 10;
    avatar.SeparationDistance = 13;
    const struct {
        int Away;
        bool IsFound;
    } steps[] = {{12, false}, {9, true}, {12, true}, {14, false}, {12, false}};
    for (const auto& step : steps) {
        Put(foes[0], step.Away);
        RoomData& data = *RoomData::UpdateEntityData(foes[0]);
        data.InBlindSpot = data.IsDisguise = false;
        data.InvisibleType = InvisibleType::None;
        data.InScoutRange = Sight::CheckInScoutRange(Frame(), foes[0], {self});
        EXPECT_EQ(data.InScoutRange, step.IsFound) << step.Away;
    }
}

TEST_F(Watching, ATapAimsAtTheNearestVisibleEnemy) {
    RoomData::UpdatePlayerData();
    for (auto [entity, data] : RoomData::PlayerDict()) data->InCamera = data->InBlindSpot = false;
    const auto place = [&](size_t foe, int away, bool isSeen) {
        RoomData& data = *RoomData::GetData(foes[foe]);
        data.Point = RoomData::GetData(self)->Point + lockstep::FixedVector3(0, 0, away);
        data.InvisibleType = InvisibleType::None;
        data.InCamera = isSeen;
        return &data;
    };
    for (size_t i = 0; i < foes.size(); ++i) place(i, 90, false);
    EXPECT_EQ(AimAssist::GetNearestInCamera(false, 10), glm::vec2(0));
    const RoomData* near = place(0, -3, false);
    EXPECT_EQ(glm::normalize(AimAssist::GetNearEnemyDirection(Frame())), glm::vec2(0, -1)) << "an arrow points there";
    place(1, 4, true);
    place(2, 20, true);
    EXPECT_NEAR(AimAssist::GetNearestInCamera(false, 10).y, 0.4f, 0.01f) << near->Name;
    EXPECT_EQ(AimAssist::GetNearEnemyDirection(Frame()), glm::vec2(0)) << "an enemy is on the screen";
    RoomData::GetData(foes[1])->InvisibleType = InvisibleType::Absolutely;
    EXPECT_NEAR(AimAssist::GetNearestInCamera(false, 10).y, 1, 0.01f);
}

// A ghost is targeted only if no other enemy is alive, whatever their order among the players.
TEST_F(Watching, AGhostIsTargetedOnlyWithoutLivingEnemies) {
    RoomData::UpdatePlayerData();
    for (EntityHandle foe : foes) {
        RoomData& data = *RoomData::GetData(foe);
        data.InCamera = true;
        data.InBlindSpot = false;
        data.InvisibleType = InvisibleType::None;
        data.State = CombatState::Death;
        data.Point = RoomData::GetData(self)->Point + lockstep::FixedVector3(0, 0, 5);
    }
    const auto aimsAt = [] {
        EntityHandle target;
        AimAssist::GetNearestInCamera3({0, 1}, 4, 12, target);
        return target;
    };
    for (const auto& [ghost, living] : {std::pair(foes.front(), foes.back()), std::pair(foes.back(), foes.front())}) {
        RoomData &dead = *RoomData::GetData(ghost), &other = *RoomData::GetData(living);
        dead.State = CombatState::Ghost;
        other.State = CombatState::Idle;
        EXPECT_EQ(aimsAt(), living);
        const auto before = std::exchange(other.Point, dead.Point - lockstep::FixedVector3(0, 0, 30));
        EXPECT_EQ(aimsAt(), EntityHandle()) << "alive, though out of range";
        other.Point = before;
        other.State = CombatState::Death;
        EXPECT_EQ(aimsAt(), ghost);
    }
}

} // namespace client
