#include "sim/model/ability.h"
#include "sim/model/buff.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for abilities and buffs.
using namespace sim;
using namespace sim::tests;

namespace {

void Charges(NodeBattle& b) {
    AbilityContainer& a = b.Get<AbilityContainer>(b.Me);
    a.Id = 1;
    a.CurLayer = 2;
    a.MaxLayer = 3;
    a.InCoolDown = true;
    a.StartCoolDownTick = a.LastModifyLayerTick = 90;
}
// Layers, tick of the last layer, start tick of the cooldown.
std::string Ability(NodeBattle& b) {
    const AbilityContainer& a = b.Get<AbilityContainer>(b.Me);
    return Join(a.CurLayer, a.LastModifyLayerTick, a.StartCoolDownTick);
}

TEST(AbilityNodes, LayersAndCooldown) { // runs at tick 100
    CheckNodes({
        {R"("Class": "SdChangeAbilityLayer", "Next": "note"}, "note": {"Class": "TestNote", "Int": "node.CurLayer")",
         "3 3 100 90", Ability, Charges},
        {R"("Class": "SdChangeAbilityLayer", "Layer": 2)", "2 90 90", Ability, Charges},
        {R"("Class": "SdChangeAbilityLayer", "Layer": -2, "IsModifyTick": false)", "0 90 90", Ability, Charges},
        {R"("Class": "SdSetAbilityLayer", "InputLayer": 3, "IsModifyTick": false)", "3 90 90", Ability, Charges},
        {R"("Class": "SdSetAbilityLayer", "Layer": 4)", "2 90 90", Ability, Charges},
        {R"("Class": "SdChangeAbilityLayerRate", "Val": 5)", "2 85 90", Ability, Charges},
        {R"("Class": "SdChangeAbilityLayerTick")", "2 100 90", Ability, Charges},
        {R"("Class": "SdChangeAbilityCDRate", "Val": 30, "InputVal": 7)", "2 90 83", Ability, Charges},
        {R"("Class": "SdChangeAbilityCDRate", "Val": -30)", "2 90 100", Ability, Charges},
        {R"("Class": "SdChangeAbilityCDRate", "Val": 30, "Target": "test.Other")", "2 90 90", Ability, Charges},
        {R"("Class": "SdSpellSignCoolDown", "Val": 5)", "2 90 105", Ability, Charges},
    });
}

// Buffs that aren't marked for removal, as id and layers.
std::string Buffs(NodeBattle& b) {
    std::string text;
    for (auto [id, buff] : b.Frame.Resolve(b.Get<BuffContainer>(b.Me).BuffDict))
        if (!buff.IsRemove) text += Join(buff.BuffId, buff.LayerVal) + ";";
    return text;
}
void Buff(NodeBattle& b) {
    b.Node(R"("Class": "SdAddBuff", "BuffId": 1, "Next": "b"},
        "b": {"Class": "SdAddBuff", "BuffId": 2, "InputLevel": 3, "Next": "c"}, "c": {"Class": "SdAddBuff", "BuffId": 3)");
}

TEST(BuffNodes, AddAndRemove) {
    CheckNodes({
        {R"("Class": "SdAddBuff", "BuffId": 2, "Level": 2, "Target": "test.Nobody", "Next": "note"},
            "note": {"Class": "TestNote", "Int": "node.InstId")",
         "1 2 2;", Buffs},
        {R"("Class": "SdAddBuff", "BuffId": 2, "Level": -1)", "2 1;", Buffs},
        {R"("Class": "SdAddBuff", "BuffId": 3, "Level": 2)", "3 1;", Buffs},
        {R"("Class": "SdRemoveBuff", "BuffId": 2)", "1 1;3 1;", Buffs, Buff},
        {R"("Class": "SdRemoveBuffLayer", "BuffId": 2, "Layer": 2)", "1 1;2 1;3 1;", Buffs, Buff},
        {R"("Class": "SdRemoveBuffLayer", "BuffId": 2, "Layer": 3)", "1 1;3 1;", Buffs, Buff},
        {R"("Class": "SdRemoveBuffGather", "Level": 1, "Op": "NOE")", "1 1;2 3;3 1;", Buffs, Buff},
        {R"("Class": "SdRemoveBuffGather", "InputTag": -1, "Level": 1, "Op": "E")", "1 1;2 3;", Buffs, Buff},
        {R"("Class": "SdRemoveBuffGather", "Tag": 2, "Level": 1, "Op": "LT")", "1 1;3 1;", Buffs, Buff},
    });
}

} // namespace
