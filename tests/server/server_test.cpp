#include <gtest/gtest.h>
#include <httplib.h>

#include <atomic>
#include <deque>
#include <filesystem>
#include <fstream>
#include <future>
#include <set>
#include <span>
#include <thread>

#include "common/content.h"
#include "server/accounts/passwords.h"
#include "server/battles/matchmaking.h"
#include "server/battles/session_check.h"
#include "server/game_server.h"
#include "server/prizes/prizes.h"
#include "server/prizes/settlement.h"
#include "server/prizes/task_progress.h"
#include "sim/commands/all.h"
#include "sim/model/command_setup.h"
#include "sim/model/runtime_player.h"
#include "tests/client/net/friend.h"
#include "tests/content_folder.h"
#include "tests/server/restart.h"
#include "wire/room_players.h"

using namespace client;
using namespace wire;
using namespace server;

namespace tests {
namespace {

// The team of each ticket's players, as "0 1"; "-": the ticket doesn't fit.
std::string Deal(int teamSize, int count, bool hasSides, const std::vector<int>& sizes) {
    GameMode mode;
    mode.TeamSize = teamSize;
    mode.PlayerCount = count;
    mode.ModuleType = hasSides ? "Fruit" : "";
    BattleGroup group(mode);
    std::deque<Ticket> tickets;
    std::vector<bool> areIn;
    for (int64_t id = 0; const int size : sizes) {
        tickets.emplace_back();
        for (int i = 0; i < size; ++i) tickets.back().Players.push_back({++id, {}});
        areIn.push_back(group.Add(tickets.back()));
    }
    const std::vector<Seat> seats = group.Deal();
    std::map<int, int> filled;
    for (const Seat& seat : seats) ++filled[seat.Team];
    for (auto [team, players] : filled) EXPECT_EQ(players, teamSize) << team;
    std::string text;
    for (size_t i = 0; i < tickets.size(); ++i) {
        std::set<int> teams;
        for (const MatchPlayer& player : tickets[i].Players)
            for (const Seat& seat : seats)
                if (seat.User == player.Id) teams.insert(seat.Team);
        EXPECT_EQ(teams.size(), areIn[i]);
        text += (i > 0 ? " " : "") + (areIn[i] ? std::to_string(*teams.begin()) : "-");
    }
    return text;
}

TEST(Matchmaker, KeepsFriendsTogether) {
    EXPECT_EQ(Deal(1, 4, false, {1, 1}), "0 1");
    EXPECT_EQ(Deal(3, 6, false, {1, 3, 2}), "1 0 1");      // single players fill the teams up
    EXPECT_EQ(Deal(5, 10, true, {3, 1, 2}), "0 1 1");      // humans are spread evenly over the sides
    EXPECT_EQ(Deal(3, 6, false, {2, 2, 2, 1}), "0 1 - 0"); // no team has two places left: the ticket waits
}

TEST(SignIn, WrongPasswordsFromElsewhereDontLockAUserOut) {
    common::SetContentFolder(TestContentFolder);
    Services services({}, ServerTables::Load());
    common::SetContentFolder(SourceContentFolder);
    const std::string phone(32, 'p'), other(32, 'o');
    auto signIn = [&](bool isLogin, const char* hash, const char* from, const std::string& on = "",
                      const std::string& name = "Ann") {
        return services.Accounts.SignInWithPassword(isLogin, name, "salt", hash, {from, on}).Account != nullptr;
    };
    EXPECT_TRUE(signIn(false, "right", "1.1.1.1", phone));
    for (int i = 0; i < 1000; ++i) EXPECT_FALSE(signIn(true, "wrong", "2.2.2.2", "", "Bob " + std::to_string(i)));
    for (int i = 0; i < 9; ++i) EXPECT_FALSE(signIn(true, "wrong", "2.2.2.2"));
    EXPECT_TRUE(signIn(true, "right", "2.2.2.2")) << "wrong passwords for other names don't count";
    EXPECT_FALSE(signIn(true, "wrong", "2.2.2.2") || signIn(true, "right", "2.2.2.2")) << "rate limited";
    EXPECT_TRUE(signIn(true, "right", "1.1.1.1"));
    EXPECT_TRUE(signIn(true, "right", "2.2.2.2", phone)) << "a known device has a limit of its own";
    for (int i = 0; i < 10; ++i) EXPECT_FALSE(signIn(true, "wrong", "3.3.3.3", phone));
    EXPECT_FALSE(signIn(true, "right", "3.3.3.3", phone)) << "which counts wrong passwords on it";
    EXPECT_FALSE(signIn(true, "right", "2.2.2.2", other));
    services.Clock.Skipped += 60'000;
    EXPECT_TRUE(signIn(true, "right", "2.2.2.2"));
}

// Signs in by password and returns the player's id; 0: refused.
int32_t SignIn(httplib::Client& http, bool isLogin, const std::string& name, const std::string& password,
               const char* from = "") {
    const std::string body = std::string(R"({"isLogin":)") + (isLogin ? "true" : "false") + R"(,"username":")" + name +
                             R"(","password":")" + password + "\"}";
    auto answer = http.Post("/auth/password", {{"X-Forwarded-For", from}}, body, "application/json");
    return answer->status == 200 ? common::FromJson<tests::SignedIn>(answer->body).PlayerId : 0;
}

// Only the last address in X-Forwarded-For is the proxy's; the client may have sent the others.
TEST(SignIn, BehindAProxyLimitsApplyPerClientAddress) {
    GameServer server({.IsBehindProxy = true, .ExemptsLocalhost = false});
    server.Start();
    httplib::Client http("127.0.0.1", server.Port());
    auto signIn = [&](bool isLogin, const std::string& password, const char* from) {
        return SignIn(http, isLogin, "Ann", password, from) != 0;
    };
    EXPECT_TRUE(signIn(false, "right one", "1.1.1.1"));
    for (int i = 0; i < 2; ++i)
        for (const char* from : {"2.2.2.2", "1.1.1.1, 2.2.2.2", "3.3.3.3,2.2.2.2", "2.2.2.2", "::ffff:2.2.2.2"})
            EXPECT_FALSE(signIn(true, "wrongone", from));
    EXPECT_FALSE(signIn(true, "right one", "1.1.1.1, 2.2.2.2")) << "rate limited";
    EXPECT_TRUE(signIn(true, "right one", "2.2.2.2, 1.1.1.1"));
    auto info = http.Get("/lobby/server/info/get", {{"Host", "play.example"}});
    EXPECT_NE(info->body.find("https://play.example"), std::string::npos) << info->body;
}

// The client repeats a sign-up whose answer got lost.
TEST(SignIn, ARepeatedSignUpReturnsTheSameAccount) {
    GameServer server(ServerOptions{});
    server.Start();
    auto signUp = [&](const char* password, char phone) {
        httplib::Client http("127.0.0.1", server.Port()); // a connection of its own, for parallel requests
        const std::string body = std::string(R"({"isLogin":false,"username":"Ann","password":")") + password +
                                 R"(","phone":")" + std::string(32, phone) + "\"}";
        auto answer = http.Post("/auth/password", body, "application/json");
        return answer->status == 200 ? common::FromJson<tests::SignedIn>(answer->body).PlayerId : 0;
    };
    auto first = std::async(std::launch::async, signUp, "catlover9", 'a'); // repeated before it is answered
    const int32_t ann = signUp("catlover9", 'a');
    ASSERT_NE(ann, 0);
    EXPECT_EQ(first.get(), ann);
    EXPECT_EQ(signUp("catlover9", 'a'), ann);
    EXPECT_EQ(signUp("doglover9", 'a'), 0);
    EXPECT_EQ(signUp("catlover9", 'b'), 0) << "on another phone the name is taken";
}

// Phone keyboards append spaces to suggested words, and capitalize them.
TEST(SignIn, IgnoresCaseAndSurroundingSpacesOfNames) {
    GameServer server(ServerOptions{});
    server.Start();
    httplib::Client http("127.0.0.1", server.Port());
    const int32_t ann = SignIn(http, false, "\u00A0Ann\u200B ", "catlover9");
    ASSERT_NE(ann, 0);
    for (const char* name : {"Ann", "ann ", " ANN", "\u3000A\u200Bnn\\n"}) {
        EXPECT_EQ(SignIn(http, true, name, "catlover9"), ann) << name;
        EXPECT_EQ(SignIn(http, false, name, "catlover9"), 0) << name;
    }
    const std::string answer = http.Post("/auth/password", R"({"username":"Ann","password":"catlover9"})", "")->body;
    const std::string token = common::FromJson<tests::SignedIn>(answer).AccessToken;
    http.Post("/v1/client/lobby/profile", {{"user-token", token}}, R"({"userName":"Annika "})", "");
    for (const char* name : {"Ann", "annika"}) EXPECT_EQ(SignIn(http, true, name, "catlover9"), ann) << name;
    EXPECT_EQ(SignIn(http, false, "Ann", "catlover9"), 0)
        << "both the sign-in name and the new name belong to this account";
}

TEST(SignIn, RefusesOnlyShortAndCommonPasswords) {
    for (const char* good : {"catlover9", "mamapapa", "15.03.1998", "m4rkus", "солнце", "my secret", "Hallo123"})
        EXPECT_TRUE(IsValidPassword(good)) << good;
    EXPECT_TRUE(IsValidPassword(std::string(64, 'x')));
    for (const char* bad : {"", "short", "солнц", "123456", "Password", "QWERTY123", "Пароль"})
        EXPECT_FALSE(IsValidPassword(bad)) << bad;
    EXPECT_FALSE(IsValidPassword(std::string(65, 'x')));
}

// Thousands of players may share an address with a client that floods the server.
TEST(SignIn, AFloodDoesntBlockPlayersAtTheSameAddress) {
    GameServer server({.IsBehindProxy = true, .ExemptsLocalhost = false});
    server.Start();
    httplib::Client http("127.0.0.1", server.Port());
    auto ask = [&](const std::string& token) {
        auto answer =
            http.Post("/v1/client/lobby/profile", {{"Authorization", "Bearer " + token}}, "{}", "application/json");
        return answer ? answer->status : 0;
    };
    const auto signIn = [&] {
        return common::FromJson<tests::SignedIn>(http.Post("/auth/anonymous", "{}", "application/json")->body);
    };
    const tests::SignedIn player = signIn(), guest = signIn();
    server.Admin(R"({"Act": "battle", "Rank": 1, "Kills": 9, "Ms": 90000, "User": )" + std::to_string(player.PlayerId) +
                 "}");
    for (const tests::SignedIn& each : {player, guest}) EXPECT_EQ(ask(each.AccessToken), 200);
    for (int i = 0; i < 1100; ++i) {
        http.Post("/report", std::to_string(9'000'000 + i), "application/json");
        http.Post("/analytics", std::to_string(8'000'000 + i), "application/json");
    }
    for (const char* first : {"9000000", "8000000"})
        EXPECT_NE(server.State().find(first), std::string::npos) << "the latest reports displace the others";
    auto write = [&] {
        return http.Post("/v1/client/account/feedback", {{"Authorization", "Bearer " + player.AccessToken}},
                         R"({"text":"Nice game"})", "application/json");
    };
    write();
    EXPECT_NE(server.State().find("Nice game"), std::string::npos) << "crash reports use up the limit of feedback";
    int texts = 1;
    while (texts < 200 && write()->body.find("Not so fast") == std::string::npos) ++texts;
    EXPECT_LT(texts, 200) << "nothing is refused, though only the latest are kept";
    while (http.Post("/auth/nothing", "", "text/plain")->status != 429) {
    }
    int refused = 0;                               // requests with an unknown token, which share the flood's limit
    for (int i = 0; i < 50 && refused == 0; ++i) { // repeated, as the limit refills all the time
        while (http.Get("/nothing")->status != 429) {
        }
        refused += ask("unknown") == 429;
        for (const tests::SignedIn& each : {player, guest}) EXPECT_EQ(ask(each.AccessToken), 200);
    }
    EXPECT_EQ(refused, 1);
    auto comeAgain = [&](const std::string& session) {
        while (http.Post("/auth/nothing", "", "text/plain")->status != 429) {
        }
        return http.Post("/auth/anonymous", R"({"sessionToken":")" + session + "\"}", "application/json")->status;
    };
    EXPECT_EQ(comeAgain(player.SessionToken), 200);
    EXPECT_EQ(comeAgain(guest.SessionToken), 200);
    int tries = 0;
    while (tries < 50 && comeAgain("unknown") != 429) ++tries; // repeated, as the limit refills all the time
    EXPECT_LT(tries, 50);
}

