#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_versus_result.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/duv_text.h"
#include "engine/ui/rectangle.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/kda_record_system.h"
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

// Once he is out, too: its place can still be his.
TEST_F(ModeTest, WhoIsOutIsLedToWatchHisCrewAndOnlyThenToTheLobby) {
    Begin(2);
    std::vector<lockstep::EntityHandle> mates;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self && CameraFollow::IsFlag(sim::SquadUtils::Flag(Frame(), entity), true))
            mates.push_back(entity);
    ASSERT_EQ(mates.size(), 2u);
    auto lit = [] { // the button that Enter presses
        const auto* key =
            UIWatchControl::Find()->buttonsNode->GetBelow(*engine::FindClass("EnterKey"), engine::Which::Active);
        return key ? key->Owner().Name : "";
    };
    Defeat(self);
    Play(5);
    ASSERT_TRUE(UIWatchControl::IsShow);
    EXPECT_EQ(lit(), "NextOfCrew");
    EXPECT_TRUE(UIWatchControl::Find()->crewNodes[0]->IsActive());
    for (const auto mate : mates) Defeat(mate);
    Play(5);
    EXPECT_EQ(lit(), "Lobby");
    EXPECT_FALSE(UIWatchControl::Find()->crewNodes[0]->IsActive());
}

TEST_F(ModeTest, ABountysEndNamesWhomItShows) {
    Begin(3);
    lockstep::EntityHandle winner;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) winner = entity;
    Frame().Get<sim::KdaRecord>(winner).CurrData.RewardScore = 9;
    sim::KdaRecordSystem::UpdateRewardRank(Frame());
    Frame().GameEnd();
    Play(5);
    EXPECT_EQ(CameraFollow::Followed(), winner);
    const auto& panel = *UIRewardWatchControl::Find();
    EXPECT_TRUE(panel.loseNode->IsActive());
    EXPECT_EQ(panel.winnerName->text, RoomData::GetData(winner)->Name);
}

TEST_F(ModeTest, WhoHasMoreFruitLeadsAllTheTimeThatTheBarsGrow) {
    Begin(4);
    for (auto [entity, kda] : Frame().All<sim::KdaRecord>())
        kda->ResultData.VersusScore = sim::SquadUtils::Flag(Frame(), entity) % 2 ? 30 : 10;
    UIVersusResult::ShowEnd();
    const auto& panel = *UIVersusResult::Find();
    for (int i = 0; i < 150; ++i) {
        Play(1);
        EXPECT_NEAR(engine::SizeOf(*panel.redProgress).y, 3 * engine::SizeOf(*panel.blueProgress).y, 0.1f);
    }
    EXPECT_EQ(panel.redScore->text, "150");
    EXPECT_EQ(panel.blueScore->text, "50");
}

} // namespace client
