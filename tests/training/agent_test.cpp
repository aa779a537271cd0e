#include <gtest/gtest.h>

#include "sim/match/frame_extensions_props.h"
#include "sim/model/events.h"
#include "sim/model/poison_circle.h"
#include "tests/training/fighter.h"
#include "tools/training/env_scene_controller.h"
#include "tools/training/perspective.h"

namespace training::tests {

using namespace sim;

namespace {

TEST(TrainingAgent, DecidesAtItsInterval) {
    AgentSettings settings;
    settings.DecisionsInterval = 0.045f; // seconds; a step takes 0.02
    Fighter f(settings);
    std::string asked;
    for (int i = 0; i < 10; ++i) {
        f.Agent->Step();
        asked += f.Agent->IsAsking() ? "x" : ".";
        f.Behaviour.Step();
    }
    EXPECT_EQ(asked, "...x..x..x") << "the remaining time carries over";
}

TEST(TrainingAgent, EventsOfItsCharacterGiveRewards) {
    Fighter f;
    f.Decide();
    EventAvatarKill kill;
    kill.Killer = f.Self;
    kill.Victim = f.Enemy;
    f.Agent->OnEvent(kill);
    f.Agent->OnEvent(kill);
    EXPECT_EQ(f.TakeReward(), 5 + 10);
    std::swap(kill.Killer, kill.Victim);
    f.Agent->OnEvent(kill);
    EXPECT_EQ(f.TakeReward(), -5);
    kill.Killer = kill.Victim = f.Enemy;
    f.Agent->OnEvent(kill);
    EXPECT_EQ(f.TakeReward(), 0);

    EventCauseHarm harm;
    harm.Entity = f.Enemy;
    harm.HarmInfo.SourceEntity = f.Self;
    harm.HarmInfo.Val = 200;
    f.Agent->OnEvent(harm);
    EXPECT_FLOAT_EQ(f.TakeReward(), 0.2f);
    EventAvatarPropertyChange health;
    health.Target = f.Self;
    health.Val = -30;
    f.Agent->OnEvent(health);
    EXPECT_FLOAT_EQ(f.TakeReward(), -0.3f);

    EventAddFruit fruit;
    fruit.Entity = f.Self;
    for (bool hadRoom : {true, false}) {
        fruit.result = hadRoom;
        f.Agent->OnEvent(fruit);
        EXPECT_EQ(f.TakeReward(), hadRoom);
    }

    // Only the first bullet of each shot is rewarded. The enemy stands at +x.
    f.Agent->AttackTarget.Entity = f.Enemy;
    EventBulletEvent bullet;
    bullet.IsAdd = true;
    bullet.Initiator = f.Self;
    bullet.Bullet.WeaponDirection = {1, 0};
    f.Agent->OnEvent(bullet);
    f.Agent->OnEvent(bullet);
    EXPECT_FLOAT_EQ(f.TakeReward(), 0.5f);
    EventConsumeBullet consumed;
    consumed.Entity = f.Self;
    f.Agent->OnEvent(consumed);
    bullet.Bullet.WeaponDirection = {0, 1};
    f.Agent->OnEvent(bullet);
    EXPECT_FLOAT_EQ(f.TakeReward(), -0.1f);
}

TEST(TrainingAgent, MovementGivesRewards) {
    AgentSettings settings;
    settings.Sensors = {RaycastSensorComponent{.m_SensorName = "MoveSensor", .m_RayHeight = 1},
                        PoisonCircleSensorComponent()};
    Fighter f(settings, {0, 0, 0});
    sim::Frame& frame = f.Fight.Frame;
    const EntityHandle circle = frame.Global()->PoisonCircleEntity;
    ASSERT_TRUE(circle);
    auto judgeCircle = [&](int radius) {
        frame.Get<PoisonCircle>(circle).CurrRadius = radius;
        f.Decide();
        return f.Agent->CalcPoisonCircleReward();
    };
    frame.Get<Pose3D>(circle).Position = {};
    EXPECT_EQ(judgeCircle(600), 1);
    EXPECT_EQ(judgeCircle(300), -0.5f);
    frame.Get<Pose3D>(f.Self).Position = {-5, 0, 0};
    EXPECT_EQ(judgeCircle(4), -1);

    EXPECT_EQ(f.Agent->CalcMoveSpeedReward(), 0);
    frame.Get<Movable>(f.Self).Velocity = {2, 0, 0};
    EXPECT_EQ(f.Agent->CalcMoveSpeedReward(), -0.001f);
    frame.Get<Movable>(f.Self).Velocity = {};

    EXPECT_EQ(f.Agent->CalcMoveSensorReward(), 0) << "no raycast results yet";
    f.Run(3);
    EXPECT_FLOAT_EQ(f.Agent->CalcMoveSensorReward(), 1);
    frame.Get<Pose3D>(f.Self).Position = {0, 0, FixedNum::FromRaw(65536 * 33 / 10)}; // 0.45 in front of the wall
    f.Run(2);
    f.TakeReward();
    EXPECT_FLOAT_EQ(f.Agent->CalcMoveSensorReward(), -2 + 0.2f) << "the outermost rays are longer";
    EXPECT_EQ(f.Behaviour.Rows().End[0], 1);
}

TEST(TrainingAgent, AttackEpisodesEndShortlyAfterDeath) {
    AgentSettings settings;
    settings.agentMode = AgentMode::Attack;
    Fighter f(settings);
    EventAvatarKill kill;
    kill.Killer = f.Enemy;
    kill.Victim = f.Self;
    f.Fight.Frame.Get<CombatFsm>(f.Self).State = CombatState::Death;
    auto stepsToTheEnd = [&] {
        int steps = 0;
        while (steps < 30 && f.Behaviour.Rows().End[0] == 0) {
            f.Agent->Step();
            ++steps;
        }
        f.Decide();
        return steps;
    };
    EXPECT_EQ(stepsToTheEnd(), 30) << "no kill event";
    f.Agent->OnEvent(kill);
    EXPECT_EQ(stepsToTheEnd(), 11);
    EXPECT_EQ(stepsToTheEnd(), 30) << "the next episode starts over";
}

TEST(TrainingAgent, TeamsWinAndLoseRounds) {
    struct Case {
        int Code, Score1, Score2;
        float Reward; // of the agent in team 1
        int32_t End;  // learning::Ending of the episode: 1 ended, 2 interrupted
    };
    for (const Case& c : {Case{1, 3, 0, 20, 1}, Case{1, 0, 0, -10, 1}, Case{2, 5, 6, -10, 1}, Case{0, 4, 3, 20, 1},
                          Case{0, 3, 4, -10, 2}, Case{9, 1, 1, -10, 1}}) {
        EnvSceneController scene;
        Fighter f({}, {0, 0, -10}, &scene);
        f.Agent->UpdateTeam();
        EXPECT_EQ(f.Agent->TeamId(), 1);
        f.Decide();
        scene.UpdateTeamScore(1, c.Score1);
        scene.UpdateTeamScore(2, c.Score2);
        f.Fight.Frame.Get<Damageable>(f.Self).Health = 1;
        scene.OnTrainReset(f.Fight.Frame, c.Code);
        scene.OnTrainReset(f.Fight.Frame, 2); // called twice in one tick
        EXPECT_EQ(f.Behaviour.Rows().End[0], c.End) << c.Code;
        EXPECT_EQ(f.TakeReward(), c.Reward) << c.Code;
        EXPECT_EQ(scene.Teams()[0].Score, 0);
        EXPECT_EQ(f.Fight.Frame.Get<Damageable>(f.Self).Health, 1000);
    }
}

// If everything is rotated by 90 degrees, observations stay the same, and actions are rotated back.
TEST(TrainingAgent, PerspectiveRemovesRotation) {
    AgentSettings settings;
    settings.Sensors = {SelfSensorComponent(),
                        EntitySensorComponent{.m_SensorName = "EnemySensor", .m_InfoType = EnvInfoType::Full},
                        PropSensorComponent()};
    Fighter f(settings);
    FrameExtensions::AddPropNode(f.Fight.Frame, {2, -7}, PropInst{0, 0, 3001, 0, 5});
    f.Decide();
    f.Run(3);
    f.Decide();
    ASSERT_NE(f.Orders->Told.ObservationsOf(0)[75], 0) << "it sees the prop node";
    Perspective perspective(*f.Agent, nullptr);
    std::vector<float> seen(f.Orders->Told.ObservationsOf(0).begin(), f.Orders->Told.ObservationsOf(0).end());
    std::vector<float> first;
    for (int quarter = 0; quarter < 4; ++quarter) {
        std::vector<float> told(size_t(perspective.Observations()));
        perspective.ToRelative(seen, {}, told, {});
        told[10] = told[11] = 0; // heading in map coordinates, which does change
        if (first.empty()) first = told;
        for (size_t i = 0; i < told.size(); ++i) EXPECT_NEAR(told[i], first[i], 1e-4f) << quarter << " " << i;

        for (int move = 0; move < kd_MoveState_Count; ++move) {
            const std::vector<int32_t> answer{1, move, move % 7};
            std::vector<float> continuous(4);
            std::vector<int32_t> discrete(4), again(3);
            perspective.ToActions(seen, {}, answer, {continuous, discrete});
            perspective.FromActions(seen, {continuous, discrete}, again);
            EXPECT_EQ(again, answer);
        }
        auto turn = [&](size_t pair) { // x, z -> -z, x
            seen[pair] = std::exchange(seen[pair + 1], seen[pair]) * -1;
        };
        for (size_t record = 0; record < 75; record += 15)
            for (size_t pair : {3, 5, 7}) turn(record + pair);
        for (size_t prop = 75; prop < seen.size(); prop += 4) turn(prop);
    }
}

} // namespace
} // namespace training::tests