TEST(SessionCheck, RejectsForgedCommandsAndJoinData) {
    using namespace lockstep;
    GameMode mode;
    mode.TeamSize = 2;
    mode.PlayerCount = 21;
    SessionCheck check(mode);
    CommandFactories factories;
    factories.Add(std::make_unique<SimDebugCommand>());
    factories.Add(std::make_unique<GroupedCommand>(&factories));
    sim::CommandFactorySetup::AddCommandFactoriesUser(factories);
    auto isHonest = [&](CommandBase& command) {
        CommandBase* const commands[] = {&command};
        return check.IsHonest(7, {TickInputFlags::Command, {}, factories.Encode(commands)});
    };
    sim::CommandAttack attack;
    sim::CommandRebirth rebirth;
    sim::CommandTest test;
    sim::CommandMatchEnd end;
    sim::CommandSyncPlayers players;
    players.TimeStamp = 1;
    sim::CommandMsg emote;
    EXPECT_TRUE(isHonest(attack) && isHonest(emote));
    emote.Type = 1;
    emote.Value = 8009;
    EXPECT_FALSE(isHonest(emote)) << "an effect that shakes all players' cameras";
    for (CommandBase* each : std::initializer_list<CommandBase*>{&rebirth, &test, &end, &players})
        EXPECT_FALSE(isHonest(*each)) << each->TypeId();
    const wire::MatchRoomPacket room;
    check.Sent(room);
    players.TimeStamp = room.Time;
    sim::PlayerData::Encode(wire::RoomPlayers(room, mode.TeamSize), players.Data);
    EXPECT_TRUE(isHonest(players));
    wire::MatchRoomPacket last = room; // as after removing a player who hasn't joined
    last.Time = room.Time + 1;
    check.Sent(last);
    check.IsPlaying = true;
    end.TimeStamp = room.Time;
    EXPECT_FALSE(isHonest(end)) << "an outdated list of players";
    end.TimeStamp = last.Time;
    EXPECT_TRUE(isHonest(end));
    for (int i = 0; i < 1000; ++i) // clients repeat a command until a tick has room for it
        ASSERT_TRUE(isHonest(players));

    auto joins = [&](sim::RuntimePlayer data, size_t tail) {
        auto bytes = sim::RuntimePlayer::ToByteArray(data);
        bytes.resize(bytes.size() + tail);
        return check.IsHonest(7, {TickInputFlags::None, {}, std::move(bytes)});
    };
    EXPECT_TRUE(joins({7, 0, 2, 21}, 0));
    EXPECT_FALSE(joins({7, 0, 2, 21}, 1) || joins({8, 0, 2, 21}, 0) || joins({7, 7, 2, 21}, 0));
}

