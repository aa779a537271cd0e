#include "sim/bots/falling_boxes.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/casting.h"
#include "sim/model/events.h"
#include "sim/model/falling.h"
#include "sim/model/forbidden.h"
#include "sim/model/movable.h"
#include "sim/model/patrol.h"
#include "sim/model/weapon.h"
#include "tests/sim/bots/bots_assets.h"

namespace sim::tests {
namespace {

struct BotActions : BotAssetsTest {
    AICommandType Sent() { return std::exchange(Agent().AICommand, {}).Type; }
};
constexpr std::string_view AtEnemy = R"("Target": {"Blackboard": "Enemy"})";
constexpr FixedVector3 Unset = FixedVector3::MaxValue();

TEST_F(BotActions, AttackByTheWeaponsFiringMode) {
    WeaponUtils::InitDefaultWeapon(F, Bot, 1011, 0, -1); // single-shot
    Act("AttackTarget", AtEnemy);
    EXPECT_EQ(Agent().AIInput.Type, InputType::Invalid);
    EXPECT_EQ(Agent().AIEnvInfo.PursuitInfo.LockAtkDir, 10);
    EXPECT_EQ(Sent(), AICommandType::Attack);

    F.Get<WeaponContainer>(Bot).Default = {};
    WeaponUtils::InitDefaultWeapon(F, Bot, 1021, 0, -1); // continuous fire
    Act("AttackTarget", std::string(AtEnemy) + R"(, "Precision": 100)");
    EXPECT_EQ(Sent(), AICommandType::None);
    EXPECT_EQ(Agent().AIInput.Type, InputType::Attack);
    EXPECT_EQ(Agent().AIInput.ADirection, (FixedVector2{0, 1}));

    Act("ClearVestigitalData", R"("Excute": false)");
    EXPECT_EQ(Agent().AIInput.Type, InputType::Attack);
    Act("ClearVestigitalData");
    EXPECT_EQ(Agent().AIInput.Type, InputType::Invalid);
    Act("AimTarget", AtEnemy);
    EXPECT_EQ(Agent().AIInput.ADirection, (FixedVector2{0, 1}));
    EXPECT_EQ(F.Get<Pose3D>(Bot).Rotation, FixedQuaternion::Identity()); // only NPCs turn instantly
}

TEST_F(BotActions, SendCommands) {
    struct {
        std::string_view Action, Fields;
        AICommandType Command;
    } cases[] = {{"WeaponReload", "", AICommandType::Reload},
                 {"WeaponReload", R"("Excute": false)", AICommandType::None},
                 {"WeaponSwitch", "", AICommandType::None}, // nothing to switch to
                 {"ThrowTactical", R"("Position": [0, 0, 4])", AICommandType::None},
                 {"CastSpellToTarget", AtEnemy, AICommandType::Spell},
                 {"CastSpellToTarget", "", AICommandType::None},
                 {"Cure", "", AICommandType::ReplenishBlood},
                 {"Cure", R"("Enable": false)", AICommandType::None},
                 {"CancelPeculiarState", "", AICommandType::GameEvent}};
    for (const auto& c : cases) {
        Act(c.Action, c.Fields);
        EXPECT_EQ(Sent(), c.Command) << c.Action << " " << c.Fields;
    }
    F.Get<Knapsack>(Bot).TacId = 2001;
    F.Get<Knapsack>(Bot).ThrowDistance = 8;
    Act("ThrowTactical", R"("Position": [0, 0, 4])");
    EXPECT_EQ(Agent().AICommand.Value1.FPVector2Value(), (FixedVector2{0, FixedNum::Half()})); // half of its range
    F.Get<AbilityContainer>(Bot).Id = 1;
    Act("CastSpellAction", R"("Position": [0, 0, 4])");
    EXPECT_EQ(Agent().AICommand.Value1.FPVector2Value(), (FixedVector2{0, 1}));
    EXPECT_EQ(Sent(), AICommandType::Spell);
}

TEST_F(BotActions, TriggerEventsForTheMainThread) {
    Act("TriggerAttack");
    EXPECT_EQ(Agent().AIEventInfo.Event, AIEvent::Attack);
    EXPECT_EQ(Agent().AIEventInfo.Target, Bot);
    Act("TriggerPrepareAttack");
    EXPECT_EQ(Agent().AIEventInfo.Event, AIEvent::PreAttack);
    EXPECT_EQ(Agent().AIEventInfo.Target, EntityHandle());
    Act("TriggerAIEvent", R"("AIEvent": "Spell", "Target": {"Blackboard": "Enemy"})");
    EXPECT_EQ(Agent().AIEventInfo.Target, Enemy);
    Act("RemoveEntity");
    EXPECT_EQ(Agent().AIEventInfo.Event, AIEvent::RemoveEntity);
}

TEST_F(BotActions, WriteTheBlackboard) {
    Act("SetBlackboardInt", R"("Key": "Count", "Value": 4)");
    Act("IncreaseBlackboardInt", R"("Key": "Count", "Value": 2)");
    EXPECT_EQ(Notes().GetInteger(F, "Count"), 10);
    Act("SetBlackboardFPVector3", R"("Key": "Place", "Value": [1, 2, 3])");
    EXPECT_EQ(Notes().GetVector3(F, "Place"), (FixedVector3{1, 2, 3}));
    Act("SetBlackboardFPVector3", R"("Key": "Place")");
    EXPECT_EQ(Notes().GetVector3(F, "Place"), Unset);
    Act("SetState", R"("State": "CastSpell|Idle", "Value": true)");
    Act("ResetState", R"("State": "Idle")");
    EXPECT_EQ(F.Get<GOAPAgent>(Bot).CurrentState, (GOAPState{EWorldState::None, EWorldState::CastSpell}));
}

TEST_F(BotActions, SendEventsToTheClient) {
    Act("TriggerAnimator", R"("TriggerId": 7, "ParamIndex": 3, "PresetValue": "Attack")");
    Act("TriggerEffectSimple", R"("TriggerId": 0)");
    Act("TriggerEffectSimple", R"("TriggerId": 5, "Entity": {"Blackboard": "Enemy"})");
    Act("TriggerEffect",
        R"("EffectId": 9, "Type": "Add", "InstIdKey": "Count", "IsLocal": true, "Position": [0, 0, 1])");
    Act("TriggerEffect", R"("EffectId": 9, "Type": "Remove", "InstIdKey": "Count")");
    B.Run();
    auto animations = B.Raised<EventTriggerAnimator>();
    ASSERT_EQ(animations.size(), 1u);
    EXPECT_EQ(animations[0]->ParamIndex, 259);
    auto simple = B.Raised<EventTriggerEffect>();
    ASSERT_EQ(simple.size(), 1u);
    EXPECT_EQ(simple[0]->Entity, Enemy);
    auto effects = B.Raised<EventEffectEvent>();
    ASSERT_EQ(effects.size(), 2u);
    EXPECT_EQ(effects[0]->EffectInst.SrcInstId, effects[1]->EffectInst.SrcInstId);
    EXPECT_EQ(Notes().GetInteger(F, "Count"), 1);
}

TEST_F(BotActions, IgnoreAnEntityForAWhile) {
    IgnoreInfo& info = Agent().AIEnvInfo.IgnoreInfo;
    std::string on = std::string(AtEnemy) + R"(, "Ignore": true)";
    Act("IgnoreEntity", on);
    EXPECT_EQ(info.Entity, Enemy);
    EXPECT_EQ(info.Valid, 110);
    F.Core().Number = 110;
    Act("IgnoreEntity", on);
    EXPECT_EQ(info.Entity, Enemy);
    Act("IgnoreEntity", std::string(AtEnemy) + R"(, "Ignore": false, "Excute": false)");
    EXPECT_EQ(info.Entity, EntityHandle());
}

TEST_F(BotActions, ControlNpcs) {
    F.Add<Npc>(Bot)->Id = 4;
    PursuitInfo& pursuit = Agent().AIEnvInfo.PursuitInfo;
    Act("SetNpcPursuitAttacker", R"("Attacker": {"Blackboard": "Enemy"})");
    Act("SetNpcPursuitTarget"); // no target: its attacker
    EXPECT_EQ(pursuit.Target, Enemy);
    Act("SetNpcPursuitPosition");
    EXPECT_EQ(pursuit.Position, Unset);

    pursuit.Durability = 999;
    Act("RecoverNpcDurability");
    EXPECT_EQ(pursuit.Durability, 1000);
    Act("CostNpcDurability", R"("Value": 2)");
    EXPECT_EQ(pursuit.Durability, 994);

    Act("ReloadNpcBullet");
    Act("ConsumeNpcBullet", R"("Value": 2)");
    EXPECT_EQ(F.Get<Npc>(Bot).NpcInfo.BulletCount, 3);
    Act("SetNpcMoveSpeed", R"("Value": 2.5)");
    Act("SetNpcMoveSpeed", R"("Value": 0)");
    EXPECT_EQ(F.Get<Movable>(Bot).MaxMoveSpeed, FixedNum::FromRaw(163840));
}

// The test map's path has three waypoints, 5 apart, and is followed back and forth.
TEST_F(BotActions, PatrolAlongWayPoints) {
    Patrol& patrol = *F.Add<Patrol>(Bot);
    Movable& movable = F.Get<Movable>(Bot);
    movable.MaxMoveSpeed = 1; // 150 ticks per leg
    F.Get<Pose3D>(Bot).Position = {-5, 0, -8};
    std::string order;
    for (int i = 0; i < 5; ++i) {
        F.Core().Number = std::max(patrol.Count, 100);
        Act("PathPatrol");
        order += std::to_string(patrol.Index);
        EXPECT_EQ(patrol.Count, F.Number() + 180);
    }
    EXPECT_EQ(order, "12101");
    F.Core().Number = patrol.Count - 30; // arrived, and waiting
    Act("PathPatrol");
    EXPECT_EQ(movable.Move, FixedVector2());
    F.Core().Number = patrol.Count - 31;
    Act("PathPatrol", R"("EnableRotate": false)");
    EXPECT_EQ(movable.Move, (FixedVector2{1, 0}));
    EXPECT_TRUE(F.Get<Forbidden>(Bot).Rotate > 0);
}

TEST_F(BotActions, DropPropsAndBoxes) {
    FrameExtensions::InitProp(F);
    FrameExtensions::InitPropBox(F);
    Falling& falling = *F.Add<Falling>(Bot);
    F.Get<Pose3D>(Bot).Position = {1, 0, 2};
    Act("FallingProp", R"("PropId": 3001)");
    EXPECT_EQ(falling.FallingId, 3001);
    EXPECT_EQ(falling.Number, 124);
    EXPECT_EQ(falling.Position, (FixedVector3{1, 0, 2}));

    // Boxes are created later, on the simulation thread.
    Act("FallingBox");
    EXPECT_FALSE(Agent().FallingBoxes);
    Act("FallingBox", R"("BoxId": 1)");
    Act("FallingBox", R"("BoxId": 1, "Position": [3, 0, 3])");
    EXPECT_EQ(FrameExtensions::GetAllPropBox(F).Count(), 0);
    FallingBoxes::Create(F, Bot);
    EXPECT_EQ(FrameExtensions::GetAllPropBox(F).Count(), 2);
    EXPECT_FALSE(Agent().FallingBoxes);
}

// A fighting bot fires at once, searches a path, then moves to a position beside the end of the path.
TEST_F(BotActions, FightWhileSearchingAnAttackPosition) {
    F.Set(Bot, PathfinderComponent());
    PathfinderComponent& pathfinder = F.Get<PathfinderComponent>(Bot);
    PursuitInfo& pursuit = Agent().AIEnvInfo.PursuitInfo;
    AICalcAttackPosNode& samples = Agent().CalcAttackPosNodeData;
    samples.EnemyPos = samples.SamplePos = Unset; // the values of a new bot
    WeaponUtils::InitDefaultWeapon(F, Bot, 1011, 0, -1);
    const SimAsset& fight = Load(R"("Class": "AttackTargetEx", "Target": {"Blackboard": "Enemy"}, "Precision": 100,
                                    "Value": 0.5, "Range": 0)");
    auto step = [&] {
        pursuit.SampleFrame = std::max(pursuit.SampleFrame - 3, 0);
        dynamic_cast<const AIAction&>(fight).Update(F, Bot, Context);
    };

    step();
    EXPECT_EQ(pursuit.Target, Enemy);
    EXPECT_EQ(Agent().AICommand.Value1.FPVector2Value(), (FixedVector2{0, 1}));
    EXPECT_EQ(Sent(), AICommandType::Attack);
    EXPECT_EQ(Agent().AIEnvInfo.IgnoreInfo.IgnoreCheck, 10);
    EXPECT_EQ(pursuit.SampleFrame, 30);
    EXPECT_FALSE(Agent().EnableMove);
    EXPECT_EQ(pathfinder.Target, FixedVector3()); // at half of its range from the enemy

    pathfinder.State = PathState::Following;
    pathfinder.Count = 1; // a path of one point begins and ends there
    pathfinder.Waypoints[0] = {0, 0, 1};
    pursuit.MoveFrame = 0;
    step();
    EXPECT_EQ(samples.SampleStart, (FixedVector3{0, 0, 1}));
    EXPECT_EQ(samples.SampleEnd, (FixedVector3{0, 0, 1}));
    EXPECT_EQ(samples.SamplePos, Unset);
    EXPECT_TRUE(Agent().EnableMove);
    EXPECT_EQ(pursuit.MoveFrame, 25);
    EXPECT_NE(pursuit.Position, Unset);

    Agent().AIEnvInfo.IgnoreInfo.Entity = Enemy;
    Agent().AIInput.MDirection = {1, 0};
    step();
    EXPECT_EQ(pursuit.Target, EntityHandle());
    EXPECT_EQ(Agent().AIInput.MDirection, FixedVector2());
    EXPECT_EQ(samples.SampleStart, Unset);
    EXPECT_EQ(pathfinder.State, PathState::Idle);
}

TEST_F(BotActions, AimBeforeFiring) {
    WeaponUtils::InitDefaultWeapon(F, Bot, 1011, 0, -1);
    Agent().AIInfo.Level = 1; // aims 5 times as long and waits 10 times as long
    PursuitInfo& pursuit = Agent().AIEnvInfo.PursuitInfo;
    const SimAsset& fight =
        Load(R"("Class": "AttackTargetEx", "Target": {"Blackboard": "Enemy"}, "ShootType": "Rush")");
    auto& action = dynamic_cast<const AIAction&>(fight);
    action.Update(F, Bot, Context);
    EXPECT_TRUE(pursuit.AimFrame >= 25 && pursuit.AimFrame < 75) << pursuit.AimFrame;
    EXPECT_EQ(Agent().AIInput.Type, InputType::Attack);
    EXPECT_EQ(Sent(), AICommandType::None);
    pursuit.AimFrame = 3;
    action.Update(F, Bot, Context);
    EXPECT_EQ(Sent(), AICommandType::Attack);
    EXPECT_TRUE(pursuit.AttackInterval >= 50 && pursuit.AttackInterval < 150) << pursuit.AttackInterval;
    Agent().AIEnvInfo.IgnoreInfo.IgnoreCheck = 0;
    action.Update(F, Bot, Context); // between two shots
    EXPECT_EQ(Agent().AIInput.Type, InputType::Invalid);
    EXPECT_EQ(Sent(), AICommandType::None);
}

TEST_F(BotActions, StoreAnAttackPosition) {
    F.Set(Bot, PathfinderComponent());
    PathfinderComponent& pathfinder = F.Get<PathfinderComponent>(Bot);
    AICalcAttackPosNode& samples = Agent().CalcAttackPosNodeData;
    samples.EnemyPos = samples.SamplePos = Unset;
    std::string calc =
        std::string(AtEnemy) +
        R"(, "CalcType": "Fixed", "Value": 2, "Range": 0, "TargetPosKey": "Place", "AttackPosKey": "Goal",
                          "Excute": )";
    Act("CalcAttackPos", calc + "false");
    EXPECT_EQ(Notes().GetVector3(F, "Place"), (FixedVector3{0, 0, 5}));
    EXPECT_EQ(Notes().GetVector3(F, "Goal"), Unset);
    EXPECT_EQ(pathfinder.Target, (FixedVector3{0, 0, 5}));
    EXPECT_FALSE(Agent().EnableMove);

