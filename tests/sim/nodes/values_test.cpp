#include "lockstep/physics/physics.h"
#include "sim/combat/buff_main_system.h"
#include "sim/model/bullet.h"
#include "sim/model/missile.h"
#include "sim/model/npc.h"
#include "sim/model/poison_circle.h"
#include "sim/model/reward.h"
#include "sim/model/turret.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes that read values.
using namespace sim;
using namespace sim::tests;

namespace {

TEST(ValueNodes, ConversionsAndVectors) {
    auto aside = [](NodeBattle& b) { b.Get<Pose3D>(b.Me).Position = {1, 0, 2}; };
    CheckSeen({
        {R"("Class": "SdGetFPToInt", "ValueA": 3)", "3"},
        {R"("Class": "SdGetIntToFP", "ValueA": -1.5)", "-2"},
        {R"("Class": "SdGetIntToFP", "ValueA": 2.75)", "2"},
        {R"("Class": "SdGetV2ToV3", "V2": [1, 2])", "(1, 0, 2)"},
        {R"("Class": "SdGetV3ToV2", "V3": [1, 5, 2])", "(1, 2)"},
        {R"("Class": "SdGetV2", "Direction": [0, 1], "Distance": 1.5)", "(1, 3.5)", nullptr, aside},
        {R"("Class": "SdGetV2", "Direction": [0, 1], "Distance": 9, "DistancePort": 2, "Position": [0, 0])", "(0, 2)"},
        {R"("Class": "SdGetV3", "Direction": [1, 0], "Distance": 2)", "(3, 0, 2)", nullptr, aside},
        {R"("Class": "SdGetV3", "Direction": [1, 0], "Distance": 2, "Position": [0, 1, 0])", "(2, 1, 0)"},
        {R"("Class": "SdGetDirection", "TargetB": "test.Other")", "(0, -1)"},
        {R"("Class": "SdGetDirection", "TargetB": "test.Other", "toB": true)", "(0, 1)"},
        {R"("Class": "SdGetDirection", "PointA": [5, 0, 0], "InputPointA": [0, 0, 0], "PointB": [-3, 9, 0])", "(1, 0)"},
        {R"("Class": "SdGetForward")", "(0, 1)"},
        {R"("Class": "SdGetForward", "IsReverse": true)", "(0, -1)"},
        {R"("Class": "SdGetMagnitude", "V2": [3, 4])", "5"},
        {R"("Class": "SdGetMagnitude", "V2": [3, 4], "V3": [0, 2, 0])", "2"},
        {R"("Class": "SdGetMagnitude")", "0"},
        {R"("Class": "SdGetLocation", "Offset": [0, 1, 1])", "(1, 3) (1, 1, 3)", nullptr, aside},
        {R"("Class": "SdSelectIntByIndex", "Int0": 5, "Int6": 6)", "5"},
        {R"("Class": "SdSelectIntByIndex", "Int0": 5, "Int6": 6, "Index": 6)", "6"},
        {R"("Class": "SdSelectIntByIndex", "Int0": 5, "Int6": 6, "Index": 7)", "0"},
        {R"("Class": "SdEntityToFP", "ValueA": "test.Other", "Next": "back"},
            "back": {"Class": "SdFpToEntity", "ValueA": "node.ValueB", "True": "note"},
            "note": {"Class": "TestNote", "Entity": "back.ValueB")",
         "other"},
    });
}

TEST(ValueNodes, MatchAndFrame) {
    NodeBattle b;
    _globals_& g = *b.Frame.Global();
    g.MatchEndTick = 2;
    g.GameStartTick = 3;
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGameTick")"), "1 2 0 0 3 0");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetFrameNumber")"), "100 100");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetGameStatus")"), "600");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetTick")"), "0"); // start tick of the graph
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetChallengeState")"), "0");

    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetSurvivalCount")"), "2");
    g.SurvivalTeamCount = 9;
    b.Node(R"("Class": "SdGetSurvivalCount")");
    EXPECT_EQ(g.SurvivalTeamCount, 9);
    b.Node(R"("Class": "SdGetEffectInstId")");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetEffectInstId")"), "1");
}