// Players who leave alive get the rank that they would have if they fell then; in modes with respawns the last one.
TEST(Settlement, PlayersWhoLeaveEarlyGetARank) {
    GameMode life, bounty;
    life.ModuleType = "Season";
    bounty.ModuleType = "Reward";
    bounty.PlayerCount = 12;
    auto placeOf = [](const GameMode& mode, int32_t rank, bool hasLeft) {
        Results results;
        for (int i = 1; i <= 12; ++i) {
            results[i].TeamId = i;
            results[i].TeamRank = i > 5 ? i : 0;
        }
        results[1].SelfRank = results[1].TeamRank = rank;
        SetRank(mode, results, 1, hasLeft);
        return results[1].TeamRank;
    };
    EXPECT_EQ(placeOf(life, 0, true), 5);
    EXPECT_EQ(placeOf(life, 0, false), 5);
    EXPECT_EQ(placeOf(life, 9, true), 9);
    EXPECT_EQ(placeOf(bounty, 1, true), 12);
    EXPECT_EQ(placeOf(bounty, 1, false), 1) << "a lost connection isn't leaving";
}

TEST(Settlement, FillsChestsAndTasks) {
    common::SetContentFolder(TestContentFolder);
    Services services({}, ServerTables::Load());
    common::SetContentFolder(SourceContentFolder);
    Account& account = *services.Accounts.ResumeSession("").Account;
    std::map<int32_t, BattlePlayerResult> results;
    for (int i = 0; i < 4; ++i) results[i].TeamId = results[i].SelfRank = i + 1;
    BattlePlayerResult& own = results[account.Data.UserId];
    own.TeamId = own.SelfRank = own.TeamRank = 1;
    own.KillNum = 2;
    own.SurviveTime = 30'000;
    own.PickNum = 200;
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    SettlePlayerPacket first = Settle(services, {&mode, results}, account),
                       second = Settle(services, {&mode, results}, account);
    EXPECT_TRUE(first.GainedCrateIds.empty());
    EXPECT_EQ(first.Gold, first.Score + 3 * 20 + 40) << "a coin for each point, more for stars and time";
    EXPECT_EQ(second.GainedCrateIds, std::vector<int32_t>{7});
    EXPECT_EQ(account.Data.Result.ChestExp, 2);
    EXPECT_EQ(second.MissionChangeData[1].ChangeValue, 1) << "a task of 3 with 2 done";
    EXPECT_EQ(account.Data.Gold, first.Gold + second.Gold);
    account.Data.Chests.assign(50, 7);
    EXPECT_FALSE(Settle(services, {&mode, results}, account).GainedCrateIds.empty())
        << "the number of unopened chests isn't limited";
}

TEST(Settlement, EachDaysFirstBattleIsRanked) {
    Services services({}, ServerTables::Load());
    Account& account = *services.Accounts.ResumeSession("").Account;
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    Results results;
    results[account.Data.UserId].KillNum = results[account.Data.UserId].TeamRank = 1;
    for (int day = 0; day < 2; ++day, services.Clock.Skipped += 24 * 3'600'000) {
        Settle(services, {&mode, results}, account);
        ASSERT_EQ(account.Scores.size(), 1u);
        EXPECT_EQ(services.Rankings.Best(services.Accounts, account.Scores.begin()->first, account.TaskDay).size(), 1u)
            << day;
    }
}

