#include "common/errors.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/kda.h"
#include "sim/model/movable.h"
#include "sim/model/poison_circle.h"
#include "sim/tables/npc_config.h"
#include "tests/sim/bots/bots_assets.h"

namespace sim::tests {
namespace {

struct BotFunctions : BotAssetsTest {
    struct Case {
        std::string_view Function, Fields, Answer;
    };
    void Expect(std::initializer_list<Case> cases) {
        for (const Case& c : cases) EXPECT_EQ(Ask(c.Function, c.Fields), c.Answer) << c.Function << " " << c.Fields;
    }
};
constexpr std::string_view EnemyAsTarget = R"("Target": {"Blackboard": "Enemy"})",
                           EnemyAsValue = R"("Value": {"Blackboard": "Enemy"})";
std::string With(std::string_view first, std::string_view second) {
    return std::string(first) + ", " + std::string(second);
}

TEST_F(BotFunctions, ReturnTheBotsState) {
    Expect({{"CheckHeroId", R"("Hero": "ID_1001")", "False"},
            {"CheckInHealth", "", "False"},
            {"CheckHasBuff", R"("buffId": 3)", "False"},
            {"GetHealthRatio", "", "0"}, // without a target 0, not the bot's ratio
            {"GetHealthRatio", EnemyAsTarget, "1"},
            {"GetAvatarProperties", R"("PropertyType": "HealthRatio")", "1"},
            {"CheckReceiveHarm", "", "False"},
            {"GetSelfEntity", "", ToText(Bot)},
            {"GetFrameNumber", R"("Value": 5)", "105"},
            {"GetEntityPosition", EnemyAsValue, "(0, 0, 5)"},
            {"GetEntityPosition", "", "(0, 0, 0)"},
            {"CheckEntityValid", EnemyAsValue, "True"},
            {"CheckEntityValid", "", "False"},
            {"GetTransferRemainFrame", "", "0"}});
    F.Get<Avatar>(Bot).AvatarId = 1003;
    Damageable& health = F.Get<Damageable>(Bot);
    health.Health = health.MaxHealth / 10;
    health.ReplyHealth = health.MaxReplyHealth = 0;
    Agent().AIEnvInfo.IgnoreInfo.Entity = Enemy;
    Expect({{"CheckHeroId", R"("Hero": "ID_1003")", "True"},
            {"CheckHeroId", R"("Hero": "ID_1001")", "False"},
            {"CheckInHealth", "", "True"},
            {"CheckEntityValid", EnemyAsValue, "False"}});
    F.Remove<Damageable>(Bot);
    Expect({{"CheckInHealth", "", "True"}});
}

TEST_F(BotFunctions, LeaveGunsToTheLeader) {
    constexpr std::string_view BesideLeader = R"("Place": [0, 0, 4])", BesideBot = R"("Place": [0, 0, 1])";
    F.Get<Avatar>(Bot).Leader = Enemy; // a person, 5 units away
    Expect({{"CheckMayTakeThings", BesideLeader, "False"},
            {"CheckMayTakeThings", BesideBot, "False"},
            {"CheckMayTakeThings", R"("Place": [0, 0, -6])", "True"}}); // out of the leader's range
    F.Get<WeaponContainer>(Enemy).Second.WeaponId = 1;
    Expect({{"CheckMayTakeThings", BesideLeader, "True"}});
}

TEST_F(BotFunctions, KeepBotsNearTheLeader) {
    constexpr std::string_view Near = R"("Place": [0, 0, -8])", Far = R"("Place": [0, 0, -10])";
    Expect({{"CheckNearLeadingPerson", Far, "True"}}); // no person leads it
    F.Get<Avatar>(Bot).Leader = Enemy;
    Expect({{"CheckNearLeadingPerson", Near, "True"}, {"CheckNearLeadingPerson", Far, "False"}});
    F.Get<AIAgent>(Enemy).AIType = AvatarAIType::GOAP;
    Expect({{"CheckNearLeadingPerson", Far, "True"}});
}

// GetFightTick doesn't include the time before the fight, which may be long.
TEST_F(BotFunctions, CountFromTheStartOfTheFight) {
    F.Core().Number = 5000;
    for (auto [start, answer] : {std::pair(0, "0"), {4990, "10"}}) {
        F.Global()->GameStartTick = start;
        EXPECT_EQ(Ask("GetFightTick", ""), answer);
    }
}

TEST_F(BotFunctions, CompareCombatStates) {
    Agent().AIInfo.LastState = CombatState::Reload;
    Agent().AIInfo.CurState = CombatState::Idle;
    Expect({{"CheckEntityCombatState", R"("CombatState": "Idle|Aim")", "True"},
            {"CheckEntityCombatState", R"("CombatState": "Reload")", "False"},
            {"CheckEntityLastCombatState", R"("CombatState": "Reload")", "True"},
            {"CheckEntitySwitchCombatState", R"("InState": "Reload", "OutState": "Idle")", "True"},
            {"CheckEntitySwitchCombatState", R"("InState": "Aim", "OutState": "Idle")", "False"}});
    // For people's characters the current CombatFsm counts; without one, every state matches.
    F.Get<CombatFsm>(Enemy).State = CombatState::Spell;
    Expect({{"CheckEntityCombatState", R"("Entity": {"Blackboard": "Enemy"}, "CombatState": "Spell")", "True"}});
    F.Remove<CombatFsm>(Enemy);
    Expect({{"CheckEntityCombatState", R"("Entity": {"Blackboard": "Enemy"}, "CombatState": "Aim")", "True"}});
}

TEST_F(BotFunctions, MeasurePlacesAndDistances) {
    Expect({{"CalcDistanceToTarget", With(EnemyAsTarget, R"("DistanceType": "Real")"), "5"},
            {"CalcDistanceToTarget", "", ToText(FixedNum::Max())},
            {"CalcDistanceToTarget", With(EnemyAsTarget, R"("ExecuteFunction": false)"), ToText(FixedNum::Max())},
            {"CalcDistanceToPosition", R"("Target": {"Blackboard": "Enemy"}, "Position": [0, 0, 2])", "3"},
            {"CalcDistanceToPosition", R"("Position": [0, 0, 2])", ToText(FixedNum::Max())},
            {"CalcFPVector3Length", R"("Value": [3, 4, 0])", "5"},
            {"CalcFPVector3Normalized", R"("Value": [0, 4, 0])", "(0, 1, 0)"},
            {"CalcDirection", R"("Start": [1, 0, 0], "End": [1, 0, 3])", "(0, 0, 1)"},
            {"CheckArrivedPosition", R"("Value": [0.4, 0, 0])", "True"},
            {"CheckArrivedPosition", R"("Value": [0.6, 0, 0])", "False"},
            {"CheckArrivedPosition", "", "False"}, // no position given, even at the origin
            {"CheckPosInView", R"("Position": [2, 0, 1], "Size": [4, 2])", "True"},
            {"CheckPosInView", R"("Position": [2.1, 0, 0], "Size": [4, 2])", "False"},
            {"CheckEntityIsSame", R"("EntityA": {"Blackboard": "Enemy"}, "EntityB": {"Blackboard": "Enemy"})", "True"},
            {"CheckEntityIsSame", R"("EntityB": {"Blackboard": "Enemy"})", "True"}, // an empty entity equals any
            {"GetShotPos", R"("random": true)", "(0, 0, 0)"},
            {"CheckGameState", R"("Status": "Gaming")", "True"},
            {"CheckGameState", R"("Status": "Waiting|End")", "False"}});
}

TEST_F(BotFunctions, StoreTimesPerBotAndFunction) {
    auto times = [&](const SimAsset& gate, std::initializer_list<int> ticks) {
        std::string answers;
        for (int tick : ticks) {
            F.Core().Number = tick;
            answers += Ask(gate) == "True" ? '1' : '0';
        }
        return answers;
    };
    EXPECT_EQ(times(Load(R"("Class": "CheckFrameInterval", "Interval": 30)"), {29, 30, 33, 60, 63}), "01010");
    EXPECT_EQ(times(Load(R"("Class": "CheckFrameInterval")"), {30, 31, 31}), "111");
    EXPECT_EQ(times(Load(R"("Class": "CheckFrameDelay")"), {30, 33, 36, 39, 42, 45, 54, 55}), "00001001");
    EXPECT_EQ(times(Load(R"("Class": "CheckFrameDelay", "Delay": 0)"), {30, 31}), "11");

    SimAsset& shared = Load(R"("Class": "CheckFrameInterval", "Interval": 30)");
    EXPECT_EQ(times(shared, {100, 101}), "10");
    std::swap(Bot, Enemy);
    EXPECT_EQ(times(shared, {101}), "1");
}

TEST_F(BotFunctions, UseTheBotsRandomGenerator) {
    SimAsset &number = Load(R"("Class": "RandomInt", "Min": 3, "Max": 5)"),
             &part = Load(R"("Class": "RandomFP", "Min": 2, "Max": 2.5)");
    std::set<std::string> numbers;
    for (int i = 0; i < 40; ++i) {
        numbers.insert(Ask(number));
        FixedNum drawn = dynamic_cast<AIValueFunction<FixedNum>&>(part).Execute(F, Bot, Context);
        EXPECT_TRUE(drawn >= 2 && drawn < FixedNum::FromRaw(163840)) << ToText(drawn);
    }
    EXPECT_EQ(numbers, (std::set<std::string>{"3", "4"}));
    Expect({{"RandomPosByList", R"("Position3": [1, 2, 3])", "(1, 2, 3)"},
            {"RandomPosByList", "", "(0, 0, 0)"},
            {"RandomPos", R"("Position": [1, 2, 3])", "(1, 2, 3)"},
            {"CheckRandomByProb", R"("Val": 1000)", "True"}});
    F.Core().Number = 29;
    uint64_t state = F.Get<QRandom>(Bot).RNG.State;
    Expect(
        {{"RandomInt", R"("Min": 3, "Max": 50)", "3"}, {"RandomPosByList", R"("Position3": [1, 2, 3])", "(0, 0, 0)"}});
    EXPECT_EQ(F.Get<QRandom>(Bot).RNG.State, state);
}

TEST_F(BotFunctions, OperatorsShortCircuit) {
    // The second condition is true only once in 30 ticks: evaluating it too early would use that up.
    SimAsset& gate = Load(R"("Class": "CheckFrameInterval", "Interval": 30)");
    std::string link = std::to_string(gate.Id.Value);
    Expect({{"OperatorAND", "", "True"},
            {"OperatorAND", R"("ValueA": false, "ValueB": {"Function": )" + link + "}", "False"},
            {"OperatorOR", R"("ValueA": true, "ValueB": {"Function": )" + link + "}", "True"},
            {"OperatorOR", "", "False"},
            {"OperatorAND", R"("ValueB": {"Function": )" + link + "}", "True"},
            {"OperatorAND", R"("ValueB": {"Function": )" + link + "}", "False"}});
    F.Remove<AIBlackboardComponent>(Bot);
    EXPECT_THROW(Ask("OperatorAND"), common::InvalidOperationError);
}

TEST_F(BotFunctions, ReadTheWeaponsInHand) {
    Expect({{"CheckBulletEnough", "", "True"},
            {"GetWeaponBulletRatio", "", "1"},
            {"GetWeaponAttackInterval", "", "2147483647"},
            {"GetWeaponNeedBulletCount", "", "0"},
            {"CheckWeaponType", R"("Value": "Fist")", "False"},
            {"CheckWeaponOptType", R"("Value": "Single")", "True"},
            {"CheckWeaponTypeFlag", R"("Value": "Fist|Pistol")", "False"}});
    WeaponUtils::InitDefaultWeapon(F, Bot, 1011, 0, -1);
    Expect({{"CheckWeaponId", R"("WeaponId": "1011")", "True"},
            {"CheckWeaponId", R"("WeaponId": "101x")", "False"},
            {"CheckWeaponId", R"("WeaponId": "1011", "Hold": "Another")", "False"},
            {"CheckWeaponType", R"("Value": "Pistol")", "True"},
            {"CheckWeaponTypeFlag", R"("Value": "Fist|Pistol")", "True"},
            {"GetWeaponAttackRange", "", "10"},
            {"GetWeaponAttackInterval", "", "6"},
            {"CheckTargetInAttackRange", EnemyAsTarget, "True"},
            {"CheckInTargetAttackRange", EnemyAsTarget, "False"},
            {"GetEntityAttackRange", "", "10"},
            {"CheckAvatarInAttackRange", EnemyAsValue, "True"},
            {"GetNearestEnemy", R"("SearchRange": 6)", ToText(Enemy)},
            {"GetNearestEnemy", R"("SearchRange": 4)", ToText(EntityHandle())},
            {"GetNearestTarget", EnemyAsTarget, ToText(EntityHandle())}, // a range of 0 finds nothing
            {"GetNearEnemiesCountInRect", "", "0"}});
}

TEST_F(BotFunctions, RememberTheLastPropNodeFound) {
    FrameExtensions::InitProp(F);
    FrameExtensions::InitPropBox(F);
    int32_t near = FrameExtensions::AddPropNode(F, {2, 0}, PropInst{0, 0, 3001, 0, 5}),
            far = FrameExtensions::AddPropNode(F, {3, 0}, PropInst{0, 0, 3001, 0, 5});
    Notes().Set(F, "Count", 0);
    SimAsset& search = Load(R"("Class": "GetNearestProp", "PropType": "BulletBag", "ExecuteFunction": {"Function": )" +
                            std::to_string(Load(R"("Class": "CheckFrameInterval", "Interval": 30)").Id.Value) + "}");
    EXPECT_EQ(Ask(search), std::to_string(near));
    FrameExtensions::RemovePropNode(F, *FrameExtensions::GetPropNode(F, near));
    EXPECT_EQ(Ask(search), std::to_string(near)); // ExecuteFunction is false: the last result
    F.Core().Number += 30;
    EXPECT_EQ(Ask(search), std::to_string(far));

    std::string node = R"("PropNodeID": )" + std::to_string(far);
    Expect({{"GetPropNodePosition", node, "(3, 0, 0)"},
            {"GetPropNodePosition", R"("PropNodeID": 99)", "(0, 0, 0)"},
            {"CheckPropIsCollecting", node, "False"},
            {"GetPropNodePickCount", With(node, R"("ExecuteFunction": false)"), "-1"},
            {"GetKnapsackPropCount", R"("PropType": "Tactical")", "0"}});
    FrameExtensions::GetPropInst(F, far, far)->Picker = 1;
    F.Get<Knapsack>(Bot).TacId = 2002;
    Expect({{"CheckPropIsCollecting", node, "True"},
            {"GetKnapsackPropCount", R"("PropType": "Tactical")", "1"},
            {"CheckTacticalPropID", R"("Value": 2002)", "True"}});
    F.Remove<GOAPAgent>(Bot);
    Expect({{"GetPropNodePickCount", node, "1"}});
}

TEST_F(BotFunctions, ReturnAnNpcsSettings) {
    Expect({{"GetNpcViewRange", "", "0"},
            {"CheckNpcBulletEnough", "", "True"},
            {"GetNpcPursuitTarget", "", ToText(EntityHandle())}});
    Npc& npc = *F.Add<Npc>(Bot);
    npc.Id = 4;
    npc.NpcInfo.BulletCount = 2;
    PursuitInfo& pursuit = Agent().AIEnvInfo.PursuitInfo;
    pursuit.Durability = 999;
    pursuit.Attker = Enemy;
    Expect({{"GetNpcViewRange", "", "8"},
            {"GetNpcAttackInterval", "", "30"},
            {"GetNpcLaunchPoint", "", "(0, 1, 1)"},
            {"GetNpcFallingPropId", "", "3001"},
            {"CheckNpcBulletEnough", R"("Value": 2)", "True"},
            {"CheckNpcBulletEnough", R"("Value": 3)", "False"},
            {"GetNpcDurability", "", "999"},
            {"GetNpcPursuitAttker", "", ToText(Enemy)},
            {"CheckNpcDurability", "", "False"},
            {"CheckNpcDurability", R"("DurableState": "Min|Middle")", "True"}});
    pursuit.Durability = 1000;
    Expect({{"CheckNpcDurability", "", "True"}});
}

TEST_F(BotFunctions, FindTheSafeArea) {
    Expect({{"GetPoisonCircleRadius", "", ToText(FixedNum::Max())},
            {"GetSafeAreaRadius", "", ToText(FixedNum::Max())},
            {"GetSafeAreaCenter", "", "(0, 0, 0)"},
            {"CheckInFinalSafeArea", "", "True"},
            {"CheckPoisonCircleState", "", "True"},
            {"GetSafeAreaPosition", "", "(0, 0, 0)"},
            {"CheckInSafeRange", "", "True"}});
    EXPECT_EQ(F.Get<GOAPAgent>(Bot).CurrentState, (GOAPState{EWorldState::None, EWorldState::InSafeRange}));
    WeaponUtils::InitDefaultWeapon(F, Enemy, 1011, 0, -1);
    Expect({{"CheckInSafeRange", "", "False"}}); // the enemy can hit it
    EXPECT_EQ(F.Get<GOAPAgent>(Bot).CurrentState, (GOAPState{EWorldState::InSafeRange, EWorldState::None}));
}

TEST_F(BotFunctions, FindAttackPositionsOnThePathToTheTarget) {
    SimAsset& place = Load(R"("Class": "GetPredictAttackTargetPos", "TargetKey": "Enemy", "TargetPosKey": "Place",
                              "AttackPosKey": "Goal", "CalcType": "Fixed", "Value": 2, "Range": 0)");
    WeaponUtils::InitDefaultWeapon(F, Bot, 1011, 0, -1);
    EXPECT_EQ(Ask(place), "(0, 0, 5)");
    EXPECT_EQ(Notes().GetVector3(F, "Place"), (FixedVector3{0, 0, 5}));
    EXPECT_EQ(Ask(place), "(0, 0, 0)"); // the enemy hasn't moved, and no path was searched

    F.Set(Bot, PathfinderComponent());
    PathfinderComponent& pathfinder = F.Get<PathfinderComponent>(Bot);
    pathfinder.State = PathState::Following;
    pathfinder.Target = {0, 0, 5};
    pathfinder.Count = 2;
    pathfinder.Waypoints[1] = {0, 0, 5};
    EXPECT_EQ(Ask(place), "(0, 0, 3)");
    EXPECT_EQ(Notes().GetVector3(F, "Goal"), (FixedVector3{0, 0, 3}));

    F.Get<Pose3D>(Enemy).Position.X.Raw = 255; // too little to count as a movement
    EXPECT_NE(Ask(place), "(0, 0, 5)");
    F.Get<Pose3D>(Enemy).Position = {9, 0, 5};
    EXPECT_EQ(Ask(place), "(9, 0, 5)");
}

TEST_F(BotFunctions, CompareAndCompute) {
    Expect({{"CompareInt", R"("ValueA": 2, "ValueB": 3, "CompareOp": "LT")", "True"},
            {"CompareInt", R"("ValueA": 2, "ValueB": 3, "CompareOp": "NOE")", "True"},
            {"CompareFP", R"("ValueA": 0, "ValueB": 0.00099182, "CompareOp": "E")", "True"}, // 0 counts as this number
            {"CompareFP", R"("ValueA": -1, "ValueB": 0, "CompareOp": "GTE")", "False"},
            {"CompareFPVector3", R"("ValueA": [3, 4, 0], "ValueB": [0, 0, 5], "CompareOp": "LTE")", "True"},
            {"CompareFPVector3", R"("ValueA": [3, 4, 0], "ValueB": [0, 0, 5], "CompareOp": "E")", "False"},
            {"MathInt", R"("ValueA": 7, "ValueB": -2, "MathOp": "Divide")", "-3"},
            {"MathInt", R"("ValueA": 7, "ValueB": 0, "MathOp": "Divide")", "0"},
            {"MathInt", R"("ValueA": 2147483647, "ValueB": 1, "MathOp": "Add")", "-2147483648"},
            {"MathFP", R"("ValueA": 1.5, "ValueB": 2, "MathOp": "Multiply")", "3"},
            {"MathFP", R"("ValueA": 1, "ValueB": 0, "MathOp": "Divide")", "0"},
            {"ConvertToInt", R"("Value": -0.5)", "-1"},
            {"ConvertToFP", R"("Value": -2)", "-2"}});
    EXPECT_THROW(Ask("MathFPVector3", R"("MathOp": "Divide")"), common::ArgumentOutOfRangeError);
    F.Remove<GOAPAgent>(Bot);
    Expect({{"MathInt", R"("ValueA": 1, "ValueB": 1)", "0"}, {"CompareInt", R"("ValueA": 1, "ValueB": 1)", "True"}});
}

} // namespace
} // namespace sim::tests
