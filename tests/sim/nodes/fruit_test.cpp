#include "sim/model/events.h"
#include "sim/tables/versus_game_config.h"
#include "tests/sim/graphs/graphs_frame.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for fruit in the versus mode, and for queues of entities.
using namespace sim;
using namespace sim::tests;
using Texts = std::vector<std::string>;

namespace {

TEST(FruitNodes, CollectSettleAndDrop) {
    NodeBattle b;
    VersusGameConfig::FruitLimit = 5;
    EntityHandle circle = b.Frame.Create();
    b.Frame.Add<VersusInfo>(circle);
    b.Frame.Global()->PoisonCircleEntity = circle;
    auto prices = b.Frame.Resolve(b.Get<VersusInfo>(circle).FruitsPrice);
    prices.Set(1, 2);
    prices.Set(2, 10);
    auto fruits = b.Frame.Resolve(b.Get<Knapsack>(b.Me).Fruits);

    for (int i = 0; i < 3; ++i) EXPECT_EQ(b.ResultOf(R"("Class": "SdAddFruit", "FruitId": 1)"), "True");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(b.ResultOf(R"("Class": "SdAddFruit", "FruitIdPort": 2)"), "True");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdAddFruit", "FruitId": 1)"), "False");
    auto events = b.Raised<EventAddFruit>();
    ASSERT_EQ(events.size(), 6u);
    EXPECT_EQ(Join(events[3]->FruitId, events[3]->result, events[5]->FruitId, events[5]->result), "2 1 0 0");

    b.Node(R"("Class": "SdRemoveFruit", "FruitId": 1)");
    b.Node(R"("Class": "SdRemoveFruit", "FruitId": 7)");
    EXPECT_EQ(b.Node(R"("Class": "SdForeachFruit", "Deal": "note"}, "note": {"Class": "TestNote", "Int": "node.Item")"),
              "1 1 2 2");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdSettleFruits")"), "True");
    EXPECT_EQ(b.Get<KdaRecord>(b.Me).CurrData.VersusScore, 24);
    EXPECT_EQ(b.Raised<EventSettleFruits>().at(0)->Score, 24);
    EXPECT_EQ(b.ResultOf(R"("Class": "SdSettleFruits")"), "False");
    EXPECT_EQ(b.Raised<EventSettleFruits>().size(), 0u);
    EXPECT_EQ(b.ResultOf(R"("Class": "SdInBanFruit")"), "False");

    fruits.Set(1, 2);
    int before = b.Frame.CountOf<Pose3D>();
    b.Node(R"("Class": "SdDropAllFruit", "Radius": 2)");
    EXPECT_EQ(b.Frame.CountOf<Pose3D>(), before + 2);
    EXPECT_EQ(fruits.Count(), 0);
}

TEST(QueueNodes, AFullQueueDropsTheOldestEntity) {
    GraphFrame f({R"("make": {"Class": "SdGameEvent", "KeyName": "make", "Next": "queue"},
            "queue": {"Class": "SdCreateQueue", "queueName": "pets", "sizeField": 3},
            "push": {"Class": "SdGameEvent", "KeyName": "push", "Next": "who"},
            "who": {"Class": "SdGetVar", "KeyName": "Power", "IsKeep": true, "Next": "entity"},
            "entity": {"Class": "SdFpToEntity", "ValueA": "who.Value", "Next": "add"},
            "add": {"Class": "SdQueuePush", "queueName": "pets", "Value": "entity.ValueB"})",
                  R"("out": {"Class": "SdOnDequeue", "Next": "me"},
            "me": {"Class": "SdGetEntityIndex", "Next": "left"},
            "left": {"Class": "TestStep", "Text": "left", "Value": "me.Index"})"});
    EntityHandle owner = f.Entity();
    f.Add(owner, 1);
    std::vector<EntityHandle> pets;
    for (int i = 0; i < 9; ++i) f.Add(pets.emplace_back(f.Entity()), 2);
    auto push = [&](int pet) { // the owner has index 0, the first pet 1
        StateDevSystem::SetKeepVar(f.Frame, owner, SdGraphConfig::GetVarKey("Power"),
                                   FixedNum::FromRaw(int64_t(pets[size_t(pet - 1)].Raw())), false);
        SdGameEvent::ExecuteEvent(f.Frame, owner, "push", false);
        return f.Seen();
    };
    EXPECT_EQ(push(1), Texts{}); // the queue doesn't exist yet
    SdGameEvent::ExecuteEvent(f.Frame, owner, "make", false);
    for (int pet : {1, 2, 3}) EXPECT_EQ(push(pet), Texts{});
    EXPECT_EQ(push(4), Texts{"left=1"});
    f.Frame.Destroy(pets[2]); // remaining: 2, (3), 4
    EXPECT_EQ(push(5), Texts{});
    EXPECT_EQ(push(6), Texts{"left=2"});
    f.Frame.Destroy(pets[5]); // the newest element
    EXPECT_EQ(push(7), Texts{});
    EXPECT_EQ(push(8), Texts{"left=4"});
    EXPECT_EQ(push(9), Texts{"left=5"});

    SdGameEvent::ExecuteEvent(f.Frame, owner, "make", false); // creates a new, empty queue
    for (int pet : {1, 2, 4}) EXPECT_EQ(push(pet), Texts{});
    EXPECT_EQ(push(5), Texts{"left=1"});
}

} // namespace