TEST(Settlement, RankingsGoOnAfterTheClockWasAhead) {
    Services services({}, ServerTables::Load());
    Account &ann = *services.Accounts.ResumeSession("").Account, &ben = *services.Accounts.ResumeSession("").Account;
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    Results results;
    for (const Account* each : {&ann, &ben})
        results[each->Data.UserId].KillNum = results[each->Data.UserId].TeamRank = 1;
    services.Clock.Skipped = 24 * 3'600'000;
    Settle(services, {&mode, results}, ann);
    services.Clock.Skipped = 0;
    Settle(services, {&mode, results}, ben);
    ASSERT_EQ(ben.Scores.size(), 1u);
    for (int start = 0; start < 2; ++start) {
        const auto best = services.Rankings.Best(services.Accounts, ben.Scores.begin()->first, ben.TaskDay);
        EXPECT_EQ(best, std::vector<const Account*>{&ben});
        services.Rankings = {};
        services.Rankings.Read(services.Accounts, services.Today());
    }
}

// Uses the game's own tables.
class Prizes : public testing::Test {
  protected:
    Prizes() {
        BeginDay(All, Who);
        BeginSeason(All, Who);
    }
    static ServerTables Load() {
        common::SetContentFolder(SourceContentFolder);
        return ServerTables::Load();
    }
    int32_t CountOf(int32_t item) const {
        for (const OwnedItem& owned : Me.Items)
            if (owned.ItemId == item) return owned.Count;
        return 0;
    }
    static constexpr int32_t Energy = 3, GildedPistol = 1201;
    Services All{{}, Load()};
    Account& Who = *All.Accounts.ResumeSession("").Account;
    Profile& Me = Who.Data;
};

TEST_F(Prizes, ATaskPaysOnceADay) {
    std::map<int32_t, BattlePlayerResult> results;
    results[Me.UserId].SelfRank = 99; // the last rank pays almost nothing
    const GameMode& mode = *All.Tables.ModeOf("battle_royale_single");
    auto battles = [&](int count) { // the coins of tasks, without those of the battles
        int32_t gold = -Me.Gold;
        for (; count > 0; --count) gold -= Settle(All, {&mode, results}, Who).Gold;
        return gold + Me.Gold;
    };
    EXPECT_EQ(battles(1), 300) << "the first battle completes a task and a stage";
    EXPECT_EQ(battles(1), 0);
    EXPECT_EQ(Me.Result.TaskList[0].Progress, 2);
    EXPECT_EQ(battles(1), 100) << "three battles played";
    EXPECT_EQ(CountOf(Energy), 10);
    EXPECT_EQ(battles(1), 0);
    All.Clock.Skipped += 24 * 3'600'000;
    BeginDay(All, Who);
    EXPECT_EQ(Me.Result.TaskList[0].Progress, 0);
}

TEST_F(Prizes, CompletedDailyTasksAreReplacedOnceADay) {
    const TaskCounts all{{"Task_Play", 3}, {"Task_Kill", 5}, {"Task_Loot", 15}, {"Task_Heal", 600}};
    const TaskCounts other{{"Task_Harm", 5000}, {"Task_Pistol", 500}, {"Task_Throw", 5}, {"Task_Live", 600}};
    Count(All.Tables, Me, {all[0], all[1], all[2]});
    EXPECT_FALSE(RefreshDailyTasks(All.Tables, Me)) << "one task isn't completed";
    Count(All.Tables, Me, all);
    EXPECT_TRUE(RefreshDailyTasks(All.Tables, Me));
    const int32_t gold = Me.Gold;
    Count(All.Tables, Me, all);
    EXPECT_EQ(Me.Gold, gold) << "these tasks have been replaced";
    Count(All.Tables, Me, other);
    EXPECT_GT(Me.Gold, gold);
    EXPECT_FALSE(RefreshDailyTasks(All.Tables, Me)) << "only once a day";
    All.Clock.Skipped += 24 * 3'600'000;
    BeginDay(All, Who);
    Count(All.Tables, Me, {{"Task_Top3", 1}, {"Task_Rifle", 2}, {"Task_Team", 2}, {"Task_Play", 3}});
    ServerTables strict = All.Tables;
    strict.DailyCanRefresh = false;
    EXPECT_FALSE(RefreshDailyTasks(strict, Me)) << "switched off in the table";
    EXPECT_TRUE(RefreshDailyTasks(All.Tables, Me));
}

// The key of a task's text determines what counts. Achievements are never reset.
TEST_F(Prizes, BattleResultsCountForTasksAndAchievements) {
    BattlePlayerResult own;
    own.KillNum = 4;
    own.PickNum = 7;
    own.Cure = 250;
    own.WeaponHarm.W5Val = 30;
    own.KillEliteNpcNum = 1;
    const GameMode& alone = *All.Tables.ModeOf("battle_royale_single");
    const GameMode& fruit = *All.Tables.ModeOf("fruit_team");
    auto progress = [&](int32_t id) {
        for (const TaskProgress& task : Me.Result.TaskList)
            if (task.Id == id) return task.Progress;
        return -1;
    };
    Count(All.Tables, Me, TaskCountsOf(alone, own, 1));
    Count(All.Tables, Me, TaskCountsOf(fruit, own, 2));
    EXPECT_EQ(progress(2), 5) << "limited to the task's number";
    EXPECT_EQ(progress(3), 14) << "fruit counts as loot";
    EXPECT_EQ(progress(31), 7);
    EXPECT_EQ(progress(4), 500);
    EXPECT_EQ(progress(11), 1);
    EXPECT_EQ(progress(13), 1) << "one of the two battles was in a team";
    EXPECT_EQ(Me.Achievements[0].Progress, 8);
    const int32_t gold = Me.Gold;
    Count(All.Tables, Me, {{"Achievement_Kills", 42}});
    EXPECT_EQ(Me.Gold, gold + 100) << "40 achievement points; the first reward needs 30";

    EXPECT_EQ(FirstBattleOf(Me, 1002)[1].second, 0);
    EXPECT_EQ(FirstBattleOf(Me, 1003)[1].second, 1) << "the first battle with a second hero";
    EXPECT_TRUE(FirstBattleOf(Me, 1003).empty());

    Me.Result.TaskList.pop_back(); // as if the table had fewer tasks before
    RenewTasks(All.Tables, Me, "Daily");
    EXPECT_EQ(progress(2), -1) << "the next day has other tasks";
    EXPECT_EQ(progress(5), 0);
    EXPECT_EQ(progress(11), 1);
    EXPECT_EQ(progress(31), 0);
}