TEST(ValueNodes, RandomChoices) {
    NodeBattle b;
    std::map<std::string, int> seen;
    for (int i = 0; i < 200; ++i)
        ++seen[b.ResultOf(R"("Class": "SdRandomChoose", "count": 2, "items": "1,2,3", "excludes": "2,1")")];
    EXPECT_EQ(seen.size(), 2u);
    EXPECT_GT(seen["[ 1 3 ]"], 50);
    EXPECT_GT(seen["[ 2 3 ]"], 50);
    EXPECT_EQ(b.ResultOf(R"("Class": "SdRandomChoose", "count": 5, "items": "3,1,2")"), "[ 3 1 2 ]");
    b.ResultOf(R"("Class": "SdRandomChoose", "count": 1, "items": "3", "excludes": "3")"); // must terminate
    for (const char* numbers : {"1,,3", "1.5,2"})
        EXPECT_THROW(b.ResultOf(R"("Class": "SdRandomChoose", "count": 1, "items": ")" + std::string(numbers) + "\""),
                     common::DataError);

    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetFRNG", "InputMin": 5, "InputMax": 5)"), "5");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetFRNG", "InputMin": 5, "Min": 7, "Max": 8)"), "7");
    b.Frame.Destroy(b.Me); // a chain can outlive its entity
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetFRNG", "InputMin": 5, "InputMax": 6)"), "5");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdRandomChoose", "count": 1, "items": "4")"), "[ 4 ]");
}

TEST(ValueNodes, Characters) {
    auto avatar = [](NodeBattle& b) {
        Avatar& a = b.Get<Avatar>(b.Me);
        a.SkinId = 7;
        a.Level = 3;
        a.Vigor = 40;
        a.MaxVigor = 60;
        b.Get<KdaRecord>(b.Me).CurrData.Rank = 2;
        b.Get<KdaRecord>(b.Me).CurrData.PersonalRank = 4;
    };
    auto health = [](NodeBattle& b) {
        Damageable& d = b.Get<Damageable>(b.Me);
        d.Health = 1;
        d.MaxHealth = 2;
        d.ReplyHealth = 3;
        d.MaxReplyHealth = 4;
        d.LockHealth = 5;
        d.Armor = 6;
        d.MaxArmor = 7;
        d.InvincibleTime = 8;
        d.MinHarmVal = 9;
    };
    auto bare = [](NodeBattle& b) {
        b.Frame.Remove<Damageable>(b.Me);
        b.Frame.Remove<CombatFsm>(b.Me);
        b.Frame.Remove<ReplenishBlood>(b.Me);
    };
    auto reload = [](NodeBattle& b) {
        CombatFsm& fsm = b.Get<CombatFsm>(b.Me);
        fsm.State = CombatState::Reload;
        fsm.Duration = 12;
        fsm.InBattle = true;
        fsm.BattleTick = 9;
    };
    auto bag = [](NodeBattle& b) {
        b.Get<Knapsack>(b.Me).BulletBagVal = 3;
        b.Get<Knapsack>(b.Me).TacVal = 2;
        b.Get<ReplenishBlood>(b.Me).BloodVolume = 50;
    };
    auto weapon = [](NodeBattle& b) {
        WeaponContainer& w = b.Get<WeaponContainer>(b.Me);
        w.Default.WeaponId = 1021;
        w.Default.BulletNum = 4;
        w.Default.ClipSize = 30;
        w.Default.BulletRange = 6;
        w.AimTime = 0;
        w.LastAttackTick = 11;
        w.Default.AttackInterval = 2;
    };
    CheckSeen({
        {R"("Class": "SdGetAvatar", "DefaultKillEffectId": 8)", "1 7 2 4 8 3", nullptr, avatar},
        {R"("Class": "SdGetAvatar", "Target": "test.Nobody", "DefaultKillEffectId": 8)", "0 0 0 0 8 0"},
        {R"("Class": "SdGetVigorTopValue")", "40 60", nullptr, avatar},
        {R"("Class": "SdGetHealth")", "1 2 3 4 5", nullptr, health},
        {R"("Class": "SdGetHealth")", "0 0 0 0 0", nullptr, bare},
        {R"("Class": "SdGetDamageable")", "1 2 3 4 6 8 9", nullptr, health},
        {R"("Class": "SdGetBaseArmor")", "6 7", nullptr, health},
        {R"("Class": "SdDamageableMark")", "0 0"},
        {R"("Class": "SdGetHarm", "HarmInfo": "test.Harm")", "100 me 1"},
        {R"("Class": "SdGetHarmVal", "HarmInfo": "test.Harm")", "100 me"},
        {R"("Class": "SdGetHarmVal", "HarmInfo": "test.Harm", "InputRatio": 555.5)", "55 me"},
        {R"("Class": "SdGetFilterData", "Type": "Weapon", "Id": 1, "InputId": 2)", "-4 0 0"},
        {R"("Class": "SdGetFilterData", "Type": "PickCost", "Id": 2)", "0 0 5"},
        {R"("Class": "SdGetBattleState")", "1 0 9", nullptr, reload},
        {R"("Class": "SdGetCombatFsm")", "3 0 12", nullptr, reload},
        {R"("Class": "SdGetCombatFsm")", "", nullptr, bare},
        {R"("Class": "SdGetStateDuration", "State": "Reload")", "12", nullptr, reload},
        {R"("Class": "SdGetStateDuration", "State": "Idle")", "-1", nullptr, reload},
        {R"("Class": "SdGetStateDuration", "State": "Idle")", "-1", nullptr, bare},
        {R"("Class": "SdGetBuff", "BuffId": 1)", "0 none"},
        {R"("Class": "SdGetProp")", "3", nullptr, bag},
        {R"("Class": "SdGetProp", "Type": "TacVolume")", "2", nullptr, bag},
        {R"("Class": "SdGetProp", "Type": "BloodBottleVolume")", "50", nullptr, bag},
        {R"("Class": "SdGetProp", "Type": "BloodBottleVolume")", "0", nullptr, bare},
        {R"("Class": "SdGetProp", "Type": "Weapon")", "0", nullptr, bag},
        {R"("Class": "SdGetWeaponInst")", "4 0 30 0 0 6", nullptr, weapon},
        {R"("Class": "SdGetWeaponInst", "Target": "test.Nobody")", "0 0 0 0 0 0"},
        {R"("Class": "SdGetWeaponTick")", "0 11 0 0 2", nullptr, weapon},
        {R"("Class": "SdGetWeaponData", "WeaponId": 1011)", "1 100 1"},
        {R"("Class": "SdGetWeaponData")", "1 60 0", nullptr, weapon},
    });
    NodeBattle b;
    EXPECT_THROW(b.ResultOf(R"("Class": "SdGetProp", "Type": 5)"), common::ArgumentOutOfRangeError);
}

