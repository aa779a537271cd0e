#include "lockstep/physics/physics.h"
#include "sim/model/bullet.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes that find entities near a point.
using namespace sim;
using namespace sim::tests;

namespace {

// "me" (squad 1) stands at the origin, facing +Z. In front are "friend" (squad 1) at 1 and "other" (squad 2) at 2.
// Behind are "fallen" (squad 2, knocked down) at 3 and "dead" (squad 2) at 4. To the right is a barrel of squad 2.
void Crowd(NodeBattle& b) {
    auto add = [&](const char* name, int32_t squad, FixedVector3 position, CombatState state = CombatState::Idle) {
        EntityHandle e = b.Character(-1, squad, position);
        b.Get<CombatFsm>(e).State = state;
        TestNote::Names[e] = name;
        return e;
    };
    add("friend", 1, {0, 0, 1});
    add("fallen", 2, {0, 0, -3}, CombatState::Fall);
    add("dead", 2, {0, 0, -4}, CombatState::Death);
    EntityHandle barrel = b.Frame.Create(PrototypeConfig::GetPrototype("Barrel"));
    b.Get<Pose3D>(barrel).Position = {3, 0, 0};
    b.Get<Obstacle>(barrel).Val = 2;
    TestNote::Names[barrel] = "barrel";
    for (auto [entity, avatar] : b.Frame.All<Avatar>()) {
        avatar->ViewRadius = 2;
        b.Get<Obstacle>(entity) = {b.Get<SquadFlag>(entity).Flag, ObstacleType::Role};
    }
    b.Context.Physics().Step(b.Frame);
}
void Hidden(NodeBattle& b) {
    Crowd(b);
    b.Get<AvatarInvisible>(b.Other).IsInvisible = true;
}

#define NOTE                                                                                    \
    R"(, "Deal": "deal", "Next": "note"}, "deal": {"Class": "TestNote", "Int": "node.Count"},)" \
    R"("note": {"Class": "TestNote", "List": "node.Entities")"

TEST(AreaNodes, Characters) {
    CheckNodes({
        {R"("Class": "SdGetNearAvatarFast", "Radius": 5)" NOTE, "4 [ me other friend fallen ]", nullptr, Crowd},
        {R"("Class": "SdGetNearAvatarFast", "Radius": 2, "Angle": 90, "IncludeSelf": false)" NOTE, "[ ]", nullptr,
         Crowd},
        {R"("Class": "SdGetNearAvatarFast", "InputRadius": 5, "InputAngle": 90, "IncludeSelf": false)" NOTE,
         "1 [ fallen ]", nullptr, Crowd}, // tests the direction towards the centre, so it finds characters behind "me"
        {R"("Class": "SdGetNearAvatarFast", "Radius": 5, "IsTeammate": false, "IncludeFall": false)" NOTE,
         "1 [ other ]", nullptr, Crowd},
        {R"("Class": "SdGetNearAvatarFast", "Radius": 5, "Flag": 0, "IsEnemy": false)" NOTE, "[ ]", nullptr, Crowd},
        {R"("Class": "SdGetNearTeammate", "Radius": 5, "IncludeSelf": false)" NOTE, "1 [ friend ]", nullptr, Crowd},
        {R"("Class": "SdGetNearTeammate", "Radius": 0.5)" NOTE, "1 [ me ]", nullptr, Crowd},
        {R"("Class": "SdGetNearAvatarNew", "Radius": 5)" NOTE, "2 [ me friend ]", nullptr, Crowd},
        {R"("Class": "SdGetNearAvatarNew", "Radius": 5, "IsTeammate": false)" NOTE, "2 [ other fallen ]", nullptr,
         Crowd},
        {R"("Class": "SdGetNearFoes", "Radius": 5, "MaxCount": 1)" NOTE, "1 [ other ]", nullptr, Crowd},
        {R"("Class": "SdGetNearFoes", "Radius": 5, "Angle": 90, "Direction": [0, -1])" NOTE, "1 [ fallen ]", nullptr,
         Crowd},
        {R"("Class": "SdGetNearFoes", "Radius": 5, "Flag": 2)" NOTE, "2 [ me friend ]", nullptr, Crowd},
        {R"("Class": "SdGetNearFoes", "Radius": 5)" NOTE, "2 [ other fallen ]", nullptr, Hidden},
        {R"("Class": "SdGetNearFoes", "Radius": 5, "IsFindInvisible": false)" NOTE, "2 [ other fallen ]", nullptr,
         Hidden}, // the friend is close enough to see it
        {R"("Class": "SdGetNearFoes", "Radius": 5, "IsFindInvisible": false)" NOTE, "1 [ fallen ]", nullptr,
         [](NodeBattle& b) {
             Hidden(b);
             b.Get<Pose3D>(b.Other).Position = {0, 0, 4};
         }},
    });
}

TEST(AreaNodes, Damageables) {
#define RECT R"(, "InputLength": 9, "InputWidth": 1)"
    CheckNodes({
        {R"("Class": "SdGetNearDamageable", "Radius": 5, "IsTeammate": false)" NOTE, "1 [ barrel ]", nullptr, Crowd},
        {R"("Class": "SdGetNearbyAvatar_Disuse", "Radius": 5, "IsTeammate": false, "Next": "note"},
            "note": {"Class": "TestNote", "List": "node.Entities")",
         "[ other fallen ]", nullptr, Crowd},
        {R"("Class": "SdGetNearbyAvatarRect", "IsTeammate": false)" RECT NOTE, "2 [ other fallen ]", nullptr, Crowd},
        {R"("Class": "SdGetNearbyAvatarRect", "IsTeammate": false, "InputLength": 9)" NOTE, "[ ]", nullptr, Crowd},
        {R"("Class": "SdGetNearbyAvatarRect", "IsTeammate": false, "IsFindInvisible": false)" RECT NOTE, "1 [ fallen ]",
         nullptr, Hidden}, // only an invisible friend could see it
        {R"("Class": "SdGetNearDamageableRect", "Direction": [1, 0], "IsTeammate": false)" RECT NOTE, "1 [ barrel ]",
         nullptr, Crowd},
    });
}

TEST(AreaNodes, Projectiles) {
    auto shots = [](NodeBattle& b) {
        for (int distance : {3, 1, 2, 2}) {
            EntityHandle bullet = b.Frame.Create(PrototypeConfig::BulletPrototype);
            b.Get<Pose3D>(bullet).Position = {distance, 0, 0};
            b.Get<Bullet>(bullet).Initiator = distance == 3 ? b.Me : b.Other;
            TestNote::Names[bullet] = std::string(1, char('a' + int(TestNote::Names.size()) - 2));
        }
    };
    CheckNodes({
        {R"("Class": "SdGetNearBullet", "Radius": 5)" NOTE, "3 [ b d c ]", nullptr, shots},
        {R"("Class": "SdGetNearBullet", "Radius": 5, "MaxCount": 1)" NOTE, "1 [ b ]", nullptr, shots},
        {R"("Class": "SdGetNearBullet", "Radius": 5, "IsTeam": true, "Flag": 0, "Position": [0, 0, 0])" NOTE, "1 [ a ]",
         nullptr, shots},
        {R"("Class": "SdGetNearBullet", "Radius": 1, "Flag": 1, "Position": [3, 0, 0])" NOTE, "2 [ d c ]", nullptr,
         shots},
        {R"("Class": "SdGetNearTurrets", "Radius": 5)" NOTE, "[ ]", nullptr, shots},
    });
}

} // namespace