TEST_F(Prizes, LevelsOfTheSeasonBringTheirPrizes) {
    AddSeasonExp(All.Tables, Me, 99);
    EXPECT_EQ(Me.Result.SeasonLevel, 1);
    AddSeasonExp(All.Tables, Me, 102);
    EXPECT_EQ(Me.Result.SeasonLevel, 3);
    EXPECT_EQ(Me.SeasonExp, 1);
    EXPECT_EQ(CountOf(Energy), 20) << "the reward of the second level";
    EXPECT_TRUE(AddSeasonExp(All.Tables, Me, 1'000'000));
    EXPECT_EQ(Me.Result.SeasonLevel, All.Tables.LevelList.back().Level);
    EXPECT_EQ(Me.SeasonExp, All.Tables.LevelList.back().TopExp);
    EXPECT_FALSE(AddSeasonExp(All.Tables, Me, 100)) << "the last level is reached";
    EXPECT_FALSE(Me.Chests.empty());
}

TEST_F(Prizes, ThePassBringsASecondPrizeForEachLevel) {
    constexpr int32_t Diamonds = 2, Pass = 6;
    AddSeasonExp(All.Tables, Me, 100);
    EXPECT_FALSE(BuySeasonLevels(All.Tables, Me, 3)) << "no diamonds";
    const int32_t gold = Me.Gold;
    Give(All.Tables, Me, Pass, 1);
    EXPECT_EQ(Me.Gold, gold + 100) << "the pass's reward for the first level";
    EXPECT_EQ(CountOf(4), 5) << "the pass's reward for the second level";
    Give(All.Tables, Me, Diamonds, 10);
    EXPECT_FALSE(BuySeasonLevels(All.Tables, Me, 4)) << "10 diamonds are too few for two levels";
    EXPECT_FALSE(BuySeasonLevels(All.Tables, Me, 2)) << "this level is reached already";
    EXPECT_TRUE(BuySeasonLevels(All.Tables, Me, 3));
    EXPECT_EQ(Me.Result.SeasonLevel, 3);
    EXPECT_EQ(CountOf(Diamonds), 5 + 10) << "both rewards of the third level";
    Me.SeasonStart = 0; // stored before seasons had an end
    Who.OtherSeason = {};
    Me.Result.TaskList.resize(3);
    BeginDay(All, Who);
    BeginSeason(All, Who);
    EXPECT_EQ(Me.Result.SeasonLevel, 3);
    EXPECT_EQ(Me.Result.TaskList.size(), All.Tables.Tasks.size() - 12) << "7 daily and 5 season tasks have to wait";
    for (const int32_t passes : {1, 1, 0}) { // a pass without an end is valid for one more season
        EXPECT_EQ(CountOf(Pass), passes);
        All.Clock.Skipped += (All.Tables.EndTime - All.Tables.StartTime) * 1000;
        BeginSeason(All, Who);
    }
}

TEST_F(Prizes, SeasonsFollowEachOther) {
    constexpr int32_t Pass = 6;
    AddSeasonExp(All.Tables, Me, 250);
    AddStars(All.Tables, Me, 7);
    Give(All.Tables, Me, Pass, 1);
    const int32_t gold = Me.Gold;
    const int64_t length = (All.Tables.EndTime - All.Tables.StartTime) * 1000;
    auto has = [&](int32_t task) { return std::ranges::count(Me.Result.TaskList, task, &TaskProgress::Id) > 0; };
    EXPECT_TRUE(has(12));
    All.Clock.Skipped += length;
    BeginSeason(All, Who);
    EXPECT_EQ(Me.Result.SeasonLevel, 1);
    EXPECT_EQ(Me.SeasonExp + Me.SeasonStars + CountOf(Pass), 0);
    EXPECT_FALSE(has(12)) << "a new season has other tasks";
    EXPECT_EQ(Me.TotalStars, 7);
    EXPECT_EQ(Me.Gold, gold);
    Give(All.Tables, Me, Pass, 1);
    AddSeasonExp(All.Tables, Me, 130);
    AddStars(All.Tables, Me, 3);
    std::ranges::find(Me.Result.TaskList, true, [&](const TaskProgress& task) {
        return All.Tables.IsSeasonTask(task.Id);
    })->Progress = 1;
    const std::string numbers = common::ToJson(Me.Result);
    for (const int64_t error : {-9 * length, -length, length, 6 * length}) { // the system clock is wrong for a while
        for (const int64_t change : {error, -error}) {
            All.Clock.Skipped += change;
            BeginSeason(All, Who);
        }
        EXPECT_EQ(common::ToJson(Me.Result), numbers) << error;
        EXPECT_EQ(Me.SeasonExp, 30);
        EXPECT_EQ(Me.SeasonStars, 3);
        EXPECT_EQ(CountOf(Pass), 1);
    }
    All.Clock.Skipped += length;
    BeginSeason(All, Who);
    EXPECT_EQ(common::ToJson(Me.Result).find(R"("Progress":1)"), std::string::npos) << "the next tasks are new";
}

TEST_F(Prizes, EachDayBeginsOnce) {
    constexpr int64_t Day = 24 * 3'600'000;
    // The system clock is wrong by a day or half a year for a while.
    for (auto [days, gifts] : {std::pair(1, 1), {-1, 1}, {1, 1}, {183, 2}, {-183, 2}, {1, 3}, {-183, 3}, {183, 3}}) {
        All.Clock.Skipped += days * Day;
        BeginDay(All, Who);
        EXPECT_EQ(Who.DaysBack, gifts) << days;
    }
}

