#include <gtest/gtest.h>

#include <random>

#include "common/content.h"
#include "tests/content_folder.h"
#include "tools/server/match_rooms.h"
#include "tools/server/matchmaking.h"
#include "tools/server/prizes.h"
#include "tools/server/settlement.h"
#include "tools/server/team_rooms.h"

using namespace tools;

namespace tests {
namespace {

// Somebody was paid for what he hadn't done, and does something before that is found out.
class PaidTooMuch : public testing::Test {
  protected:
    static ServerTables Load() {
        common::SetContentFolder(SourceContentFolder);
        return ServerTables::Load();
    }
    Results Draw() {
        auto draw = [this](int32_t most) { return std::uniform_int_distribution<int32_t>(0, most)(Random); };
        Results results;
        for (int i = 1; i <= 20; ++i) results[i].TeamId = i, results[i].TotalHarmVal = 1;
        client::BattlePlayerResult& own = results[Who.Data.UserId];
        own.TeamId = 99, own.AvatarId = 1001;
        own.SelfRank = own.TeamRank = 1 + draw(20);
        own.KillNum = draw(6), own.PickNum = draw(9), own.Cure = draw(300), own.TotalHarmVal = 1;
        own.SurviveTime = draw(6000), own.WeaponHarm.W5Val = draw(1);
        return results;
    }
    client::BattlePlayerResult Nothing() const { // he has been there
        client::BattlePlayerResult own;
        own.Id = Who.Data.UserId, own.TeamId = 99, own.AvatarId = 1001, own.SelfRank = own.TeamRank = 21;
        own.TotalHarmVal = 1;
        return own;
    }
    // He opens each chest at once. The stars that brought them stand among his things: a captain's chest is worth as
    // much as four sailor's, and one of the deep as twelve.
    static constexpr int32_t Stars = 602201;
    static void Open(Profile& profile, int32_t stars = 0) {
        for (const int32_t chest : std::exchange(profile.Chests, {}))
            stars += 4 * (chest == 602201 ? 1 : chest == 602202 ? 4 : 12);
        auto had = std::ranges::find(profile.Items, Stars, &OwnedItem::ItemId);
        if (had == profile.Items.end()) had = profile.Items.insert(had, {Stars, 0});
        had->Count += stars;
    }
    Account After(Account account, const std::vector<Results>& battles) {
        for (const Results& each : battles) {
            Open(account.Data);
            Settle(All, Mode, account, each);
        }
        return account;
    }
    // He goes on in the same way: in the end all that he has reached has brought its prizes once.
    std::string Later(const Account& account, const std::vector<Results>& battles) {
        Account later = After(account, battles);
        Open(later.Data, std::exchange(later.Data.Result.ChestExp, 0));
        later.Data.Won.clear();
        std::ranges::sort(later.Data.Items, {}, &OwnedItem::ItemId);
        return common::ToJson(later.Data);
    }

    static constexpr int32_t Tick = 9000; // at which the battles are told of
    void FindOut(const MatchRoom& room, const Results& truth) {
        Referee::Verdict verdict;
        verdict.Results.push_back({true, "", Tick, {}});
        for (const auto& [id, result] : truth) {
            verdict.Results[0].Players.push_back(result);
            verdict.Results[0].Players.back().Id = id;
        }
        All.Audits.Judge(All, room, verdict);
    }

    PaidTooMuch() {
        All.Teams = std::make_shared<TeamRooms>(All, 0);
        All.Matches = std::make_shared<MatchRooms>(All, 0);
        All.Tickets = std::make_shared<Matchmaking>(All);
        BeginDay(All, Who);
        Who.PaidAt = All.Clock.Now();
    }

