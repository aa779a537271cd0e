#include <gtest/gtest.h>

#include <random>

#include "common/content.h"
#include "server/battles/match_rooms.h"
#include "server/battles/matchmaking.h"
#include "server/battles/team_rooms.h"
#include "server/prizes/prizes.h"
#include "server/prizes/settlement.h"
#include "tests/content_folder.h"

using namespace server;

namespace tests {
namespace {

class RewardAudits : public testing::Test {
  protected:
    static constexpr int32_t Tick = 9000; // whose results are reported

    RewardAudits() {
        All.Teams = std::make_shared<TeamRooms>(All, 0);
        All.Matches = std::make_shared<MatchRooms>(All, 0);
        All.Tickets = std::make_shared<Matchmaking>(All);
    }
    static ServerTables Load() {
        common::SetContentFolder(SourceContentFolder);
        return ServerTables::Load();
    }
    int32_t Draw(int32_t most) { return std::uniform_int_distribution<int32_t>(0, most)(m_random); }
    Results Battle(int32_t user) {
        Results results;
        for (int i = 1; i <= 20; ++i) results[i].Id = i, results[i].TeamId = i, results[i].TotalHarmVal = 1;
        wire::BattlePlayerResult& own = results[user];
        own.Id = user, own.TeamId = 99, own.AvatarId = 1001;
        own.SelfRank = own.TeamRank = 1 + Draw(20);
        own.KillNum = Draw(6), own.PickNum = Draw(9), own.Cure = Draw(300), own.TotalHarmVal = 1;
        own.SurviveTime = Draw(6000), own.WeaponHarm.W5Val = Draw(1);
        return results;
    }
    void Verify(const MatchRoom& room, const Results& truth) {
        Referee::Verdict verdict;
        verdict.Results.push_back({true, "", Tick, {}});
        for (const auto& [id, result] : truth) verdict.Results[0].Players.push_back(result);
        All.Audits->Judge(All, room, &verdict);
    }
    static std::string Progress(const Account& account) {
        Profile profile = account.Data;
        profile.Won.clear();
        std::ranges::sort(profile.Items, {}, &OwnedItem::ItemId);
        return common::ToJson(profile) + common::ToJson(account.Scores) +
               std::to_string(account.PassExp + account.BotStrength);
    }

    Services All{{}, Load()};
    const GameMode& Mode = *All.Tables.ModeOf("battle_royale_single");

  private:
    std::mt19937 m_random{7};
};

// The referee verifies five battles in random order, and some reported results were false.
TEST_F(RewardAudits, CorrectFalseResultsInAnyOrder) {
    for (int run = 0; run < 240; ++run) {
        SCOPED_TRACE(run);
        const int falseResults = run % 6;
        Account& account = *All.Accounts.Resume("").Who;
        const int32_t user = account.Data.UserId;
        for (int past = Draw(12); past > 0; --past) Settle(All, {&Mode, Battle(user)}, account);
        Account honest = account;
        std::vector<std::pair<const MatchRoom*, Results>> rooms;
        for (int battle = 0; battle < 5; ++battle) {
            const Results truth = Battle(user);
            All.Matches->Open(Mode, {{user, 0, {}}});
            const MatchRoom& room = *All.Matches->All().back();
            const bool isTrue = battle < 5 - falseResults;
            All.Audits->Pay(All, account, {{&Mode, isTrue ? truth : Battle(user)}, &room, Tick}, [](auto) {});
            Reward(All, {&Mode, truth}, honest);
            account.Data.Gold -= 30, ++account.Data.HeroLevel; // purchases after a false result are taken back with it
            if (isTrue) honest.Data.Gold -= 30, ++honest.Data.HeroLevel;
            All.Audits->Give(account, [](Profile& profile) { profile.Gold += 200; });
            honest.Data.Gold += 200;
            rooms.emplace_back(&room, truth);
        }
        std::ranges::shuffle(rooms, std::mt19937(uint32_t(run)));
        for (const auto& [room, truth] : rooms) {
            EXPECT_TRUE(All.Audits->IsUnsure(user));
            Verify(*room, truth);
        }
        EXPECT_FALSE(All.Audits->IsUnsure(user));
        ASSERT_EQ(Progress(account), Progress(honest));
        All.Matches->Clear();
    }
    EXPECT_GT(All.Audits->Counts.Untrue, 300);
}

// The result of a disconnected client isn't complete: its player is paid only once, and keeps what was bought
// meanwhile.
TEST_F(RewardAudits, PayDisconnectedPlayersOnce) {
    for (const bool isVerified : {true, false}) {
        SCOPED_TRACE(isVerified);
        Account& account = *All.Accounts.Resume("").Who;
        const int32_t user = account.Data.UserId;
        const Results reported = Battle(user), truth = Battle(user);
        Account honest = account;
        All.Matches->Open(Mode, {{user, 0, {}}});
        const MatchRoom& room = *All.Matches->All().back();
        int paid = 0;
        All.Audits->Pay(All, account, {{&Mode, reported}, &room, Tick, false, true}, [&](auto) { ++paid; });
        EXPECT_EQ(paid, 0);
        EXPECT_TRUE(room.IsLookedInto());
        for (Account* each : {&account, &honest}) each->Data.Gold -= 30, ++each->Data.HeroLevel;
        if (isVerified) Verify(room, truth);
        All.Matches->Clear(); // as when the server ends
        EXPECT_EQ(paid, 1);
        Reward(All, {&Mode, isVerified ? truth : reported}, honest);
        EXPECT_EQ(Progress(account), Progress(honest));
    }
}

} // namespace
} // namespace tests
