#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>
#include <thread>

#include "client/tables/map_path.h"
#include "common/content.h"
#include "lockstep/assets/asset.h"
#include "lockstep/session/protocol.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "tests/content_folder.h"
#include "tools/server/match_rooms.h"
#include "tools/server/matchmaking.h"
#include "tools/server/team_rooms.h"

using namespace tools;

// What the server does for one of many leaves the others as they are.
namespace tests {
namespace {

class Crowds : public testing::Test {
  protected:
    Crowds() {
        All.Teams = std::make_shared<TeamRooms>(All, 0);
        All.Matches = std::make_shared<MatchRooms>(All, 0);
        All.Tickets = std::make_shared<Matchmaking>(All);
    }
    static ServerTables Load() {
        common::SetContentFolder(TestContentFolder);
        ServerTables tables = ServerTables::Load();
        common::SetContentFolder(SourceContentFolder);
        return tables;
    }
    Accounts::SignedIn Guest() { return All.Accounts.Resume(""); }
    std::string Search(int32_t user, const std::string& address = {},
                       const std::string& queue = "battle_royale_single") { // for four
        client::TicketCreateRequest request;
        request.QueueName = queue;
        request.Players.push_back({user, {}});
        std::string problem;
        return All.Tickets->Create(user, request, &problem, address).value_or(problem);
    }
    struct TeamsPort : UserPort { // what is said to it needs no network
        static auto Hear() { return &TeamsPort::OnPacket; }
    };
    void Say(int32_t user, client::LobbyPacketType type, const auto& packet) {
        client::PacketWriter writer;
        packet.Serialize(writer);
        client::PacketReader reader(writer.Data());
        (static_cast<UserPort&>(*All.Teams).*TeamsPort::Hear())(user, uint8_t(type), reader);
    }

