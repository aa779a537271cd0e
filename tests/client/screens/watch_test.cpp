#include "client/bridge/vorlan_tools.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/duv_text.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/model/components.h"
#include "sim/model/kda.h"
#include "tests/client/hud/hud_test.h"

namespace client {

// Also when it was nobody.
TEST_F(BattleTest, WhoeverFallsReadsWhatItWas) {
    sim::Frame& frame = *VorlanTools::GetFrameVerified();
    lockstep::EntityHandle poison, monster, foe;
    for (auto [entity, circle] : frame.All<sim::PoisonCircle>()) poison = entity;
    for (auto [entity, npc] : frame.All<sim::Npc>()) monster = entity;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (entity != self) foe = entity;
    ASSERT_TRUE(poison && monster && foe);

    const sim::Damageable& body = frame.Get<sim::Damageable>(self);
    sim::CombatUtils::ReceiveDamage(
        frame, self, {sim::HarmSource::Poison, body.Health + body.ReplyHealth, false, {}, poison}, 0, 0, true);
    Play(30);
    ASSERT_TRUE(UIWatchControl::IsShow);
    const struct {
        lockstep::EntityHandle Killer;
        const char* Key;
    } cases[] = {{poison, "Watch_ByPoison"}, {monster, "Watch_ByMonster"}, {foe, "Watch_By"}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Key);
        if (each.Killer != poison) frame.Get<sim::KdaRecord>(self).Killer = each.Killer;
        UIWatchControl::Hide();
        UIWatchControl::Show();
        Play(1);
        const DuvText& text = *UIWatchControl::Find()->defeatNameText;
        EXPECT_TRUE(text.Owner().IsActive());
        EXPECT_EQ(text.textKey, each.Key);
    }
}

} // namespace client