TEST(ValueNodes, Entities) {
    auto noAvatar = [](NodeBattle& b) { b.Frame.Remove<Avatar>(b.Me); };
    auto npc = [](NodeBattle& b) {
        b.Frame.Remove<Avatar>(b.Me);
        b.Frame.Add<Npc>(b.Me);
    };
    auto elite = [](NodeBattle& b) {
        b.Frame.Remove<Avatar>(b.Me);
        b.Frame.Add<Npc>(b.Me);
        b.Frame.Add<NpcElite>(b.Me);
    };
    auto noHealth = [](NodeBattle& b) { b.Frame.Remove<Damageable>(b.Me); };
    auto wall = [](NodeBattle& b) {
        b.Frame.Remove<SquadFlag>(b.Me);
        b.Get<Obstacle>(b.Me).Val = 3;
    };
    auto nothing = [](NodeBattle& b) {
        b.Frame.Remove<SquadFlag>(b.Me);
        b.Frame.Remove<Obstacle>(b.Me);
    };
    auto bulletAndTurret = [](NodeBattle& b) {
        b.Frame.Add<Turret>(b.Me)->Initiator = b.Me;
        b.Frame.Add<Bullet>(b.Me)->Initiator = b.Other;
    };
    auto ranks = [](NodeBattle& b) {
        b.Get<KdaRecord>(b.Me).ResultData.Rank = 1;
        b.Get<KdaRecord>(b.Other).ResultData.Rank = 1;
    };
    CheckSeen({
        {R"("Class": "SdGetEntityInfo")", "0 2"},
        {R"("Class": "SdGetEntityInfo")", "0 1", nullptr, noAvatar},
        {R"("Class": "SdGetEntityInfo")", "0 6", nullptr, npc},
        {R"("Class": "SdGetEntityInfo")", "0 7", nullptr, elite},
        {R"("Class": "SdGetEntityInfo")", "0 0", nullptr, noHealth},
        {R"("Class": "SdGetEntityIndex", "Target": "test.Other")", "1"},
        {R"("Class": "SdGetEntityByIndex", "Index": 1)", "1 other"},
        {R"("Class": "SdGetEntityByIndex", "Index": 700)", "-1 none"},
        {R"("Class": "SdGetEntityByIndex", "Index": -1)", "-1 none"},
        {R"("Class": "SdGetAvatarsByRank")", "[ me other ] 2", nullptr, ranks},
        {R"("Class": "SdGetAvatarsByRank", "Rank": 2)", "[ ] 0", nullptr, ranks},
        {R"("Class": "SdGetFlag", "Target": "test.Other")", "2 0"},
        {R"("Class": "SdGetFlag")", "3 0", nullptr, wall},
        {R"("Class": "SdGetFlag")", "-100 0", nullptr, nothing},
        {R"("Class": "SdGetInitiator")", "other", nullptr, bulletAndTurret},
        {R"("Class": "SdGetTurretInitiator")", "me", nullptr, bulletAndTurret},
        {R"("Class": "SdGetTurret", "Target": "test.Other")", "0", nullptr, bulletAndTurret},
        {R"("Class": "SdGetTacticalProp")", "0 0 none"},
    });
}