    Services All{{.NoBots = true}, Load()};
};

TEST_F(Crowds, EverybodyHasTokensOfHisOwn) {
    auto ann = Guest(), bob = Guest();
    bob.Who->Fights = 1;
    std::vector<std::string> his;
    for (int i = 0; i < 8; ++i) his.push_back(All.Accounts.NewAccessToken(*bob.Who));
    EXPECT_EQ(All.Accounts.ByToken(bob.AccessToken), nullptr) << "the oldest of too many ends";
    EXPECT_EQ(All.Accounts.ByToken(his.front()), bob.Who);
    EXPECT_EQ(All.Accounts.ByToken(ann.AccessToken), ann.Who);
    All.Accounts.Read(All.Accounts.ToText());
    EXPECT_NE(All.Accounts.ByToken(his.front()), nullptr);
    const int32_t user = All.Accounts.ByToken(ann.AccessToken)->Data.UserId;
    All.Accounts.Remove(user);
    EXPECT_EQ(All.Accounts.ByToken(ann.AccessToken), nullptr);
    EXPECT_TRUE(All.Accounts.Resume(ann.SessionToken).IsNew);
    All.Clock.Skipped += 3 * 3'600'000;
    EXPECT_EQ(All.Accounts.ByToken(his.back()), nullptr);
}

TEST_F(Crowds, WhoseSessionWasPushedOutHasNoKeysThereEither) {
    const auto isRenewed = [&](const char* name, int signInsSince) {
        const auto borrowed = All.Accounts.WithPlatform("games", name); // on somebody's device
        const auto keys = All.Accounts.NewKeys(borrowed.AccessToken);
        for (; signInsSince > 0; --signInsSince) All.Accounts.WithPlatform("games", name);
        return !All.Accounts.Renew(keys.RefreshToken).AccessToken.empty();
    };
    EXPECT_TRUE(isRenewed("Ann", 2));
    EXPECT_FALSE(isRenewed("Bob", 3)) << "he couldn't sign out there any more";
}

TEST_F(Crowds, WhoHasGoneIsNobodysFriendAfterARestart) {
    const int32_t ann = Guest().Who->Data.UserId, bob = Guest().Who->Data.UserId;
    All.Accounts.Find(ann)->Data.Friends = {bob};
    All.Accounts.Find(bob)->Data.Friends = {ann};
    Accounts::Stored stored;
    while (!All.Accounts.CopyTo(stored, 10)) {
    }
    stored.Gone.insert(ann); // as he goes, only he is written
    All.Accounts.Remove(ann);
    EXPECT_TRUE(All.Accounts.Find(bob)->Data.Friends.empty());
    All.Accounts.Take(std::move(stored));
    EXPECT_TRUE(All.Accounts.Find(bob)->Data.Friends.empty());
}

TEST_F(Crowds, ANameIsFreeAsSoonAsNobodyHasIt) {
    auto ann = Guest(), bob = Guest();
    const int32_t user = ann.Who->Data.UserId;
    All.Accounts.Rename(*ann.Who, "Ann");
    EXPECT_TRUE(All.Accounts.IsTaken("Ann", bob.Who->Data.UserId));
    EXPECT_FALSE(All.Accounts.IsTaken("Ann", user));
    EXPECT_EQ(All.Accounts.Called("Ann"), std::vector{user});
    All.Accounts.Rename(*ann.Who, "Anna");
    EXPECT_FALSE(All.Accounts.IsTaken("Ann", 0));
    All.Accounts.Remove(user);
    EXPECT_FALSE(All.Accounts.IsTaken("Anna", 0));
}

TEST_F(Crowds, NamesThatLookTheSameAreOne) {
    auto ann = Guest(), bob = Guest();
    All.Accounts.Rename(*ann.Who, "Anna 7");
    const int32_t user = bob.Who->Data.UserId;
    for (const char* name : {"Anna 7", "An\u200Bna 7", "\u0410nna 7", "Ann\u0430 7", "Anna\u2060 7"})
        EXPECT_TRUE(All.Accounts.IsTaken(name, user)) << name;
    for (const char* name : {"anna 7", "Anna 8", "\u00C4nna 7", "\u0410\u043D\u043D\u0430 7"})
        EXPECT_FALSE(All.Accounts.IsTaken(name, user)) << name;
    EXPECT_EQ(LookOf("\u051AI"), LookOf("Q\u04CF"));
    EXPECT_FALSE(All.Accounts.IsTaken("An\u200Bna 7", ann.Who->Data.UserId)) << "it is his";
    const std::string guests = "Player" + std::to_string(user), nobodys = "Player999999";
    EXPECT_FALSE(All.Accounts.IsTaken(guests, user));
    EXPECT_FALSE(All.Accounts.IsTaken("Player2012", user));
    for (const std::string& name : {guests, nobodys, std::string("Pl\u0430yer1l1OOO")})
        EXPECT_TRUE(All.Accounts.IsTaken(name, ann.Who->Data.UserId)) << name;
    const std::string good[] = {"a",
                                "\u5F20\u4F1F",
                                "\u0639\u0644\u064A",
                                "\u0930\u093E\u091C",
                                "\u2764\uFE0F Leo",
                                "\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980"};
    for (const std::string& name : good) EXPECT_TRUE(IsGoodName(name)) << name;
    const std::string bad[] = {"",
                               " a",
                               "a ",
                               "a|b",
                               "Anna>",
                               "a\nb",
                               "a\x80",
                               "x" + std::string(99, '\x80'),
                               "\u200B",
                               "\u202Eann",
                               "a\u00A0b",
                               "\u2066ann\u2069",
                               "\xED\xA0\x80",
                               "\xC0\xAF",
                               std::string(17, 'a')};
    for (const std::string& name : bad) EXPECT_FALSE(IsGoodName(name)) << name;
}

TEST_F(Crowds, WhoCameFirstPlaysFirst) {
    std::vector<int32_t> users;
    std::vector<std::string> tickets;
    for (int i = 0; i < 42; ++i) {
        users.push_back(Guest().Who->Data.UserId);
        tickets.push_back(Search(users.back()));
    }
    All.Tickets->Leave(users[1]);
    EXPECT_TRUE(All.Tickets->Delete(users[2], tickets[2]));
    EXPECT_FALSE(All.Tickets->IsWaiting(users[1]) || All.Tickets->IsWaiting(users[2]));
    auto isWaiting = [this](int32_t user) { return All.Tickets->IsWaiting(user); };
    while (std::ranges::count_if(users, isWaiting) >= 4) {
        All.Tickets->Advance();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    const MatchRoom* first = All.Matches->RoomOf(users[0]);
    ASSERT_NE(first, nullptr);
    EXPECT_EQ(first->Invited(), (std::vector{users[0], users[3], users[4], users[5]}));
    EXPECT_EQ(All.Matches->RoomOf(users[1]), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(users[41]), All.Matches->RoomOf(users[38]));
    EXPECT_EQ(All.Tickets->Get(users[41], tickets[41])->State, client::MatchTicketState::MatchFound);
    All.Matches->GiveUp(users[0]);
    EXPECT_EQ(All.Matches->RoomOf(users[0]), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(users[3]), first);
}

TEST_F(Crowds, NewAccountsOfOneAddressDontFillTheBattlesOfOthers) {
    auto search = [this](int32_t fights, const char* address) {
        Account& account = *Guest().Who;
        account.Fights = fights;
        Search(account.Data.UserId, address);
        return account.Data.UserId;
    };
    std::vector<int32_t> crowd;
    for (int i = 0; i < 4; ++i) crowd.push_back(search(i % 3, "1.1.1.1"));
    const int32_t ann = search(0, "2.2.2.2");
    for (int i = 0; i < 3; ++i) search(3, "1.1.1.1");
    auto form = [this](int32_t last) {
        while (!All.Matches->RoomOf(last)) {
            All.Tickets->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return All.Matches->RoomOf(last)->Invited();
    };
    EXPECT_EQ(form(ann), (std::vector{crowd[0], ann, crowd[1], crowd[2]}));
    EXPECT_EQ(form(crowd[3]).size(), 4u) << "people who play meet all others";
    for (int i = 0; i < 4; ++i) crowd[0] = search(0, "1.1.1.1");
    EXPECT_EQ(form(crowd[0]).size(), 4u) << "friends on one network meet as long as nobody else waits";
}

// Somebody with many accounts has always one that has waited for long. Else each battle would begin with who has just
// come.
TEST_F(Crowds, BotsTakePlacesOnceInAWhile) {
    All.Options.NoBots = false;
    All.Options.TicketSilence = 100;
    const int32_t ann = Guest().Who->Data.UserId, bob = Guest().Who->Data.UserId, eve = Guest().Who->Data.UserId;
    const std::string eves = Search(eve);
    auto advance = [this](const std::function<void()>& ask) {
        for (int i = 0; i < 30; ++i) {
            ask();
            All.Tickets->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    };
    advance([] {}); // she is silent
    const std::string anns = Search(ann);
    All.Clock.Skipped += All.Options.FillAfter;
    advance([&] { All.Tickets->Get(ann, anns); });
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
    const std::string bobs = Search(bob);
    auto both = [&] { All.Tickets->Get(bob, bobs), All.Tickets->Get(eve, eves); };
    advance(both);
    EXPECT_EQ(All.Matches->RoomOf(bob), nullptr) << "others may come";
    All.Clock.Skipped += All.Options.FillAfter;
    advance(both);
    EXPECT_NE(All.Matches->RoomOf(bob), nullptr);
}

TEST_F(Crowds, WhoWasSilentWaitsBehindTheOthers) {
    All.Options.TicketSilence = 50;
    std::vector<int32_t> users;
    std::vector<std::string> tickets;
    auto search = [&] { tickets.push_back(Search(users.emplace_back(Guest().Who->Data.UserId))); };
    search();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    for (int i = 0; i < 4; ++i) search();
    while (!All.Matches->RoomOf(users[1])) {
        for (size_t i = 0; i < users.size(); ++i) All.Tickets->Get(users[i], tickets[i]);
        All.Tickets->Advance();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(All.Matches->RoomOf(users[1])->Invited(), std::vector(users.begin() + 1, users.end()));
    EXPECT_TRUE(All.Tickets->IsWaiting(users[0]));
}

// Else who comes next would complete it and be alone with them.
TEST_F(Crowds, ABattleFullOfAFewAddressesWaitsForOthers) {
    All.Options.NoBots = false;
    std::map<int32_t, std::string> people;
    auto search = [&](const char* address) {
        const int32_t user = Guest().Who->Data.UserId;
        people[user] = Search(user, address);
        return user;
    };
    auto advance = [&] {
        for (int i = 0; i < 15; ++i) {
            for (auto& [user, ticket] : people) All.Tickets->Get(user, ticket);
            All.Tickets->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    };
    for (int i = 0; i < 3; ++i) search("1.1.1.1");
    const int32_t ann = search("2.2.2.2");
    advance();
    EXPECT_EQ(All.Matches->RoomOf(ann), nullptr);
    const int32_t bob = search("3.3.3.3"), cem = search("4.4.4.4");
    advance();
    ASSERT_NE(All.Matches->RoomOf(ann), nullptr) << "now it is full of others";
    EXPECT_TRUE(All.Matches->RoomOf(ann) == All.Matches->RoomOf(bob) &&
                All.Matches->RoomOf(ann) == All.Matches->RoomOf(cem));
}

TEST_F(Crowds, ManyOfAFewAddressesAllPlayInTime) {
    All.Options.NoBots = false;
    std::map<int32_t, std::string> people;
    for (int i = 0; i < 40; ++i) {
        Account& account = *Guest().Who;
        account.Fights = Account::Novice;
        people[account.Data.UserId] = Search(account.Data.UserId, i % 2 ? "1.1.1.1" : "2.2.2.2");
    }
    All.Clock.Skipped += All.Options.FillAfter;
    auto isWaiting = [&](const auto& each) { return All.Tickets->IsWaiting(each.first); };
    for (int i = 0; i < 200 && std::ranges::any_of(people, isWaiting); ++i) {
        for (auto& [user, ticket] : people) All.Tickets->Get(user, ticket);
        All.Tickets->Advance();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    EXPECT_EQ(std::ranges::count_if(people, isWaiting), 0);
}

// Of new accounts only so many battles run for each address: those who wait for another one keep nobody else waiting.
TEST_F(Crowds, AnAddressThatHasAllItsBattlesKeepsNobodyWaiting) {
    All.Options.NoBots = false;
    while (All.Matches->HasPlaceFrom("1.1.1.1")) All.Matches->Open(All.Tables.Modes.front(), {}, 0, "1.1.1.1");
    std::map<int32_t, std::string> people;
    auto search = [&](const char* address) {
        const int32_t user = Guest().Who->Data.UserId;
        people[user] = Search(user, address, "sides"); // for six
        return user;
    };
    auto advance = [&] {
        All.Clock.Skipped += All.Options.FillAfter;
        for (int i = 0; i < 15; ++i) {
            for (auto& [user, ticket] : people) All.Tickets->Get(user, ticket);
            All.Tickets->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    };
    for (int i = 0; i < 5; ++i) search("1.1.1.1");
    advance();
    EXPECT_TRUE(All.Tickets->IsWaiting(people.begin()->first));
    const int32_t ann = search("2.2.2.2");
    advance();
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
}

TEST_F(Crowds, ATeamThatClosesAgainIsntFilledByStrangers) {
    using enum client::LobbyPacketType;
    const int32_t host = Guest().Who->Data.UserId, friends = Guest().Who->Data.UserId;
    All.Accounts.Find(host)->Data.Friends.push_back(friends);
    Say(host, OpCreateRoom, client::CreateRoomReqPacket{"Friends", "team", 3, true, 0, "", 0});
    const int32_t room = All.Teams->All().front()->Id;
    const auto comesIn = [&](int32_t user) {
        Say(user, OpJoinRoom, client::Lobby::JoinRoomReqPacket{room, "", 0});
        return std::ranges::count(All.Teams->All().front()->Players, user, &client::LobbyPlayerPacket::Id) > 0;
    };
    EXPECT_TRUE(comesIn(host));
    const int32_t first = Guest().Who->Data.UserId;
    EXPECT_TRUE(comesIn(first));
    Say(host, OpUpdateRoom, client::UpdateRoomReqPacket{client::LobbyRoomState::Waiting, false, 0, ""});
    EXPECT_FALSE(comesIn(Guest().Who->Data.UserId)) << "he knows its number from the list";
    Say(host, OpKickOut, client::KickOutReqPacket{first});
    EXPECT_FALSE(comesIn(Guest().Who->Data.UserId));
    EXPECT_TRUE(comesIn(friends));
}

// Many who come alone always have their turns before the second of them.
TEST_F(Crowds, FriendsGetTheirBattleInTime) {
    using enum client::LobbyPacketType;
    All.Options.NoBots = false;
    while (All.Matches->HasPlaceFrom("1.1.1.1")) All.Matches->Open(All.Tables.Modes.front(), {}, 0, "1.1.1.1");
    std::map<int32_t, std::string> people;
    auto search = [&](const char* address) {
        const int32_t user = Guest().Who->Data.UserId;
        people[user] = Search(user, address, "team"); // two of three
    };
    for (int i = 0; i < 12; ++i) search("1.1.1.1");

    client::TicketCreateRequest request;
    request.QueueName = "team";
    for (int i = 0; i < 2; ++i) request.Players.push_back({Guest().Who->Data.UserId, {}});
    const auto host = int32_t(request.Players.front().Id);
    Say(host, OpCreateRoom, client::CreateRoomReqPacket{"Friends", "team", 3, false, 0, "", 0});
    const int32_t room = All.Teams->All().front()->Id;
    for (const client::MatchPlayer& each : request.Players) {
        Say(int32_t(each.Id), OpJoinRoom, client::Lobby::JoinRoomReqPacket{room, "", 0});
        Say(int32_t(each.Id), OpUpdatePlayer, client::UpdatePlayerReqPacket{client::LobbyPlayerState::Ready, 0, 0, ""});
    }
    Say(host, OpUpdateRoom, client::UpdateRoomReqPacket{client::LobbyRoomState::Matching, false, 0, ""});
    std::string problem;
    people[host] = All.Tickets->Create(host, request, &problem, "2.2.2.2").value_or(problem);

    for (int wait = 0; wait < 2; ++wait) {
        All.Clock.Skipped += All.Options.FillAfter;
        for (const char* address : {"3.3.3.3", "4.4.4.4", "5.5.5.5"}) search(address);
        for (int i = 0; i < 15; ++i) {
            for (auto& [user, ticket] : people) All.Tickets->Get(user, ticket);
            All.Tickets->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }
    EXPECT_NE(All.Matches->RoomOf(host), nullptr) << problem;
}

// As long as nobody has looked into what they say, and afterwards.
TEST_F(Crowds, LiarsPushNobodyOutOfTheDaysList) {
    auto score = [this](Account& who, int32_t points) {
        const int32_t before = std::exchange(who.Scores["single"], points);
        All.Rankings.Change(who, "single", before);
    };
    Account& ann = *Guest().Who;
    score(ann, 1);
    std::vector<Account*> liars;
    for (int i = 0; i < 2000; ++i) score(*liars.emplace_back(Guest().Who), 500);
    auto best = [&](const std::function<bool(int32_t)>& isProved) {
        return All.Rankings.Best(All.Accounts, "single", ann.TaskDay, isProved);
    };
    EXPECT_EQ(best([&](int32_t user) { return user == ann.Data.UserId; }), std::vector<const Account*>{&ann});
    for (Account* each : liars) score(*each, 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // as long as a list is shown
    EXPECT_EQ(best([](int32_t) { return true; }), std::vector<const Account*>{&ann});
}

TEST_F(Crowds, WhoLeavesTwiceIsGoneOnce) {
    const int32_t ann = Guest().Who->Data.UserId, bob = Guest().Who->Data.UserId;
    All.Matches->Open(All.Tables.Modes.front(), {{ann, 0, {}}, {bob, 1, {}}});
    MatchRoom& room = *All.Matches->RoomOf(ann);
    for (int i = 0; i < 2; ++i) room.OnLeave(ann);
    EXPECT_EQ(std::ranges::count(room.Packet().Players, ann, &client::MatchPlayerPacket::Id), 0);
    EXPECT_EQ(All.Matches->RoomOf(ann), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(bob), &room);
}

// He can't spend it before somebody has looked, which else happens when all have fought.
TEST_F(Crowds, WhoWantsToSpendHisRewardIsLookedIntoSoon) {
    const int32_t ann = Guest().Who->Data.UserId, bob = Guest().Who->Data.UserId;
    All.Matches->Open(All.Tables.Modes.front(), {{ann, 0, {}}, {bob, 1, {}}});
    MatchRoom& room = *All.Matches->RoomOf(ann);
    room.Join(bob);
    Audits::Payment payment;
    payment.User = ann, payment.Tick = 100;
    ASSERT_TRUE(All.Audits.Add(room, payment));
    All.Audits.Advance(All);
    EXPECT_TRUE(All.Referee.IsIdle());
    EXPECT_FALSE(All.Audits.Hurry(bob));
    EXPECT_TRUE(All.Audits.Hurry(ann));
    All.Audits.Advance(All);
    EXPECT_FALSE(All.Referee.IsIdle());
}

TEST_F(Crowds, BattlesThatNeedTooMuchMemoryEnd) {
    const int32_t ann = Guest().Who->Data.UserId;
    All.Matches->Open(All.Tables.Modes.front(), {{ann, 0, {}}});
    All.Matches->RoomOf(ann)->Join(ann);
    auto advance = [this] {
        for (int i = 0; i < 20; ++i) {
            All.Matches->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    };
    advance();
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
    All.Options.AllHistories = 0;
    advance();
    EXPECT_EQ(All.Matches->RoomOf(ann), nullptr);
}

// Battles whose ticks fill the memory.
class FullMemory : public Crowds {
  protected:
    int32_t Player() {
        Account& who = *Guest().Who;
        who.Fights = Account::Novice;
        return who.Data.UserId;
    }
    MatchRoom& Fight(const std::vector<int32_t>& users, size_t come = SIZE_MAX) {
        std::vector<Seat> seats;
        for (const int32_t user : users) seats.push_back({user, int32_t(seats.size()), {}});
        All.Matches->Open(All.Tables.Modes.front(), seats);
        MatchRoom& room = *All.Matches->All().back();
        sim::RuntimeConfig config;
        config.Seed = room.Packet().Seed;
        config.Map = lockstep::AssetRef<lockstep::SimMap>(
            lockstep::AssetIdOf(client::MapAssetPath(All.Tables.Modes.front().MapName)));
        lockstep::JoinMessage join;
        join.Setup = {sim::Frame::MaxPlayers, 30, 30, sim::RuntimeConfig::ToByteArray(config)};
        for (const int32_t user : users | std::views::take(come)) {
            room.Join(user);
            room.OnSession(user, {uint8_t(lockstep::SessionMessage::Join), lockstep::EncodeMessage(join), {}});
        }
        return room;
    }
    void Fill(const MatchRoom& room, size_t bytes) {
        for (int i = 0; i < 500 && room.Relay().HistorySize() < bytes; ++i) {
            All.Matches->Advance();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        ASSERT_GE(room.Relay().HistorySize(), bytes);
    }
    void EndOne() {
        All.Options.AllHistories = 1;
        All.Matches->Advance();
    }
};

// One that nobody is in any more still is that of all who came.
TEST_F(FullMemory, TheBattleOfOneEndsBeforeThatOfFour) {
    const std::vector four{Player(), Player(), Player(), Player()};
    const int32_t alone = Player();
    MatchRoom& room = Fight(four);
    Fill(room, 1);
    Fill(Fight({alone}), room.Relay().HistorySize());
    for (const int32_t user : four) room.OnClosed(user);
    EndOne();
    EXPECT_EQ(All.Matches->RoomOf(alone), nullptr);
    EXPECT_NE(All.Matches->RoomOf(four.front()), nullptr);
}

// Nor by letting others look into his own ones.
TEST_F(FullMemory, WhoNeedsMostOfItCantEndOthersBattlesByLookingIntoThem) {
    const int32_t ann = Player(), bob = Player(), evil = Player();
    MatchRoom& his = Fight({evil, ann, bob});
    for (const int32_t user : {ann, bob}) his.OnLeave(user);
    Fill(his, 300); // so he needs more than ann
    MatchRoom& others = Fight({ann, evil});
    others.OnLeave(evil);
    Fill(others, 600);
    EndOne();
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(evil), nullptr);
}

// He talks much only where others are, too.
TEST_F(FullMemory, WhoNeedsMostOfItLosesHisSmallBattlesFirst) {
    const int32_t ann = Player(), evil = Player();
    Fill(Fight({ann, evil}), 900);
    Fill(Fight({evil}), 1);
    EndOne();
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
}

TEST_F(FullMemory, ABattleToWhichNobodyCameSavesNoOther) {
    const int32_t evil = Player();
    Fill(Fight({evil}), 1);
    Fight({Player()}, 0);
    EndOne();
    EXPECT_EQ(All.Matches->RoomOf(evil), nullptr);
}

TEST_F(FullMemory, WhoIsOnHisWayStillFindsHisBattle) {
    const int32_t ann = Player(), evil = Player();
    Fill(Fight({evil, ann}, 1), 600);
    Fill(Fight({evil}), 400);
    EndOne();
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
}

// Else it would be the stranger's alone, who is still there, and end before the referee has seen it.
TEST_F(FullMemory, WhoHasWonSomethingKeepsHisBattleUntilThatIsSeen) {
    const int32_t ann = Player(), evil = Player();
    MatchRoom& others = Fight({ann, evil});
    others.OnLeave(ann);
    Audits::Payment payment;
    payment.User = ann, payment.Tick = 1, payment.Mode = &All.Tables.Modes.front();
    ASSERT_TRUE(All.Audits.Add(others, payment));
    Fill(others, 600);
    Fill(Fight({evil}), 400);
    EndOne();
    EXPECT_TRUE(All.Audits.IsWaiting(others, ann));
    EXPECT_EQ(All.Audits.Counts.Unknown, 0);
}

// Of people who aren't there, each time others, and with long names of those who are.
TEST_F(FullMemory, WhatSomebodySaysOfABattleAgainAndAgainIsKeptOnce) {
    const int32_t evil = Player();
    MatchRoom& room = Fight({evil});
    const size_t before = mallinfo2().uordblks;
    for (int i = 0; i < 1000; ++i) {
        client::BattleResult report;
        report.RoomId = room.Packet().RoomId;
        for (const auto& player : room.Packet().Players) {
            auto& told = report.Players.emplace_back();
            told.Id = i % 2 ? player.Id : 22 * i + player.Id;
            told.Name = std::string(10'000, 'x');
        }
        room.OnResult(evil, std::move(report));
    }
    EXPECT_LT(mallinfo2().uordblks, before + 100'000);
}

TEST_F(Crowds, NobodyKeepsHundredsOfBattlesInWhichNobodyIs) {
    All.Options.People = 200;
    const int32_t lost = Guest().Who->Data.UserId, evil = Guest().Who->Data.UserId;
    auto desert = [this](int32_t user, int32_t other = 0) {
        All.Matches->Open(All.Tables.Modes.front(), {{user, 0, {}}, {other, 1, {}}});
        MatchRoom& room = *All.Matches->All().back();
        ASSERT_TRUE(room.Join(user));
        if (other && room.Join(other)) room.OnClosed(other);
        room.Begin();
        room.OnClosed(user);
    };
    desert(lost, evil);
    for (int i = 0; i < 70; ++i) desert(evil);
    int32_t user = 0; // for each another one: nobody has so many
    for (const auto& room : All.Matches->All()) {
        Audits::Payment payment;
        payment.User = ++user;
        ASSERT_TRUE(All.Audits.Add(*room, payment));
    }
    All.Matches->Advance();
    EXPECT_EQ(All.Matches->All().size(), 50u);
    EXPECT_EQ(All.Audits.Counts.Unknown, 0) << "what was paid for them is looked into, not given up";
    EXPECT_NE(All.Matches->RoomOf(lost), nullptr);
    EXPECT_NE(All.Matches->RoomOf(evil), nullptr) << "the last of them";
    All.Matches->GiveUp(evil);
    EXPECT_EQ(All.Matches->RoomOf(evil), nullptr);
    All.Matches->Advance();
    EXPECT_EQ(All.Matches->All().size(), 1u);
}

TEST_F(Crowds, RewardsForWhichATurnHasNoTimeComeAtTheNext) {
    const int32_t ann = Guest().Who->Data.UserId;
    All.Matches->Open(All.Tables.Modes.front(), {{ann, 0, {}}});
    MatchRoom& room = *All.Matches->All().back();
    ASSERT_TRUE(room.Join(ann));
    room.Begin();
    {
        const TurnShare::Use others(All.Matches->PayTime());
        std::this_thread::sleep_for(std::chrono::microseconds(MatchRoom::TurnTime));
    }
    room.GiveUp(ann);
    room.OnClosed(ann);
    EXPECT_FALSE(room.HasEnded()) << "she is owed something";
    All.Matches->Advance();
    EXPECT_TRUE(All.Matches->All().empty());
}

TEST_F(Crowds, WhenAllAreLostAtOnceAllComeBack) {
    All.Options.People = 200;
    std::vector<int32_t> people;
    for (int i = 0; i < 70; ++i) {
        people.push_back(Guest().Who->Data.UserId);
        All.Matches->Open(All.Tables.Modes.front(), {{people.back(), 0, {}}});
        MatchRoom& room = *All.Matches->All().back();
        room.Join(people.back());
        room.Begin();
        room.OnClosed(people.back());
    }
    All.Matches->Advance();
    for (const int32_t each : people) EXPECT_NE(All.Matches->RoomOf(each), nullptr);
}

TEST_F(Crowds, WhoDoesntWaitTakesNobodyAlong) {
    const int32_t ann = Guest().Who->Data.UserId, bob = Guest().Who->Data.UserId, cem = Guest().Who->Data.UserId;
    const std::string anns = Search(ann), bobs = Search(bob);
    Search(cem);
    EXPECT_FALSE(All.Tickets->Complete(bob, anns)) << "it isn't his";
    EXPECT_TRUE(All.Tickets->Complete(bob, bobs));
    while (!All.Matches->RoomOf(bob)) {
        All.Tickets->Advance();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(All.Matches->RoomOf(bob)->Invited(), std::vector{bob});
    EXPECT_TRUE(All.Tickets->IsWaiting(ann) && All.Tickets->IsWaiting(cem));
}

TEST_F(Crowds, WhoWaitsIsAnsweredWithoutTheOthers) {
    auto ann = Guest(), bob = Guest();
    const std::string ticket = Search(ann.Who->Data.UserId);
    const auto told = All.Tickets->All().at(ticket).Told;
    All.Waiting.Add(ann.AccessToken, told);
    auto count = [&](const std::string& token) {
        told->Asked = 0; // long ago
        return All.Waiting.Count(token, ticket);
    };
    EXPECT_EQ(count(ann.AccessToken), 1);
    EXPECT_EQ(All.Waiting.Count(ann.AccessToken, ticket), std::nullopt) << "too often: the usual limits hold";
    EXPECT_EQ(count(bob.AccessToken), std::nullopt);
    All.Tickets->Leave(ann.Who->Data.UserId);
    EXPECT_EQ(count(ann.AccessToken), std::nullopt);
}

TEST_F(Crowds, GuestsWhoNeverPlayedAreForgotten) {
    auto user = [this] { return Guest().Who->Data.UserId; };
    const int32_t guest = user(), player = user(), friendly = user(), searching = user();
    const int32_t named = All.Accounts.WithPassword(false, "Ann", "salt", "hash").Who->Data.UserId;
    All.Accounts.Find(player)->Fights = 1;
    All.Accounts.Find(friendly)->FriendRequests.push_back(player);
    All.Accounts.BecomeFriends(*All.Accounts.Find(friendly), player);
    All.Accounts.Read(All.Accounts.ToText()); // as after a restart
    auto pass = [this] {
        for (int i = 0; i < 10; ++i) All.ForgetGuests();
    };
    pass();
    EXPECT_EQ(All.Accounts.All().size(), 5u);
    All.Matches->Open(All.Tables.Modes.front(), {{searching, 0, {}}});
    All.Clock.Skipped += 3 * 3'600'000;
    pass();
    EXPECT_NE(All.Accounts.Find(guest), nullptr) << "there is room for who only slept";
    All.Accounts.Spare = 3;
    pass();
    EXPECT_EQ(All.Accounts.Find(guest), nullptr);
    for (int32_t kept : {player, friendly, searching, named}) EXPECT_NE(All.Accounts.Find(kept), nullptr) << kept;
    All.Clock.Skipped += 8 * 24 * 3'600'000;
    pass();
    EXPECT_EQ(All.Accounts.Find(friendly), nullptr) << "friends are soon found: that is no battle";
    EXPECT_NE(All.Accounts.Find(named), nullptr);
    All.Accounts.Spare = 1;
    All.Clock.Skipped += 30ll * 24 * 3'600'000;
    pass();
    EXPECT_EQ(All.Accounts.Find(named), nullptr);
    EXPECT_NE(All.Accounts.Find(player), nullptr);
}

// The accounts of somebody who makes thousands would else take the places of the others'.
TEST_F(Crowds, WhereMostComeFromSomebodyGoesFirst) {
    auto come = [this](const std::string& address) {
        Account& who = *Guest().Who;
        All.Accounts.KnowFrom(who, address);
        who.Data.Guide = {1}; // by his own word
        return who.Data.UserId;
    };
    auto room = [this] {
        for (int i = 0; i < 100; ++i) All.MakeRoom();
        return All.Accounts.All().size();
    };
    const int32_t alone = come("1.2.3.4"), neighbour = come("1.2.3.5"), fights = come("6.6.6.6"),
                  plays = come("6.6.6.6");
    come("1.2.3.5");
    for (int i = 0; i < 60; ++i) come("6.6.6.6");
    All.Accounts.MostNewcomers = 10;
    All.Accounts.Read(All.Accounts.ToText()); // as after a restart
    EXPECT_EQ(room(), 65u) << "they have only just come";
    All.Accounts.Find(fights)->Fights = 1;
    All.Matches->Open(All.Tables.Modes.front(), {{plays, 0, {}}});
    All.Clock.Skipped += 2 * 60'000;
    EXPECT_EQ(room(), 11u);
    All.Accounts.MostNewcomers = 50;
    for (int i = 0; i < 60; ++i) come("6.6.6.6");
    EXPECT_GE(room(), 60u) << "these have only just come";
    for (const int32_t kept : {alone, neighbour, fights, plays}) EXPECT_TRUE(All.Accounts.Find(kept)) << kept;
    All.Accounts.MostNewcomers = 20;
    room();
    EXPECT_EQ(All.Accounts.Find(neighbour), nullptr) << "there are far too many";
}

} // namespace
} // namespace tests
