#include <gtest/gtest.h>

#include "sim/match/frame_extensions_props.h"
#include "tests/common/log_capture.h"
#include "tests/training/fighter.h"
#include "tools/training/env_scene_controller.h"

namespace training::tests {

using namespace sim;

namespace {

TEST(TrainingSensors, AnglesMatchTheActionSectors) {
    using namespace TrainingUtils;
    struct Case {
        Vec2 Direction;
        float Angle;
        int Sector;
    };
    for (const Case& c : {Case{{0, -1}, 0, 0}, Case{{1, 0}, 90, 3}, Case{{0, 2}, 180, 6}, Case{{-1, 0}, 270, 9},
                          Case{{-0.01f, -1}, 359.427f, 11}}) {
        EXPECT_NEAR(NormalizePolarAngle(Cartesian2DToPolar(c.Direction).Y), c.Angle, 0.01f);
        EXPECT_EQ(SectorOf(c.Direction), c.Sector);
        const Vec2 middle = BuildAxisByAngle(0, c.Sector);
        EXPECT_EQ(SectorOf(middle), c.Sector);
    }
    EXPECT_NEAR(BuildAxisByAngle(-1, 0).Y, -1, 1e-5f);
    EXPECT_NEAR(BuildAxisByAngle(0.5f).X, -1, 1e-5f);
}

TEST(TrainingSensors, ObservesItselfAndEnemiesNearby) {
    Fighter f;
    auto& enemies = *f.Agent->GetEnemySensor();
    f.Decide();
    EXPECT_EQ(enemies.Count(), 0);
    EXPECT_TRUE(f.Body.HasSent<CommandEnvEntity>()) << "no query result yet";
    f.Run(3);
    f.Decide();
    ASSERT_EQ(enemies.Count(), 1);
    EXPECT_FALSE(f.Body.HasSent<CommandEnvEntity>());
    const SensorEntity& enemy = enemies.SensorEntities()[0];
    EXPECT_EQ(enemy.Entity, f.Enemy);
    EXPECT_EQ(enemy.Ray, 1) << "the rifle reaches further";
    EXPECT_EQ(enemy.PrimaryWeapon.WeaponId, 1021);
    EXPECT_EQ(enemy.SecondaryWeapon.WeaponId, 0);

    const std::span<const float> seen = f.Orders->Told.ObservationsOf(0);
    ASSERT_EQ(seen.size(), 15u + 4 * 15 + 10);
    const float self[] = {0, 10, 0, 0, -0.1f, 0, 0.01f, 0, 0, 16, 30, 0.01021f, 0, 0, 0};
    for (size_t i = 0; i < 15; ++i) EXPECT_NEAR(seen[i], self[i], 1e-4f) << i;
    EXPECT_NEAR(seen[15 + 3], 0.05f, 1e-4f);
    for (size_t i = 30; i < 75; ++i) EXPECT_EQ(seen[i], 0) << "no other enemy: " << i;

    EntitySensorComponent changed = enemies.Settings();
    changed.m_InfoType = EnvInfoType::Simple;
    changed.m_EntityType = EnvEntityType::Npc;
    enemies.Set(changed);
    f.Decide();
    EXPECT_EQ(f.Orders->Told.Observations, 15 + 2 * 5 + 10);
    changed.m_InfoType = EnvInfoType(7);
    EXPECT_THROW(enemies.Set(changed), common::ArgumentOutOfRangeError);

    f.Fight.Frame.Destroy(f.Self); // the last observation is kept
    f.Decide();
    EXPECT_EQ(f.Agent->GetSelfSensor()->SensorEntities()[0].Health, 1000);
}

TEST(TrainingSensors, RaycastsAreQueriedOnceAndOnlyInTheFight) {
    Fighter f({}, {0, 0, 2});                  // the wall begins at 3.75
    f.Fight.Frame.Global()->GameStartTick = 0; // the fight hasn't begun
    f.Decide();
    EXPECT_FALSE(f.Body.HasSent<CommandRaycast>());
    f.Fight.Frame.Global()->GameStartTick = 1;
    f.Decide();
    EXPECT_TRUE(f.Body.HasSent<CommandRaycast>());
    f.Decide();
    EXPECT_FALSE(f.Body.HasSent<CommandRaycast>()) << "the first result is still pending";
    f.Run(3);
    f.Decide();
    EXPECT_FALSE(f.Body.HasSent<CommandRaycast>());
    const auto rays = f.Agent->GetSensor<RaycastSensor>("MoveSensor")->RayOutputs();
    ASSERT_EQ(rays.size(), 5u);
    EXPECT_TRUE(rays[2].HasHit);
    EXPECT_NEAR(rays[2].Distance, 1.75f, 0.01f) << "straight ahead";
    EXPECT_NEAR(rays[0].Distance, 1.75f / 0.8660254f, 0.01f) << "30 degrees aside";
    EXPECT_NEAR(f.Orders->Told.ObservationsOf(0)[75 + 5], 1.75f, 0.01f);
}

// Without a team, or in a team that the scene doesn't know, a character has the score 0. An unknown team is logged only
// once.
TEST(TrainingSensors, UnknownTeamsAreLoggedOnce) {
    AgentSettings settings;
    settings.Sensors = {ModeSensorComponent()};
    EnvSceneController scene;
    Fighter f(settings, {0, 0, -10}, &scene);
    f.Agent->UpdateTeam();
    scene.UpdateTeamScore(1, 30);
    scene.UpdateTeamScore(2, 50);
    LogCapture log;
    f.Decide();
    const std::span<const float> seen = f.Orders->Told.ObservationsOf(0); // a map without generators
    EXPECT_FLOAT_EQ(seen[5], 0.3f);
    EXPECT_FLOAT_EQ(seen[6], 0.5f);
    for (int team : {0, 77}) {
        f.Fight.Frame.Get<SquadFlag>(f.Self).Flag = team;
        f.Decide();
        f.Decide();
        EXPECT_EQ(f.Orders->Told.ObservationsOf(0)[5], 0);
    }
    EXPECT_EQ(log.Errors, std::vector<std::string>{"Invalid team id: 77"});
}

TEST(TrainingSensors, DumpTheirObservations) {
    Fighter f;
    RaycastSensorComponent ahead;
    ahead.m_RaysPerDirection = 0;
    auto& rays = *f.Agent->GetSensor<RaycastSensor>("MoveSensor");
    rays.Set(ahead);
    f.Decide();
    f.Run(3);
    f.Decide();
    std::vector<std::string> lines;
    common::SimLog::Init([&](std::string_view line) { lines.emplace_back(line); }, {}, {}, {});
    f.Agent->GetEnemySensor()->DumpSensorEntities();
    dynamic_cast<SelfSensor&>(*f.Agent->GetSelfSensor()).DumpSensorSelf();
    rays.DumpRaycastOutputs();
    common::SimLog::Reset();
    lines.back().resize(lines.back().rfind('(')); // without the distance, which isn't exactly 10
    const std::string mark = common::Format("[AITraining][Entity_{0}] ", f.Self.Index), none = "((0, 0, 0))";
    const std::string noEntity = none + "(0, 0)" + none + none + "(0)(0)";
    EXPECT_EQ(lines,
              (std::vector{mark + "EnemySensor: ((5, 0, -10))(1000, 0)((0, 0, 1))((0, 0, 0))(1)(16)" + noEntity +
                               noEntity + noEntity,
                           mark + "SelfSensor: ((0, 0, -10))(1000, 0)((0, 0, 1))((0, 0, 0))(16)(30)(1021)(0)(0)(0)",
                           mark + "RaycastOutputs: [0]Miss"}));
}

TEST(TrainingSensors, ReportsTheBestWeaponOfAPropNode) {
    AgentSettings settings;
    settings.Sensors = {PropSensorComponent{12, 0}};
    Fighter f(settings);
    auto& sensor = *f.Agent->GetSensor<PropSensor>("PropSensor");
    EXPECT_EQ(sensor.Size(), 8 * 4) << "limited to 8 prop nodes";
    sim::Frame& frame = f.Fight.Frame;
    const std::vector<PropInst> pile{{0, 0, 3001, 0, 5}, {0, 0, 1011, 0, 1}, {0, 0, 1012, 0, 1}, {0, 0, 1021, 0, 1}};
    const int node = FrameExtensions::AddPropNode(frame, {FixedNum::Half(), -10}, pile);
    f.Decide();
    f.Run(3);
    f.Decide();
    const PropSensor::PropData& seen = sensor.Props()[0];
    EXPECT_EQ(seen.NodeId, node);
    EXPECT_EQ(seen.Observation, 1012);
    ASSERT_EQ(seen.PropInsts.size(), 2u);
    EXPECT_EQ(seen.PropInsts[0].PropId, 1012);
    EXPECT_EQ(sensor.Props()[1].NodeId, 0);
    EXPECT_TRUE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Pick));
    f.Body.Sent.clear();
    f.Orders->Discrete[kd_FsmState_Index] = kd_FsmState_Pick;
    f.Decide();
    EXPECT_TRUE(f.Body.HasSent<CommandPickProp>());
}

} // namespace
} // namespace training::tests