TEST_F(Prizes, SquadsOutliveTheirFounders) {
    Account& friendly = *All.Accounts.ResumeSession("").Account;
    EXPECT_STREQ(CreateSquad(All, Who, "Gulls", 1), "You don't have enough coins.");
    Give(All.Tables, Me, 1, 1000);
    EXPECT_STREQ(CreateSquad(All, Who, "a|b", 1), "This name can't be taken.");
    for (int32_t unknown : {-1, int32_t(All.Tables.SquadIcons.size())})
        EXPECT_NE(CreateSquad(All, Who, "Gulls", unknown), nullptr) << "an icon that the client doesn't have";
    EXPECT_EQ(Me.Gold, 1000);
    EXPECT_EQ(CreateSquad(All, Who, "Gulls", 1), nullptr);
    EXPECT_EQ(Me.Gold, 500);
    EXPECT_TRUE(All.Accounts.JoinSquad(friendly, Me.SquadId));
    EXPECT_FALSE(All.Accounts.JoinSquad(friendly, Me.SquadId)) << "already a member";
    Restart(All.Accounts);
    const Squad& squad = All.Accounts.Squads().begin()->second;
    EXPECT_EQ(squad.Members.size(), 2u);
    const int32_t heir = squad.Members[1];
    All.Accounts.Remove(squad.Leader);
    EXPECT_EQ(squad.Leader, heir);
    All.Accounts.LeaveSquad(*All.Accounts.Find(heir));
    EXPECT_TRUE(All.Accounts.Squads().empty());
}

TEST_F(Prizes, ListsSquadsThatThePlayerCanJoin) {
    std::vector<Account*> founders;
    for (int i = 0; i < 70; ++i) {
        founders.push_back(All.Accounts.ResumeSession("").Account);
        ASSERT_TRUE(All.Accounts.CreateSquad(*founders.back(), "Gulls " + std::to_string(i), 1));
    }
    auto first = [&] { return All.Accounts.SquadsFor(Who).front()->Name; };
    EXPECT_EQ(All.Accounts.SquadsFor(Who).size(), 50u);
    EXPECT_EQ(first(), "Gulls 69");
    while (All.Accounts.JoinSquad(*All.Accounts.ResumeSession("").Account, founders.back()->Data.SquadId)) {
    }
    EXPECT_EQ(first(), "Gulls 68") << "full squads aren't listed";
    Who.FriendRequests.push_back(founders[0]->Data.UserId);
    ASSERT_TRUE(All.Accounts.AcceptFriendship(Who, founders[0]->Data.UserId));
    EXPECT_EQ(first(), "Gulls 0") << "squads of friends come first";
    ASSERT_TRUE(All.Accounts.JoinSquad(Who, founders[5]->Data.SquadId));
    EXPECT_EQ(All.Accounts.SquadsFor(Who).size(), 1u);
    EXPECT_EQ(first(), "Gulls 5");
}

TEST_F(Prizes, OnlyTheFirstWinOfAChallengePays) {
    for (int level : {1, 1, 2, 2, 77}) WinChallenge(All.Tables, Me, level);
    EXPECT_EQ(Me.Gold, 200 + 250);
    EXPECT_EQ(Me.Challenges.size(), 3u);
}

TEST_F(Prizes, CoresUpgradeEquipment) {
    constexpr int32_t Cores = 5, Coat = 1;
    EXPECT_FALSE(ImproveEquipment(All.Tables, Me, Coat));
    Give(All.Tables, Me, Cores, 100);
    EXPECT_TRUE(ImproveEquipment(All.Tables, Me, Coat) && ImproveEquipment(All.Tables, Me, Coat));
    EXPECT_EQ(CountOf(Cores), 100 - 2 - 5);
    EXPECT_FALSE(ImproveEquipment(All.Tables, Me, Coat)) << "there is no third level";
    EXPECT_FALSE(ImproveEquipment(All.Tables, Me, 77));
    EXPECT_EQ(WornEquipment(Me), "1,2");
}

TEST_F(Prizes, MoreExpensiveChestsHoldMore) {
    for (int i = 0; i < 20; ++i) {
        Me.Chests.clear();
        const auto cheap = OpenChest(All, Me, 602201), dear = OpenChest(All, Me, 602203);
        EXPECT_GE(cheap[0].Count, 50);
        EXPECT_LE(cheap[0].Count, 150);
        EXPECT_GE(dear[0].Count, 600);
        EXPECT_GE(dear.size(), 4u);
    }
    EXPECT_EQ(CountOf(6), 0) << "chests never hold a pass";
}

TEST_F(Prizes, MasteryLevelsAreRewardedOnce) {
    const MasteryRow& second = All.Tables.MasteryList[1];
    AddMastery(All.Tables, Me, second.Score);
    EXPECT_EQ(Me.MasteryLevel, second.Id);
    const std::string had = common::ToJson(Me.Items) + std::to_string(Me.Gold);
    AddMastery(All.Tables, Me, -second.Score);
    EXPECT_EQ(Me.MasteryLevel, All.Tables.MasteryList[0].Id);
    AddMastery(All.Tables, Me, second.Score);
    EXPECT_EQ(common::ToJson(Me.Items) + std::to_string(Me.Gold), had);
}

TEST_F(Prizes, EachHeroHasAMasteryOfItsOwn) {
    const MasteryRow& second = All.Tables.MasteryList[1];
    const int32_t first = Me.AvatarId;
    auto gain = [&] {
        const int32_t gold = Me.Gold;
        AddMastery(All.Tables, Me, second.Score);
        return Me.Gold - gold;
    };
    EXPECT_EQ(gain(), 100);
    ChooseHero(All.Tables, Me, 1002);
    EXPECT_EQ(Me.MasteryLevel, 1);
    EXPECT_EQ(gain(), 100) << "its own gift";
    const int32_t gold = Me.Gold;
    ChooseHero(All.Tables, Me, first);
    EXPECT_EQ(Me.Gold, gold) << "each gift is paid once";
    Results results; // of a battle with the other hero
    results[Me.UserId].AvatarId = 1002;
    results[Me.UserId].SelfRank = 1;
    Settle(All, {&All.Tables.Modes.front(), results}, Who);
    EXPECT_EQ(Me.MasteryLevel, second.Id);
    EXPECT_EQ(Me.Result.MasteryScore, second.Score);
    EXPECT_GT(Me.Mastery.front().Score, second.Score);

    Me.Mastery.clear(); // stored when all heroes shared it
    Me.SeasonStart = 0;
    Me.Heroes = {first, 1003};
    Restart(All.Accounts);
    Profile& loaded = All.Accounts.All().begin()->second->Data;
    for (auto [hero, level] : {std::pair(1003, second.Id), {1004, 1}}) {
        ChooseHero(All.Tables, loaded, hero);
        EXPECT_EQ(loaded.MasteryLevel, level) << hero;
    }
}

