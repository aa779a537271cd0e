#include "sim/model/events.h"
#include "sim/tables/movable_config.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for movement.
using namespace sim;
using namespace sim::tests;

namespace {

void Ready(NodeBattle& b) { // two characters that can be knocked back; "other" stands 2 in front of "me"
    for (EntityHandle e : {b.Me, b.Other}) {
        b.Get<Movable>(e).MoveId = 1;
        b.Get<Movable>(e).Mass = 10;
    }
}
std::string Push(NodeBattle& b) {
    const Movable& m = b.Get<Movable>(b.Other);
    return Join(int(m.ControlType), m.FastDirection);
}
std::string MyPush(NodeBattle& b) {
    const Movable& m = b.Get<Movable>(b.Me);
    return Join(int(m.ControlType), m.FastDirection);
}
void LookRight(NodeBattle& b) { b.Get<Movable>(b.Me).Forward = {1, 0}; }
std::string Facing(NodeBattle& b) { return Join(b.Get<Movable>(b.Me).Forward); }
std::string Place(NodeBattle& b) { return Join(b.Get<Pose3D>(b.Me).Position); }

TEST(MovementNodes, PushAndDash) {
#define REPEL R"("Class": "SdRepel", "RepelForce": 100, "RepelTime": 9)"
    CheckNodes({
        {REPEL R"(, "Target": "test.Other")", "1 (0, 0, 1)", Push, Ready},
        {REPEL R"(, "Target": "test.Other", "Direction": [4, 0])", "1 (1, 0, 0)", Push, Ready},
        {REPEL R"(, "Target": "test.Other", "Direction": [0, 0])", "1 (0, 0, -1)", Push, Ready},
        {REPEL, "1 (0, 0, -1)", MyPush, Ready},
        {R"("Class": "SdChangeCanBeingRepel", "val": 1, "Next": "push"}, "push": {)" REPEL, "0 (0, 0, 0)", MyPush,
         Ready},
        {R"("Class": "SdAvatarFastMove", "Speed": 5, "Time": 9, "IsLimitDirection": true, "Direction": [1, 0])",
         "2 (1, 0, 0)", MyPush, Ready},
        {R"("Class": "SdAvatarFastMove", "Speed": 5, "Time": 9, "Next": "stop"}, "stop": {"Class": "SdAvatarStopFastMove")",
         "0 (0, 0, 0)", MyPush, Ready},
    });
}

TEST(MovementNodes, Rotate) {
    CheckNodes({
        {R"("Class": "SdRotation", "Direction": [0, 0])", "(1, 0)", Facing, LookRight},
        {R"("Class": "SdRotation", "Direction": [2, 0])", "(2, 0)", Facing, LookRight},
        {R"("Class": "SdChangeRotation", "Direction": [0, 0])", "(1, 0)", Facing, LookRight},
        {R"("Class": "SdChangeRotation", "Direction": [-2, 0])", "(-1, 0)", Facing, LookRight},
        {R"("Class": "SdRotationVector", "Vector2": [3, 4], "Next": "note"},
            "note": {"Class": "TestNote", "V2": "node.Direction")",
         "(0.6, 0.8)"},
        {R"("Class": "SdRotationVector", "Angle": 180, "Next": "note"},
            "note": {"Class": "TestNote", "V2": "node.Direction")",
         "(0, -1)"},
    });
}

TEST(MovementNodes, TransferFollowAndSpeed) {
    CheckNodes({
        {R"("Class": "SdTransferTarget", "TargetPoint": [10, 50, 2], "IsInstant": true)", "(10, 0, 2)", Place},
        {R"("Class": "SdTransferTarget", "IsInstant": true, "Next": "never"}, "never": {"Class": "TestNote", "Int": 1)",
         "(0, 0, 0)", Place},
        {R"("Class": "SdFollow", "Target": "test.Other", "Offset": [1, -1])", "(1, 0, 1)", Place},
        {R"("Class": "SdFollow", "Offset": [1, -1])", "(0, 0, 0)", Place},
        {R"("Class": "SdAddVelocity", "Velocity": [-3, 0])", "(-0.09998, 0, 0)", Place, Ready},
    });
}

TEST(MovementNodes, RopesAndLinks) {
    NodeBattle b;
    b.Node(R"("Class": "SdSetRopeControl", "controlee": "test.Other", "minDistance": 3)");
    EXPECT_EQ(b.Get<Movable>(b.Me).RopeControlledPlayer, b.Other);
    b.Node(R"("Class": "SdSetRopeControl", "minDistance": 4)"); // an entity can't be linked to itself
    EXPECT_EQ(b.Get<Movable>(b.Me).MinControlDistance, FixedNum(3));
    b.Node(R"("Class": "SdUnsetRopeControl")");
    EXPECT_FALSE(b.Get<Movable>(b.Me).RopeControlledPlayer);

    b.Node(R"("Class": "SdSetLinkTarget", "mountPoint": "Top")");
    b.Node(R"("Class": "SdSetLinkTarget", "target": "test.Other", "mountPoint": "Top")");
    auto links = b.Raised<EventSetLinkTarget>();
    ASSERT_EQ(links.size(), 1u);
    EXPECT_EQ(links[0]->target, b.Other);
}

} // namespace
