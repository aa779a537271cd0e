#include "sim/actors/npc_spawn_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/npc.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/turret.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for props, entities and NPCs.
using namespace sim;
using namespace sim::tests;

namespace {

void EmptyMap(NodeBattle& b) { FrameExtensions::InitProp(b.Frame); }
std::string Lying(NodeBattle& b) { // id, value and position of each prop on the map
    std::string text;
    for (const auto& nodes : FrameExtensions::AllPropNode(b.Frame))
        for (auto [id, node] : nodes)
            for (const PropInst& prop : b.Frame.Resolve(node.Props))
                text += Join(prop.PropId, prop.Value, node.Vector2) + ";";
    return text;
}
std::string Bag(NodeBattle& b) {
    const Knapsack& bag = b.Get<Knapsack>(b.Me);
    return Join(bag.BulletBagVal, bag.TacId, b.Get<WeaponContainer>(b.Me).First.WeaponId);
}
void Armed(NodeBattle& b) {
    b.Node(R"("Class": "SdAddProp", "Weapons": "1011,1021", "Props": "3001,20,2001,1,1011,1,3001")");
}

TEST(PropNodes, OnTheMap) {
    CheckNodes({
        {R"("Class": "SdCreateProp")", "", Lying, EmptyMap},
        {R"("Class": "SdCreateProp", "PropId": 2001, "V3": [1, 5, 3])", "2001 1 (1, 3);", Lying, EmptyMap},
        {R"("Class": "SdCreateProp", "PropId": 3003, "Target": "test.Other")", "3003 0 (0, 2);", Lying, EmptyMap},
    });
}

TEST(PropNodes, InTheBackpack) {
    CheckNodes({
        {R"("Class": "SdAddProp")", "0 0 0", Bag},
        {R"("Class": "SdAddProp2", "PropId": 3001, "ValPort": 5)", "5 0 0", Bag},
        {R"("Class": "SdAddProp2", "PropId": 3001, "Val": -5)", "0 0 0", Bag},
        {R"("Class": "SdAddProp2", "PropId": 3001, "Val": 5, "Target": "test.Other")", "0 0 0", Bag},
        {R"("Class": "SdRemoveProp", "PropType": "Any", "PropVal": 5)", "20 2001 1021", Bag, Armed},
        {R"("Class": "SdRemoveProp", "PropType": "BulletBag", "PropVal": 5)", "15 2001 1021", Bag, Armed},
        {R"("Class": "SdRemoveProp", "PropType": "BulletBag", "PropVal": 50)", "0 2001 1021", Bag, Armed},
        {R"("Class": "SdRemoveProp", "PropType": "Tactical")", "20 0 1021", Bag, Armed},
    });
    EXPECT_THROW(NodeBattle().Node(R"("Class": "SdAddProp", "Weapons": "x")"), common::Error);
}

TEST(PropNodes, UpgradeRunsSuccessOnlyForANewWeapon) {
    auto canUpgrade = [](NodeBattle& b) {
        b.Node(R"("Class": "SdAddProp", "Weapons": "1021,1011", "Props": "3001,20")");
        b.Get<Knapsack>(b.Me).CanUpgradeWeapon = true;
    };
    CheckSeen({
        {R"("Class": "SdUpgradeWeapon", "Cost": 20, "Index": 1, "Level": 2)", "Success Next 0 0 1012", Bag, canUpgrade},
        {R"("Class": "SdUpgradeWeapon", "Cost": 21, "Index": 1, "Level": 2)", "Next 20 0 1011", Bag, canUpgrade},
    });
}

TEST(PropNodes, DeathDropsCreateABoxOrFallingProps) {
    for (const char* node : {R"("Class": "SdCreateDeathDrop")", R"("Class": "SdCreateDeathDrop2", "BoxId": 1)"}) {
        NodeBattle b({5, 3, 5});
        EmptyMap(b);
        FrameExtensions::InitPropBox(b.Frame);
        b.Frame.Allocate(b.Frame.Global()->FallDict);
        b.Frame.Global()->PoisonCircleEntity = b.Frame.Create(PrototypeConfig::PoisonCirclePrototype);
        b.NodeOn(b.Other, node);
        EXPECT_EQ(b.Get<AvatarDeath>(b.Other).Position, (FixedVector3{5, 0, 5}));
        int boxes = FrameExtensions::GetAllPropBox(b.Frame).Count();
        int falls = b.Frame.Resolve(b.Frame.Global()->FallDict).Count();
        EXPECT_EQ(Join(boxes, falls), std::string(node).find("Drop2") == std::string::npos ? "1 0" : "0 1");
    }
}

std::string Barrels(NodeBattle& b) {
    std::string text;
    for (auto [entity, made] : b.Frame.All<CreateContainer>()) {
        if (made->Tick == 0) continue;
        const Damageable& d = b.Get<Damageable>(entity);
        text += Join(made->Initiator, b.Get<Pose3D>(entity).Position, b.Get<Obstacle>(entity).Val, d.Health,
                     d.MaxHealth, d.ReplyHealth, d.Armor);
    }
    return text;
}
TEST(EntityNodes, Create) {
    CheckNodes({
        {R"("Class": "SdCreateDamageable", "ProtoTypeKey": "Barrel", "Position": [5, 7], "Initiator": "test.Other")",
         "other (5, 0, 7) 2 100 100 0 0", Barrels},
        {R"("Class": "SdCreateDamageable", "ProtoTypeKey": "Barrel", "Flag": 9, "Heath": 30, "ReplyHeath": 4, "Armor": 5)",
         "me (0, 0, 0) 9 30 30 4 5", Barrels},
        {R"("Class": "SdCreateDamageable", "ProtoTypeKey": "Barrel", "Next": "side"},
            "side": {"Class": "SdChangeFlag", "Flag": -1, "Source": "test.Other", "Target": "node.Target", "Next": "who"},
            "who": {"Class": "SdChangeInitiator", "Source": "test.Other", "Target": "node.Target")",
         "other (0, 0, 0) 2 100 100 0 0", Barrels},
        {R"("Class": "SdChangeFlag", "Flag": 7, "Next": "self"}, "self": {"Class": "SdChangeInitiator")", "0 0",
         [](NodeBattle& b) { return Join(b.Get<Obstacle>(b.Me).Val, b.Get<CreateContainer>(b.Me).Tick); }},
    });
}

void NoneYet(NodeBattle& b) { NpcSpawnSystem::InitNpcFrameData(b.Frame); }
TEST(EntityNodes, DelayedCreationAndRemoval) {
    NodeBattle b;
    EntityHandle circle = b.Frame.Create(PrototypeConfig::PoisonCirclePrototype);
    b.Frame.Global()->PoisonCircleEntity = circle;
    b.Node(R"("Class": "SdCreateEntity", "ProtoTypeKey": "Barrel", "Position": [5, 7], "Direction": [1, 0])");
    for (auto [tick, due] : b.Frame.Resolve(b.Get<PoisonCircle>(circle).delayCreateDict))
        for (const EndEntity& later : b.Frame.Resolve(due.delayCreateList))
            EXPECT_EQ(Join(tick, later.Initiator, later.Flag, later.Point, later.Direction),
                      "101 me 1 (5, 0, 7) (1, 0)");
    EXPECT_EQ(b.Frame.Resolve(b.Get<PoisonCircle>(circle).delayCreateDict).Count(), 1);

    b.NodeOn(circle, R"("Class": "SdRemoveEntity", "Target": "test.Nobody")");
    EXPECT_TRUE(b.Get<CommonContainer>(circle).IsRemove);
}

std::string Planned(NodeBattle& b) {
    std::string text;
    for (const GNpcSpawn& npc : b.Frame.Resolve(b.Frame.Global()->NpcSpawnList))
        text += Join(npc.NpcId, npc.Spawn, npc.Creator, npc.Position) + ";";
    return text;
}
TEST(EntityNodes, ScheduleNpcs) {
    CheckNodes({
        {R"("Class": "SdCreateNpc", "CreatePos": [1, 0, 0])", "", Planned, NoneYet},
        {R"("Class": "SdCreateNpc", "NpcId": 4)", "", Planned, NoneYet},
        {R"("Class": "SdCreateNpc", "NpcId": 4, "CreatePos": [0, 0, 0])", "", Planned, NoneYet},
        {R"("Class": "SdCreateNpc", "NpcId": 4, "CreatePos": [3, 0, 0], "DelayFrame": 30, "Next": "near"},
            "near": {"Class": "SdCreateNpc", "CreateNpcId": 8, "CreatePos": [1, 0, 0], "DelayFrame": 30, "Next": "first"},
            "first": {"Class": "SdCreateNpc", "NpcId": 4, "CreatePos": [9, 0, 0])",
         "4 99 me (9, 0, 0);8 129 me (1, 0, 0);4 129 me (3, 0, 0);", Planned, NoneYet},
    });
}

TEST(EntityNodes, SpellsOfEliteNpcs) {
    NodeBattle b;
    NoneYet(b);
    b.Frame.Global()->PoisonCircleEntity = b.Frame.Create(PrototypeConfig::PoisonCirclePrototype);
    b.Node(R"("Class": "SdCreateNpcTest", "isElite": true)");
    EntityHandle bear;
    for (auto [entity, npc] : b.Frame.All<Npc>()) bear = entity;
    b.Frame.Set(bear, PathfinderComponent());
    b.Get<Pose3D>(bear).Position = {1, 0, 0};
    const SpellInfo& spells = b.Get<NpcElite>(bear).SpellInfo;
    const char* choose = R"("Class": "SdRandomPosByAvatar", "SearchRange": 5, "Next": "note"},
        "note": {"Class": "TestNote", "Entity": "node.Entity")";
    EXPECT_EQ(b.Node(choose), "none"); // a character isn't an elite NPC

    b.NodeOn(bear, R"("Class": "SdCreateSpellObj", "SpellId": -1)");
    b.Node(R"("Class": "SdCreateSpellObj", "SpellId": 18)");
    EXPECT_EQ(spells.Count, 0);
    b.NodeOn(bear, R"("Class": "SdCreateSpellObj", "SpellId": 18, "Target": "test.Other", "CreatePos": [1, 0, 0])");
    ASSERT_EQ(spells.Count, 1);
    EXPECT_EQ(spells.SpellObjs[0].Param.Position, (FixedVector3{1, 0, 0}));
    EXPECT_EQ(b.NodeOn(bear, choose), "me"); // a spell is already aimed at the other one

    b.Get<Pose3D>(b.Me).Position = {12, 0, 0}; // out of range
    EXPECT_EQ(b.NodeOn(bear, choose), "other");
}

} // namespace
