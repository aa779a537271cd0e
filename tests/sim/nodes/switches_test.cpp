#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes that set a single value of an entity.
using namespace sim;
using namespace sim::tests;

namespace {

void TwoWeapons(NodeBattle& b) { // current weapon: 3 of 30 bullets; other weapon: 5 of 12
    WeaponContainer& w = b.Get<WeaponContainer>(b.Me);
    w.CurIndex = 1;
    w.First.WeaponId = 1021;
    w.First.Index = 1;
    w.First.BulletNum = 3;
    w.First.ClipSize = 30;
    w.Second.WeaponId = 1011;
    w.Second.Index = 2;
    w.Second.BulletNum = 5;
    w.Second.ClipSize = 12;
    w.Default.WeaponId = 1011;
    w.Default.BulletNum = 7;
    w.Default.ClipSize = 12;
}
void DefaultInHand(NodeBattle& b) {
    TwoWeapons(b);
    b.Get<WeaponContainer>(b.Me).CurIndex = 0;
}
std::string Bullets(NodeBattle& b) {
    const WeaponContainer& w = b.Get<WeaponContainer>(b.Me);
    return Join(w.Default.BulletNum, w.First.BulletNum, w.Second.BulletNum);
}

TEST(SwitchNodes, Bullets) {
    CheckNodes({
        {R"("Class": "SdChangeBullet", "Val": -5)", "7 0 5", Bullets, TwoWeapons},
        {R"("Class": "SdChangeBullet", "Val": 50, "IsAdd": false)", "7 30 5", Bullets, TwoWeapons},
        {R"("Class": "SdChangeBullet", "InputVal": 2, "type": 1)", "7 3 7", Bullets, TwoWeapons},
        {R"("Class": "SdChangeBullet", "Val": 2, "type": 2)", "7 5 7", Bullets, TwoWeapons},
        {R"("Class": "SdChangeBullet", "Val": 2, "type": 1)", "7 3 5", Bullets, DefaultInHand},
        {R"("Class": "SdChangeBullet", "Val": 2, "type": 2)", "9 3 5", Bullets, DefaultInHand},
    });
}

TEST(SwitchNodes, SetSingleValues) {
    auto skin = [](NodeBattle& b) { b.Get<Avatar>(b.Me).SkinId = 2; };
    CheckNodes({
        {R"("Class": "SdChangeResistDamage", "Target": "test.Other")", "0 1",
         [](NodeBattle& b) {
             return Join(b.Get<Damageable>(b.Me).IsResistDamage, b.Get<Damageable>(b.Other).IsResistDamage);
         }},
        {R"("Class": "SdChangeBeFound", "beFound": true)", ""}, // the entity has no such component
        {R"("Class": "SdChangePickCost")", "1", [](NodeBattle& b) { return Join(b.Frame.IsPickCost()); }},
        {R"("Class": "SdChangeForbiddenSurrenderTick", "Num": 50, "Next": "note"},
            "note": {"Class": "TestNote", "Int": "node.Tick")",
         "150 150", [](NodeBattle& b) { return Join(b.Get<Avatar>(b.Me).ForbiddenSurrenderTick); }},
        {R"("Class": "SdGetVarBySkinId", "Value": 7, "Next": "note"}, "note": {"Class": "TestNote", "Int": "node.OutValue")",
         "72", nullptr, skin},
        {R"("Class": "SdGetVarBySkinId", "Value": 7, "SkinId": 1, "Next": "note"},
            "note": {"Class": "TestNote", "Int": "node.OutValue")",
         "71", nullptr, skin},
    });
}

} // namespace