    std::mt19937 Random{1};
    Services All{{}, Load()};
    Account& Who = *All.Accounts.Resume("").Who;
    const GameMode& Mode = *All.Tables.ModeOf("battle_royale_single");
};

TEST_F(PaidTooMuch, KeepsWhatWasTrue) {
    for (int i = 0; i < 300; ++i) {
        SCOPED_TRACE(i);
        std::vector<Results> past(size_t(i % 12)), rest(30);
        for (std::vector<Results>* battles : {&past, &rest})
            for (Results& each : *battles) each = Draw();
        const Account before = After(Who, past);
        const Results told = Draw(), truth = Draw(), next = Draw(), nextTruth = Draw();

        const Account once = After(before, {told});
        Account account = once;
        SettleAnew(All, Mode, account, before, told, truth);
        ASSERT_EQ(Later(account, {}), Later(After(before, {truth}), {}));

        const Account twice = After(once, {next});
        account = twice;
        SettleAnew(All, Mode, account, before, told, truth);
        ASSERT_EQ(Later(account, rest), Later(After(before, {truth, next}), rest)) << "the next battle was as told";

        account = twice;
        SettleAnew(All, Mode, account, once, next, nextTruth);
        SettleAnew(All, Mode, account, before, told, truth);
        ASSERT_EQ(Later(account, rest), Later(After(before, {truth, nextTruth}), rest)) << "neither was";
    }
}

// Whoever lies in each battle has had once what one lie brings, and no more.
TEST_F(PaidTooMuch, WhoSpendsItAtOnceOwesIt) {
    Results lie = Draw(), truth = lie;
    client::BattlePlayerResult& told = lie[Who.Data.UserId];
    told.SelfRank = told.TeamRank = 1, told.KillNum = 15, told.PickNum = 20;
    truth[Who.Data.UserId] = Nothing();
    int32_t spent = 0, first = 0;
    Account honest = Who;
    for (int i = 0; i < 40; ++i) {
        const Account before = Who;
        Settle(All, Mode, Who, lie);
        spent += std::max(0, Who.Data.Gold);
        Who.Data.Gold = std::min(0, Who.Data.Gold);
        Open(Who.Data);
        if (i == 0) first = spent;
        SettleAnew(All, Mode, Who, before, lie, truth);
        honest = After(honest, {truth});
    }
    EXPECT_GT(first, 500);
    EXPECT_EQ(spent + Who.Data.Gold, honest.Data.Gold);
    EXPECT_LE(spent, first + honest.Data.Gold);
    Open(Who.Data);
    EXPECT_EQ(std::ranges::find(Who.Data.Items, Stars, &OwnedItem::ItemId)->Count, 16) << "one captain's chest";
    EXPECT_EQ(Who.Data.Result.ChestExp, -16);
}

// Whatever he does before he is found out, however many battles wait, and whichever is looked into first.
TEST_F(PaidTooMuch, NoLieBringsMoreThanTheTruth) {
    struct Payment {
        Account Before;
        Results Told, Truth;
    };
    auto draw = [this](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(Random); };
    for (int i = 0; i < 150; ++i) {
        SCOPED_TRACE(i);
        const bool isIdle = i % 2; // he keeps dear chests, and only lies
        if (isIdle) Who.Data.Chests = {602203, 602203, 602203};
        BeginDay(All, Who);
        Account liar = Who, honest = Who;
        int32_t spent = 0;
        std::vector<Payment> waiting;
        auto findOut = [&](size_t which) {
            const auto next = waiting.begin() + int64_t(which);
            const Payment found = std::move(*next);
            auto correct = [&](Account& each) { SettleAnew(All, Mode, each, found.Before, found.Told, found.Truth); };
            for (auto later = waiting.erase(next); later != waiting.end(); ++later) correct(later->Before);
            correct(liar);
        };
        for (int battle = 0; battle < 30; ++battle) {
            Results truth = Draw();
            const Results told = Draw();
            if (isIdle) truth[Who.Data.UserId] = Nothing();
            All.Clock.Skipped += int64_t(draw(100'000));
            waiting.push_back({{}, told, truth});
            Settle(All, Mode, liar, told, &waiting.back().Before);
            honest = After(honest, {truth});
            if (!isIdle) Open(liar.Data);
            spent += std::max(0, liar.Data.Gold);
            liar.Data.Gold = std::min(0, liar.Data.Gold);
            if (draw(4) == 0) { // another day, on which only yesterday's still wait
                while (!waiting.empty() && waiting.front().Before.TaskDay < liar.TaskDay) findOut(0);
                All.Clock.Skipped += 24 * 3'600'000;
                for (Account* each : {&liar, &honest}) BeginDay(All, *each);
            }
            while (!waiting.empty() && (waiting.size() > 4 || draw(2) == 0)) findOut(draw(waiting.size()));
        }
        while (!waiting.empty()) findOut(draw(waiting.size()));
        for (Account* each : {&liar, &honest}) Open(each->Data, std::exchange(each->Data.Result.ChestExp, 0));
        EXPECT_LE(spent + liar.Data.Gold, honest.Data.Gold);
        for (const auto& [list, score] : liar.Scores) EXPECT_LE(score, honest.Scores[list]) << list;
        EXPECT_EQ(liar.Data.TotalStars, honest.Data.TotalStars);
        EXPECT_EQ(liar.Data.Result.SeasonLevel, honest.Data.Result.SeasonLevel);
        for (const OwnedItem& item : liar.Data.Items) {
            auto his = std::ranges::find(honest.Data.Items, item.ItemId, &OwnedItem::ItemId);
            EXPECT_LE(item.Count, his == honest.Data.Items.end() ? 0 : his->Count) << item.ItemId;
        }
    }
}

// He has told lies of two battles, and bought something between them. Whichever is looked into first, the other counts
// for what it is.
TEST_F(PaidTooMuch, WhatWasBoughtStaysBought) {
    const int32_t user = Who.Data.UserId;
    std::vector<Results> rest(30);
    for (Results& each : rest) each = Draw();
    for (int i = 0; i < 100; ++i) {
        SCOPED_TRACE(i);
        Who.Data.Gold = 1000, Who.Data.HeroLevel = 1;
        Who.Data.Items = {{3, 100}};
        Account honest = Who;
        const Results truths[] = {Draw(), Draw()};
        const MatchRoom* rooms[2] = {};
        for (int battle = 0; battle < 2; ++battle) {
            All.Matches->Open(Mode, {{user, 0, {}}});
            MatchRoom& room = *All.Matches->All().back();
            rooms[battle] = &room;
            const Account before = Who;
            const Results told = Draw();
            Settle(All, Mode, Who, told);
            All.Audits.Add(room, {user, &Mode, {.IsOver = true}, told, 100, before, Tick});
            Settle(All, Mode, honest, truths[battle]);
            for (Account* each : {&Who, &honest}) ASSERT_EQ(RaiseLevel(All.Tables, each->Data, battle + 2), nullptr);
        }
        for (const int battle : {i % 2, 1 - i % 2}) FindOut(*rooms[battle], truths[battle]);
        EXPECT_EQ(Who.Data.HeroLevel, 3);
        EXPECT_LE(Who.Data.Gold, honest.Data.Gold);
        if (i % 2 == 1) {
            ASSERT_EQ(Later(Who, rest), Later(honest, rest));
        }
        All.Matches->Clear();
        Who = honest;
    }
    EXPECT_GT(All.Audits.Counts.Untrue, 150);
}

// Each day he says less of one battle and more of the next ones. What the referee finds first makes his shelf full in
// the others, which must give back what they have brought all the same.
TEST_F(PaidTooMuch, AFullShelfKeepsNoStars) {
    const int32_t user = Who.Data.UserId;
    Results best = Draw(), nothing = best;
    client::BattlePlayerResult& own = best[user];
    own.SelfRank = own.TeamRank = 1, own.KillNum = 4, own.PickNum = 20, own.Cure = 300, own.SurviveTime = 4000;
    nothing[user] = Nothing();
    Account honest = Who;
    const std::vector<std::pair<Results, Results>> battles = {{nothing, best}, {best, nothing}, {best, nothing},
                                                              {best, nothing}, {best, nothing}, {best, nothing}};
    const auto starsOf = [](const Account& account) {
        return std::ranges::find(account.Data.Items, Stars, &OwnedItem::ItemId)->Count + account.Data.Result.ChestExp;
    };
    for (int day = 0; day < 60; ++day) {
        std::vector<std::pair<const MatchRoom*, Results>> rooms;
        for (const auto& [told, truth] : battles) {
            All.Clock.Skipped += 200'000;
            All.Matches->Open(Mode, {{user, 0, {}}});
            MatchRoom& room = *All.Matches->All().back();
            Account before;
            Settle(All, Mode, Who, told, &before);
            All.Audits.Add(room, {user, &Mode, {.IsOver = true}, told, 100, before, Tick});
            Settle(All, Mode, honest, truth);
            Open(honest.Data);
            rooms.emplace_back(&room, truth);
        }
        for (size_t i = 0; i < rooms.size(); ++i) {
            const auto& [room, truth] = rooms[i == 0 ? 0 : rooms.size() - i];
            FindOut(*room, truth);
        }
        Open(Who.Data);
        All.Matches->Clear();
        All.Clock.Skipped += 24 * 3'600'000;
        for (Account* each : {&Who, &honest}) BeginDay(All, *each);
    }
    EXPECT_LE(starsOf(Who), starsOf(honest));
}

} // namespace
} // namespace tests