    pathfinder.State = PathState::Following;
    pathfinder.Count = 2;
    pathfinder.Waypoints[1] = {0, 0, 5};
    Act("CalcAttackPos", calc + "false");
    EXPECT_EQ(Notes().GetVector3(F, "Goal"), (FixedVector3{0, 0, 3}));
    F.Get<Pose3D>(Enemy).Position = {0, 0, 7};
    Act("CalcAttackPos", calc + "false");
    EXPECT_EQ(Notes().GetVector3(F, "Goal"), (FixedVector3{0, 0, 3})); // unchanged until Excute requests a new one
    Act("CalcAttackPos", calc + "true");
    EXPECT_EQ(Notes().GetVector3(F, "Place"), (FixedVector3{0, 0, 7}));
}

TEST_F(BotActions, MoveAndStop) {
    F.Set(Bot, PathfinderComponent());
    PathfinderComponent& pathfinder = F.Get<PathfinderComponent>(Bot);
    Act("SimluateMoveToPosition", R"("Position": [0, 0, 4])");
    EXPECT_EQ(pathfinder.Target, (FixedVector3{0, 0, 4}));
    EXPECT_FALSE(Agent().EnableMove);
    Act("MoveToPosition", R"("Position": [0, 0, 0.4])"); // already there
    EXPECT_FALSE(Agent().EnableMove);
    Act("MoveToPosition", R"("Position": [3, 0, 0])");
    EXPECT_TRUE(Agent().EnableMove);
    EXPECT_EQ(pathfinder.Target, (FixedVector3{3, 0, 0}));
    Agent().AIInput.MDirection = {1, 0};
    Act("IdleAction");
    EXPECT_EQ(Agent().AIInput.MDirection, FixedVector2());
    EXPECT_EQ(pathfinder.State, PathState::Idle);
}

// Without a waypoint path, the bot waits, then moves to a random position nearby.
TEST_F(BotActions, PatrolAtRandom) {
    F.Set(Bot, PathfinderComponent());
    PathfinderComponent& pathfinder = F.Get<PathfinderComponent>(Bot);
    Patrol& patrol = *F.Add<Patrol>(Bot);
    patrol.Id = -1;
    Act("PathPatrol", R"("IdleFrame": 0)");
    EXPECT_TRUE(patrol.Count >= 160 && patrol.Count < 250) << patrol.Count;
    F.Core().Number = patrol.Count;
    Act("PathPatrol", R"("Range": 2)");
    EXPECT_EQ(patrol.Count, 0);
    EXPECT_NE(pathfinder.Target, FixedVector3());
    EXPECT_LE(pathfinder.Target.Length(), FixedNum(2));
}

} // namespace
} // namespace sim::tests
