#include "sim/match/frame_extensions.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/events.h"
#include "sim/model/grassland.h"
#include "sim/model/scout.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for challenges, the tutorial and zones.
using namespace sim;
using namespace sim::tests;

namespace {

TEST(TutorialNodes, RaiseViewEvents) {
    NodeBattle b;
    b.Node(
        R"("Class": "SdUpdateProgressText", "textID": 1, "mainID": 2, "param1": 7, "param1Field": 3, "param2Field": 4)");
    auto texts = b.Raised<EventUpdateChallengeProgressText>();
    ASSERT_EQ(texts.size(), 1u);
    EXPECT_EQ(Join(texts[0]->TextID, texts[0]->MainID, texts[0]->param1, texts[0]->param2), "1 2 7 4");

    b.Node(R"("Class": "SdDispatchTip", "Target": "test.Other")");
    b.Node(R"("Class": "SdDispatchTip", "Id": 3, "Target": "test.Other")");
    auto tips = b.Raised<EventOnTip>();
    ASSERT_EQ(tips.size(), 1u);
    EXPECT_EQ(Join(tips[0]->Entity, tips[0]->tipId), "other 3");

    b.Node(R"("Class": "SdDispatchNewbieEvent", "KeyName": "Shoot", "IsOpen": false, "Next": "next"},
        "next": {"Class": "SdDispatchNewbieEvent", "KeyName": "Fly")");
    auto steps = b.Raised<EventOnNewbie>();
    ASSERT_EQ(steps.size(), 2u);
    EXPECT_EQ(Join(steps[0]->KeyIndex, steps[0]->IsOpen, steps[1]->KeyIndex, steps[1]->IsOpen), "2 0 -1 1");

    b.Node(R"("Class": "SdFallingEffectDispatch", "InputEffectId": 5, "Point": [0, 3, 0], "Lasting": 9, "Next": "hit"},
        "hit": {"Class": "SdDispatchHitTarget", "Target": "test.Other", "AddHitCount": true)");
    EntityCommandBufferSystem::ExecuteEntityEventCommandBuffers(b.Frame);
    auto falls = b.Raised<EventFallingPropItem>();
    ASSERT_EQ(falls.size(), 1u);
    EXPECT_EQ(Join(falls[0]->EffectInst.EffectId, falls[0]->EffectInst.Direction, falls[0]->StartPoint, falls[0]->Time),
              "5 (0, -1, 0) (0, 3, 0) 9");
    EXPECT_EQ(b.Raised<EventOnHitTarget>().size(), 1u);
}

std::string DeleteZones(NodeBattle& b) {
    std::string text;
    for (auto [id, zone] : b.Frame.Resolve(b.Frame.Global()->DeleteFlyerDict))
        text += Join(id, zone.Duration, zone.Flag, zone.Initiator, zone.V3) + ";";
    return text;
}
std::string Scouts(NodeBattle& b) {
    std::string text;
    for (auto [id, scout] : b.Frame.Resolve(b.Frame.Global()->ScoutDict))
        text += Join(id, scout.Duration, scout.Interval, scout.Flag, scout.Point) + ";";
    return text;
}
void NoZones(NodeBattle& b) {
    FrameExtensions::InitDeleteFlyer(b.Frame);
    FrameExtensions::InitScout(b.Frame);
}

TEST(ZoneNodes, AddAndRemove) {
    CheckNodes({
        {R"("Class": "SdAddDeleteFlyer", "Duration": 1000, "Initiator": "test.Other")", "1 300 2 other (0, 0, 2);",
         DeleteZones, NoZones},
        {R"("Class": "SdAddDeleteFlyer", "KeyName": "Power", "Flag": 7, "InputPosition": [0, 0, 0], "Position": [1, 0, 1],
             "Next": "again"},
            "again": {"Class": "SdAddDeleteFlyer", "KeyName": "Power", "Duration": 0)",
         "1 2 1 me (0, 0, 0);", DeleteZones, NoZones},
        {R"("Class": "SdAddDeleteFlyer", "KeyName": "Power", "Position": [1, 0, 1], "Next": "more"},
            "more": {"Class": "SdAddDeleteFlyer", "Next": "away"},
            "away": {"Class": "SdRemoveDeleteFlyer", "KeyName": "Power")",
         "2 300 1 me (0, 0, 0);", DeleteZones, NoZones},
        {R"("Class": "SdAddScout", "KeyName": "Power", "Flag": -1, "Source": "test.Other", "Interval": 1, "Duration": 0)",
         "1 1 2 2 (0, 0, 2);", Scouts, NoZones},
        {R"("Class": "SdAddScout", "KeyName": "Unknown", "Next": "note"}, "note": {"Class": "TestNote", "Int": "node.InstId")",
         "0", nullptr, NoZones},
        {R"("Class": "SdAddScout", "KeyName": "Power", "Next": "away"},
            "away": {"Class": "SdRemoveScout", "InputInstId": "node.InstId", "Next": "twice"},
            "twice": {"Class": "SdRemoveScout", "InputInstId": "node.InstId")",
         "", Scouts, NoZones},
    });
}

} // namespace