TEST(ValueNodes, ThePoisonCircle) {
    NodeBattle b;
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetPoisonCircleEntity")"), "none 0 0");
    EntityHandle circle = b.Frame.Create();
    TestNote::Names[circle] = "circle";
    b.Frame.Add<Pose3D>(circle);
    b.Frame.Add<RewardInfo>(circle)->FirstScore = 30;
    b.Frame.Add<PoisonCircle>(circle);
    b.Frame.Global()->PoisonCircleEntity = circle;
    b.Get<PoisonCircle>(circle).CurrRadius = 20;
    b.Get<PoisonCircle>(circle).EndPosition = {5, 0, 0}; // the next circle has a radius of 10
    auto at = [&](int x) {
        b.Get<Pose3D>(b.Me).Position = {x, 3, 0};
        return b.ResultOf(R"("Class": "SdGetPoisonCircleEntity")");
    };
    EXPECT_EQ(at(15), "circle 0 0");
    EXPECT_EQ(at(-6), "circle 0 1");
    EXPECT_EQ(at(21), "circle 1 1");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetRewardScore")"), "30 0 0 0");
    TestInputs::TheOther = circle;
    EXPECT_EQ(b.ResultOf(R"("Class": "SdGetEntityInfo", "Target": "test.Other")"), "2 4");
}

// Provides hits that a test has set.
struct TestHits : SdAction {
    SdOut<SdPortList> Hits;
    SD_NODE(TestHits, SdAction, Hits)
    static inline std::vector<HitRecord3D> TheHits;
    void Do(const SdContext&) override { Hits->Fill<HitRecord3D>() = TheHits; }
};

TEST(ValueNodes, HitsAreSortedIntoAlliesAndEnemies) {
    NodeBattle b;
    auto stand = [&](const char* name, ObstacleType type, int32_t side) {
        EntityHandle entity = b.Character(-1, side);
        b.Get<Obstacle>(entity) = {side, type};
        TestNote::Names[entity] = name;
        return entity;
    };
    EntityHandle friendly = stand("friend", ObstacleType::Role, 1), foe = stand("foe", ObstacleType::Role, 2);
    EntityHandle dead = stand("dead", ObstacleType::Role, 2), crate = stand("crate", ObstacleType::Damageable, 2);
    EntityHandle ownCrate = stand("own crate", ObstacleType::Damageable, 1), npc = stand("npc", ObstacleType::Npc, 2);
    b.Get<CombatFsm>(dead).State = CombatState::Death;
    b.Get<Obstacle>(b.Me) = {1, ObstacleType::Role};
    TestHits::TheHits.clear();
    for (EntityHandle entity : {b.Me, dead, foe, npc, friendly, crate, ownCrate, foe})
        TestHits::TheHits.push_back({entity, -1, 0, {}, {}, {}});

    auto pick = [&](const char* node, const char* outputs) {
        std::string text = R"("Class": "TestHits", "Next": "pick"}, "wall": {"Class": "TestLink", "Link": "wall"},
            "pick": {"HitObjs": "node.Hits", "Next": "a", "Class": )";
        return b.Node(text + node + "}, " + outputs);
    };
    constexpr const char* One = R"("a": {"Class": "TestNote", "List": "pick.)";
    EXPECT_EQ(pick(R"("SdPickEnemies")", (std::string(One) + "Enemies\"").c_str()), "[ foe foe ]");
    EXPECT_EQ(pick(R"("SdPickEnemies", "IsOne": true)", (std::string(One) + "Enemies\"").c_str()), "[ foe ]");
    EXPECT_EQ(pick(R"("SdPickTeammates", "IsIncludeSelf": true)", (std::string(One) + "Teammates\"").c_str()),
              "[ friend ]");
    EXPECT_EQ(pick(R"("SdPickEnemyDamages")", (std::string(One) + "EnemyDamages\"").c_str()), "[ crate ]");

    constexpr const char* Four = R"("a": {"Class": "TestNote", "List": "pick.Teammates", "Next": "b"},
        "b": {"Class": "TestNote", "List": "pick.Enemies", "Next": "c"},
        "c": {"Class": "TestNote", "List": "pick.TeammateDamages", "Next": "d"},
        "d": {"Class": "TestNote", "List": "pick.EnemyDamages")";
    EXPECT_EQ(pick(R"("SdPickEntities", "TouchWall": "wall")", Four), "[ friend ] [ foe foe ] [ own crate ] [ crate ]");
    TestHits::TheHits = {{{}, 4, 0, {}, {}, {}}, {foe, -1, 0, {}, {}, {}}};
    EXPECT_EQ(pick(R"("SdPickEntities", "TouchWall": "wall")", Four), "wall [ ] [ foe ] [ ] [ ]");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdPickEnemies")"), ""); // without a hit list, the chain ends
}

} // namespace