TEST_F(Prizes, AddedGoalsAreMetOnceByLongProgress) {
    Me.SeasonStart = 0; // saved by an older server, whose last goals were 60 stars and 1800 points of mastery
    Me.TotalStars = 130;
    Me.Result.MasteryScore = Me.Result.MasteryMaxScore = 2500;
    const auto chests = [&] { return Me.Chests.size() + size_t(CountOf(2)); };
    const size_t before = chests();
    BeginSeason(All, Who);
    const size_t now = chests();
    EXPECT_GT(now, before);
    BeginSeason(All, Who);
    AddStars(All.Tables, Me, 1);
    AddMastery(All.Tables, Me, 1);
    EXPECT_EQ(chests(), now);
}

TEST_F(Prizes, ProgressSurvivesAnOlderServer) {
    const int32_t user = Me.UserId, first = Me.AvatarId;
    const int64_t season = Me.SeasonStart;
    AddMastery(All.Tables, Me, 500);
    ChooseHero(All.Tables, Me, 1002);
    AddMastery(All.Tables, Me, 40);
    Me.Result.TaskList.back().Progress = 1;
    Accounts::Stored stored;
    for (const auto& [row, text] : All.Accounts.NextChanges())
        if (!text.empty()) stored.Put(row.first, row.second, text);
    Profile& older = stored.Accounts.at(user)->Data; // as that server saves it
    older.SeasonStart = 0;
    older.Mastery.clear();
    older.AvatarId = first;
    older.Result.MasteryScore = 60;
    older.Result.TaskList.pop_back();
    All.Accounts.Load(std::move(stored));
    Profile& loaded = All.Accounts.Find(user)->Data;
    EXPECT_EQ(loaded.Result.TaskList.back().Progress, 1) << "a task that the older server doesn't have";
    EXPECT_EQ(loaded.Result.MasteryScore, 500);
    EXPECT_EQ(loaded.SeasonStart, season);
    ChooseHero(All.Tables, loaded, 1002);
    EXPECT_EQ(loaded.Result.MasteryScore, 40);
}

TEST_F(Prizes, AHeroLevelCostsCoinsAndEnergy) {
    Give(All.Tables, Me, 1, 199);
    EXPECT_STREQ(RaiseLevel(All.Tables, Me, 2), "You don't have enough coins.");
    Give(All.Tables, Me, 1, 1);
    EXPECT_STREQ(RaiseLevel(All.Tables, Me, 2), "You don't have enough energy.");
    GiveAll(All.Tables, Me, {3, 10});
    EXPECT_EQ(RaiseLevel(All.Tables, Me, 2), nullptr);
    EXPECT_EQ(Me.HeroLevel, 2);
    EXPECT_EQ(Me.Gold + CountOf(Energy), 0);
    GiveAll(All.Tables, Me, {1, 9000, 3, 900});
    EXPECT_STREQ(RaiseLevel(All.Tables, Me, 2), "You have this level already.") << "a double tap on the button";
    EXPECT_EQ(Me.Gold, 9000);
    Me.HeroLevel = 1000;
    EXPECT_STREQ(RaiseLevel(All.Tables, Me, 1001), "There is no higher level.");
}

TEST_F(Prizes, TheStoreChecksPricesAndLimits) {
    constexpr int32_t Diamonds = 2, ChestId = 602202, GildedRifle = 1401;
    auto buy = [&](const char* kind, int32_t id) { return Buy(All.Tables, Me, kind, id); };
    BeginDay(All, Who);
    EXPECT_TRUE(buy("Chest", 1)) << "free";
    EXPECT_FALSE(buy("Chest", 1)) << "once a day";
    EXPECT_FALSE(buy("WeaponSkin", 1)) << "no diamonds";
    Give(All.Tables, Me, Diamonds, 500);
    EXPECT_TRUE(buy("WeaponSkin", 1));
    EXPECT_EQ(CountOf(Diamonds), 420);
    EXPECT_FALSE(buy("WeaponSkin", 1)) << "owned already";
    EXPECT_TRUE(buy("Pack", 1));
    EXPECT_EQ(CountOf(Diamonds), 330);
    EXPECT_EQ(Me.Gold, 2000);
    EXPECT_EQ(CountOf(Energy), 100);
    EXPECT_EQ(Me.Chests.back(), ChestId);
    Give(All.Tables, Me, GildedRifle, 1);
    EXPECT_FALSE(buy("Pack", 2)) << "the rifle in it is owned already";
    EXPECT_TRUE(buy("Resource", 2));
    EXPECT_EQ(Me.Gold, 5300) << "with the offer's bonus";
    EXPECT_FALSE(buy("Hero", 1) || buy("Pack", 99)) << "the first hero belongs to all players";
    BeginDay(All, Who);
    EXPECT_EQ(Me.Gift, 0);
    All.Clock.Skipped += 24 * 3'600'000;
    BeginDay(All, Who);
    EXPECT_EQ(Me.Gift, All.Tables.SevenList[0]) << "the first daily gift";
    EXPECT_TRUE(buy("Chest", 1));
    All.Clock.Skipped += 24 * 3'600'000;
    BeginDay(All, Who);
    EXPECT_EQ(Me.Gift, All.Tables.SevenList[1]);
    EXPECT_EQ(Me.GiftDays, 2);
    EXPECT_EQ(Me.Gold, 5350) << "yesterday's gift, which the client hasn't requested";
}

