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

class PaidByHisWord : public testing::Test {
  protected:
    static constexpr int32_t Tick = 9000; // at which the battles are told of

    PaidByHisWord() {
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
    void FindOut(const MatchRoom& room, const Results& truth) {
        Referee::Verdict verdict;
        verdict.Results.push_back({true, "", Tick, {}});
        for (const auto& [id, result] : truth) verdict.Results[0].Players.push_back(result);
        All.Audits->Judge(All, room, &verdict);
    }
    static std::string WonBy(const Account& account) {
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

// Five battles wait for the referee, who sees them in any order; and some weren't as he said.
TEST_F(PaidByHisWord, HasWhatWasTrueInTheEnd) {
    for (int run = 0; run < 240; ++run) {
        SCOPED_TRACE(run);
        const int lies = run % 6;
        Account& who = *All.Accounts.Resume("").Who;
        const int32_t user = who.Data.UserId;
        for (int past = Draw(12); past > 0; --past) Settle(All, {&Mode, Battle(user)}, who);
        Account honest = who;
        std::vector<std::pair<const MatchRoom*, Results>> rooms;
        for (int battle = 0; battle < 5; ++battle) {
            const Results truth = Battle(user);
            All.Matches->Open(Mode, {{user, 0, {}}});
            const MatchRoom& room = *All.Matches->All().back();
            const bool isTrue = battle < 5 - lies;
            All.Audits->Pay(All, who, {{&Mode, isTrue ? truth : Battle(user)}, &room, Tick}, [](auto) {});
            Reward(All, {&Mode, truth}, honest);
            who.Data.Gold -= 30, ++who.Data.HeroLevel; // what he buys after a lie goes with it
            if (isTrue) honest.Data.Gold -= 30, ++honest.Data.HeroLevel;
            All.Audits->Give(who, [](Profile& profile) { profile.Gold += 200; });
            honest.Data.Gold += 200;
            rooms.emplace_back(&room, truth);
        }
        std::ranges::shuffle(rooms, std::mt19937(uint32_t(run)));
        for (const auto& [room, truth] : rooms) {
            EXPECT_TRUE(All.Audits->IsUnsure(user));
            FindOut(*room, truth);
        }
        EXPECT_FALSE(All.Audits->IsUnsure(user));
        ASSERT_EQ(WonBy(who), WonBy(honest));
        All.Matches->Clear();
    }
    EXPECT_GT(All.Audits->Counts.Untrue, 300);
}

// Whose game was gone hasn't told how it ended for him: nothing is taken back from him, whatever he has bought since.
TEST_F(PaidByHisWord, WhoIsGoneIsPaidOnce) {
    for (const bool isSeen : {true, false}) {
        SCOPED_TRACE(isSeen);
        Account& who = *All.Accounts.Resume("").Who;
        const int32_t user = who.Data.UserId;
        const Results told = Battle(user), truth = Battle(user);
        Account honest = who;
        All.Matches->Open(Mode, {{user, 0, {}}});
        const MatchRoom& room = *All.Matches->All().back();
        int paid = 0;
        All.Audits->Pay(All, who, {{&Mode, told}, &room, Tick, false, true}, [&](auto) { ++paid; });
        EXPECT_EQ(paid, 0);
        EXPECT_TRUE(room.IsLookedInto());
        for (Account* each : {&who, &honest}) each->Data.Gold -= 30, ++each->Data.HeroLevel;
        if (isSeen) FindOut(room, truth);
        All.Matches->Clear(); // the server ends
        EXPECT_EQ(paid, 1);
        Reward(All, {&Mode, isSeen ? truth : told}, honest);
        EXPECT_EQ(WonBy(who), WonBy(honest));
    }
}

} // namespace
} // namespace tests
