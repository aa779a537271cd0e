#include <map>

#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_versus_result.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/duv_text.h"
#include "common/format.h"
#include "engine/ui/rectangle.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/kda_record_system.h"
#include "sim/model/components.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/versus_game_config.h"
#include "tests/client/hud/hud_test.h"

namespace client {

// Poison and NPCs have no name to show.
TEST_F(BattleTest, ADefeatedPlayerSeesTheKillersName) {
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
    for (const lockstep::EntityHandle killer : {poison, monster, foe}) {
        if (killer != poison) frame.Get<sim::KdaRecord>(self).Killer = killer;
        UIWatchControl::Hide();
        UIWatchControl::Show();
        Play(1);
        EXPECT_EQ(UIWatchControl::Find()->defeatNameText->Owner().IsActive(), killer == foe);
    }
}

// Leaving before the team's defeat costs the team's rank, so Enter must not trigger it.
TEST_F(ModeTest, EnterDoesntLeaveATeamThatStillFights) {
    Begin(2);
    std::vector<lockstep::EntityHandle> mates;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self && CameraFollow::IsFlag(sim::SquadUtils::Flag(Frame(), entity), true))
            mates.push_back(entity);
    ASSERT_EQ(mates.size(), 2u);
    const auto mainButton = [] {
        const auto* key =
            UIWatchControl::Find()->Owner().GetBelow(*engine::FindClass("EnterKey"), engine::Which::Active);
        return key ? key->Owner().Name : "";
    };
    Defeat(self);
    Play(150);
    ASSERT_TRUE(UIWatchControl::IsShow);
    EXPECT_EQ(mainButton(), "NextOfCrew");
    Defeat(mates[0]);
    Play(30);
    UIWatchControl::Find()->OnWatchClick();
    Play(2);
    EXPECT_EQ(mainButton(), "") << "there is no other team-mate to watch";
    Defeat(mates[1]);
    Play(5);
    EXPECT_EQ(mainButton(), "Lobby");
}

TEST_F(ModeTest, ABountyBattlesEndShowsAndNamesTheWinner) {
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
    const int rank = Frame().Get<sim::KdaRecord>(self).CurrData.RewardRank;
    int players = 0;
    for ([[maybe_unused]] auto [entity, avatar] : Frame().All<sim::Avatar>()) ++players;
    EXPECT_EQ(panel.lostText->text,
              common::Format("#<color=#00DBFF><size=98>{0}<color=#FFFFFF><size=44> / {1}", rank + 1, players));
}

// Blue has more points than the target, red two thirds of it.
TEST_F(ModeTest, FruitFightBarsRiseAtTheSameSpeed) {
    Begin(4);
    const int32_t target = std::exchange(*sim::VersusGameConfig::TargetScore, 60);
    for (auto [entity, kda] : Frame().All<sim::KdaRecord>()) // five players on each side
        kda->ResultData.VersusScore = sim::SquadUtils::Flag(Frame(), entity) % 2 ? 8 : 18;
    UIVersusResult::ShowEnd();
    const auto& panel = *UIVersusResult::Find();
    const auto heights = [&] {
        return glm::vec2(engine::SizeOf(*panel.blueProgress).y, engine::SizeOf(*panel.redProgress).y);
    };
    for (int i = 1; i <= 151; ++i) {
        Play(1);
        const float grown = std::min(381.f, 381 * float(i) / 150);
        EXPECT_NEAR(heights().x, grown, 4) << i;
        EXPECT_NEAR(heights().y, std::min(254.f, grown), 4) << i;
        EXPECT_FALSE(i < 145 && (panel.blueFinal->IsActive() || panel.redFinal->IsActive())) << i;
    }
    EXPECT_EQ(heights(), glm::vec2(381, 254));
    EXPECT_TRUE(panel.blueFinal->IsActive() && panel.redFinal->IsActive());
    EXPECT_EQ(panel.blueScore->text, "90");
    EXPECT_EQ(panel.redScore->text, "40");
    sim::VersusGameConfig::TargetScore = target;
}

TEST_F(ModeTest, FruitFightResultsAreInTheTeamsOrder) {
    Begin(4);
    std::map<int32_t, std::string> crew; // by index in the team
    for (auto [entity, squad] : Frame().All<sim::SquadFlag>()) {
        if (squad->Flag % 2) continue;
        crew[squad->Index] = RoomData::GetData(entity)->Name;
        // The last player has the most points.
        Frame().Get<sim::KdaRecord>(entity).ResultData.VersusScore = squad->Index;
    }
    UIVersusResult::ShowEnd();
    auto row = crew.begin();
    for (const engine::Object* each : UIVersusResult::Find()->blueTeam->Children()) {
        if (!each->IsActive()) continue;
        ASSERT_NE(row, crew.end());
        EXPECT_EQ(each->GetBelow<VersusResultItem>()->name->text, (row++)->second);
    }
    EXPECT_EQ(row, crew.end());
}

} // namespace client