TEST_F(Prizes, APriceInTwoCurrenciesIsPaidWhole) {
    constexpr int32_t Diamonds = 2, Shelf = 5;
    ServerTables tables = All.Tables;
    auto good = std::ranges::find(tables.HeroTabList, Shelf, &OfferRow::Id);
    auto price = std::ranges::find(tables.CostList, good->CostId, &PriceRow::Id);
    price->Type2 = "Diamond";
    price->Value2 = 20;
    Give(tables, Me, 1, price->Value1);
    Give(tables, Me, Diamonds, 19);
    EXPECT_FALSE(Buy(tables, Me, "Hero", Shelf));
    EXPECT_EQ(Me.Gold, price->Value1) << "nothing is spent";
    Give(tables, Me, Diamonds, 1);
    EXPECT_TRUE(Buy(tables, Me, "Hero", Shelf));
    EXPECT_EQ(Me.Gold + CountOf(Diamonds), 0);
}

TEST_F(Prizes, HeroesAreBoughtWithCoins) {
    constexpr int32_t First = 1001, Marit = 1005, MaritsItem = 100500, MaritsGildedSkin = 100503, Shelf = 5;
    EXPECT_TRUE(OwnsHero(All.Tables, Me, First, First * 100 + 1));
    EXPECT_FALSE(OwnsHero(All.Tables, Me, First, First * 100 + 2)) << "a skin";
    EXPECT_FALSE(OwnsHero(All.Tables, Me, Marit, Marit * 100 + 1));
    EXPECT_FALSE(Buy(All.Tables, Me, "Hero", Shelf));
    Give(All.Tables, Me, 1, 5000);
    EXPECT_FALSE(Buy(All.Tables, Me, "HeroSkin", Shelf)) << "a skin without its hero";
    EXPECT_TRUE(Buy(All.Tables, Me, "Hero", Shelf) && Buy(All.Tables, Me, "HeroSkin", Shelf));
    EXPECT_FALSE(Buy(All.Tables, Me, "Hero", Shelf)) << "owned already";
    EXPECT_TRUE(OwnsHero(All.Tables, Me, Marit, Marit * 100 + 2));
    EXPECT_EQ(Me.Gold, 5000 - 1500 - 800);

    Account& old = *All.Accounts.ResumeSession("").Account; // an account from when all heroes were free
    old.Data.BuysHeroes = false;
    const int32_t user = old.Data.UserId;
    Restart(All.Accounts);
    EXPECT_TRUE(Owns(All.Tables, All.Accounts.Find(user)->Data, MaritsItem)) << "older accounts keep all heroes";
    EXPECT_FALSE(Owns(All.Tables, All.Accounts.Find(user)->Data, MaritsGildedSkin));
}

TEST_F(Prizes, EachRewardOfABattleHasAReason) {
    std::map<int32_t, BattlePlayerResult> results;
    for (int i = 0; i < 20; ++i) results[i].TeamId = i + 1;
    BattlePlayerResult& own = results[Me.UserId];
    own.TeamId = 99;
    own.AvatarId = 1001;
    own.SelfRank = 1;
    own.KillNum = 5;
    own.SurviveTime = 150 * 30;
    const GameMode& mode = *All.Tables.ModeOf("battle_royale_single");
    const SettlePlayerPacket won = Settle(All, {&mode, results}, Who);
    std::map<std::string, int> reasons;
    int32_t coins = 0;
    for (const Prize& prize : Me.Won) {
        ++reasons[prize.Why];
        if (prize.ItemId == 1) coins += prize.Count;
    }
    EXPECT_EQ(coins, Me.Gold) << "each coin has a reason";
    for (const char* reason : {"Battle", "Task", "Stage", "Achievement", "Stars"})
        EXPECT_GT(reasons[reason], 0) << reason;
    EXPECT_FALSE(won.GainedCrateIds.empty()) << "the first victory brings a chest";

    // Twenty average battles must pay for a hero.
    own.SelfRank = 11;
    own.KillNum = 1;
    own.SurviveTime = 60 * 30;
    const int32_t usual = Settle(All, {&mode, results}, Who).Gold;
    EXPECT_GT(usual * 20, 1500) << "the next hero";
    own.KillNum = 0;
    EXPECT_EQ(Settle(All, {&mode, results}, Who).Gold, 0) << "an idle player";
    EXPECT_EQ(std::ranges::count(Me.Won, "Idle", &Prize::Why), 1) << "the client shows why";
    own.PickNum = 1;
    EXPECT_GT(Settle(All, {&mode, results}, Who).Gold, usual / 2) << "looting counts as playing";
    EXPECT_LE(reasons["Battle"], 1);
}

TEST_F(Prizes, ChestsSeldomHoldChests) { // not even if the player owns all other items
    for (const ItemRow& item : All.Tables.Items)
        if (item.IsUnique()) Give(All.Tables, Me, item.Id, 1);
    int found = 0;
    for (int i = 0; i < 400; ++i) {
        Me.Chests.clear();
        EXPECT_GE(OpenChest(All, Me, 602201).size(), 2u);
        found += int(Me.Chests.size());
    }
    EXPECT_GT(found, 0);
    EXPECT_LT(found, 200);
    EXPECT_EQ(OpenChest(All, Me, 602203).size(), 5u) << "as many items as the store shows";
}

TEST_F(Prizes, OwnedWeaponSkinsAreUsedInBattles) {
    EXPECT_EQ(WeaponSkins(All.Tables, Me), "");
    EXPECT_TRUE(Owns(All.Tables, Me, 100300)) << "one of the first heroes";
    EXPECT_FALSE(Owns(All.Tables, Me, GildedPistol));
    Give(All.Tables, Me, GildedPistol, 1);
    EXPECT_EQ(WeaponSkins(All.Tables, Me), "1200,1201");
    EXPECT_TRUE(ChooseWeaponSkin(All.Tables, Me, 1200));
    EXPECT_EQ(WeaponSkins(All.Tables, Me), "") << "the default look is selected";
    EXPECT_FALSE(ChooseWeaponSkin(All.Tables, Me, 1301)) << "not owned";
    EXPECT_TRUE(ChooseWeaponSkin(All.Tables, Me, GildedPistol));
    EXPECT_EQ(WeaponSkins(All.Tables, Me), "1200,1201");
}

} // namespace
} // namespace tests
