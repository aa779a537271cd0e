#include <gtest/gtest.h>

#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for damage, recovery, health and armour.
using namespace sim;
using namespace sim::tests;

namespace {

void Hurt(NodeBattle& b) {
    Damageable& d = b.Get<Damageable>(b.Me);
    d.Health = 40;
    d.ReplyHealth = 20;
    d.MaxHealth = 60;
    d.MaxReplyHealth = 50;
    d.Armor = 30;
}
void HurtAndDown(NodeBattle& b) {
    Hurt(b);
    b.Get<CombatFsm>(b.Me).State = CombatState::Fall;
}
std::string Health(NodeBattle& b) {
    const Damageable& d = b.Get<Damageable>(b.Me);
    return Join(d.Health, d.ReplyHealth, d.MaxHealth, d.MaxReplyHealth, d.Armor, d.LockHealth);
}

TEST(HarmNodes, SetHealth) {
    CheckNodes({
        {R"("Class": "SdSetDamage", "Health": 500, "ReplyHealth": -1)", "60 20 60 50 30 0", Health, Hurt},
        {R"("Class": "SdSetDamage")", "40 0 60 50 30 0", Health, Hurt},
        {R"("Class": "SdSetHealth", "Health": -1, "MaxHealth": -1, "ReplyHealth": -1, "MaxReplyHealth": -1)",
         "40 20 60 50 30 0", Health, Hurt},
        {R"("Class": "SdSetHealth", "Health": 500, "MaxHealth": -1, "ReplyHealth": 70, "MaxReplyHealth": -1)",
         "60 50 60 50 30 0", Health, Hurt},
        {R"("Class": "SdSetHealth", "InputMaxHealth": 200, "InputHealth": 150)", "150 0 200 0 30 0", Health, Hurt},
        {R"("Class": "SdSetHealth")", "1 0 1 0 30 0", Health, Hurt},
        {R"("Class": "SdLockHealth", "Health": 100)", "60 40 60 50 30 100", Health, Hurt},
        {R"("Class": "SdLockHealth", "Health": 70)", "50 20 60 50 30 70", Health, Hurt},
        {R"("Class": "SdLockHealth", "Health": -1)", "40 20 60 50 30 60", Health, Hurt},
        {R"("Class": "SdLockHealth", "Health": 100)", "40 20 60 50 30 100", Health, HurtAndDown},
        {R"("Class": "SdEmptyBaseArmor")", "40 20 60 50 0 0", Health, Hurt},
    });
}

TEST(HarmNodes, KeysPreventRepeatedHarm) {
    NodeBattle b;
    auto harm = [&](const char* key) {
        int32_t before = b.Get<Damageable>(b.Other).Health + b.Get<Damageable>(b.Other).ReplyHealth;
        b.Node(std::string(R"("Class": "SdCreatHarm", "HarmSource": "Ability", "HarmVal": 10, "Next": "hit"},
            "hit": {"Class": "SdCauseHarm", "HarmInfo": "node.HarmInfo", "Target": "test.Other", "Duration": 30, )") +
               key);
        return before - b.Get<Damageable>(b.Other).Health - b.Get<Damageable>(b.Other).ReplyHealth;
    };
    EXPECT_EQ(harm(R"("Key": 0)"), 10);
    EXPECT_EQ(harm(R"("Key": 0)"), 10);
    EXPECT_EQ(harm(R"("Key": 7)"), 10);
    EXPECT_EQ(harm(R"("Key": 1, "InputKey": 7)"), 0);
}

TEST(HarmNodes, RecoverAndKill) {
    NodeBattle b;
    Damageable& d = b.Get<Damageable>(b.Other);
    d.Health = 100;
    b.Node(R"("Class": "SdCreatRecover", "RecoverSource": "Drug", "Val": 30, "Next": "heal"},
        "heal": {"Class": "SdReceiveRecover", "RecoverInfo": "node.RecoverInfo", "Target": "test.Other")");
    EXPECT_EQ(d.Health, 130);

    b.Node(R"("Class": "SdKillTarget")"); // no effect: there is no poison circle to credit
    EXPECT_EQ(b.Get<Damageable>(b.Me).Health, 1000);
    b.Node(R"("Class": "SdKillTarget", "Target": "test.Other")");
    EXPECT_EQ(d.Health, 0);
}

} // namespace
