#include <fcntl.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <ranges>
#include <thread>

#include "common/content.h"
#include "common/errors.h"
#include "lockstep/assets/asset.h"
#include "lockstep/session/protocol.h"
#include "server/accounts/account_file.h"
#include "server/battles/match_rooms.h"
#include "server/battles/matchmaking.h"
#include "server/battles/team_rooms.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/map_path.h"
#include "tests/content_folder.h"
#include "tests/server/restart.h"

using namespace server;

// Tests the services without network: accounts, tokens, matchmaking and match rooms with many users.
namespace tests {
namespace {

class ServicesTest : public testing::Test {
  protected:
    ServicesTest() {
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
    Accounts::SignedIn Guest() { return All.Accounts.ResumeSession(""); }
    std::string Search(int32_t user, int32_t version = 0) {
        wire::TicketCreateRequest request;
        request.Param.Version = version;
        request.QueueName = "battle_royale_single"; // four players in the test tables
        request.Players.push_back({user, {}});
        std::string problem;
        return All.Tickets->Create(user, request, &problem).value_or(problem);
    }
    struct TeamsPort : UserPort { // accesses the protected handler of packets
        static auto PacketHandler() { return &TeamsPort::OnPacket; }
    };
    void SendPacket(int32_t user, wire::LobbyPacketType type, const auto& packet) {
        wire::PacketWriter writer;
        packet.Serialize(writer);
        wire::PacketReader reader(writer.Data());
        (static_cast<UserPort&>(*All.Teams).*TeamsPort::PacketHandler())(user, uint8_t(type), reader);
    }
    void FormTeam(const std::vector<int32_t>& users) { // the first one is the host
        SendPacket(users.front(), wire::LobbyPacketType::OpCreateRoom,
                   wire::CreateRoomReqPacket{"Friends", "team", 3, false, 0, "", 0});
        const wire::Lobby::JoinRoomReqPacket team{All.Teams->All().front()->Id, "", 0};
        for (const int32_t user : users) SendPacket(user, wire::LobbyPacketType::OpJoinRoom, team);
    }

    Services All{{.NoBots = true}, Load()};
};

TEST_F(ServicesTest, ExcessTokensRevokeOnlyTheSameUsers) {
    auto ann = Guest(), bob = Guest();
    bob.Account->Fights = 1;
    std::vector<std::string> bobs;
    for (int i = 0; i < 8; ++i) bobs.push_back(All.Accounts.NewAccessToken(*bob.Account));
    EXPECT_EQ(All.Accounts.ByToken(bob.AccessToken), nullptr) << "the oldest is revoked";
    EXPECT_EQ(All.Accounts.ByToken(bobs.front()), bob.Account);
    EXPECT_EQ(All.Accounts.ByToken(ann.AccessToken), ann.Account);
    Restart(All.Accounts);
    EXPECT_NE(All.Accounts.ByToken(bobs.front()), nullptr);
    const int32_t user = All.Accounts.ByToken(ann.AccessToken)->Data.UserId;
    All.Accounts.Remove(user);
    EXPECT_EQ(All.Accounts.ByToken(ann.AccessToken), nullptr);
    EXPECT_TRUE(All.Accounts.ResumeSession(ann.SessionToken).IsNew);
    All.Clock.Skipped += 3 * 3'600'000;
    EXPECT_EQ(All.Accounts.ByToken(bobs.back()), nullptr);
}

TEST_F(ServicesTest, AStoredTokenOpensNoUdpConnection) {
    const std::string token = Guest().AccessToken;
    const wire::PresharedKey key(token);
    EXPECT_EQ(All.Accounts.SecretOf(key.Identity), key.Secret);
    Restart(All.Accounts);
    EXPECT_EQ(All.Accounts.SecretOf(key.Identity), "");
    ASSERT_NE(All.Accounts.ByToken(token), nullptr) << "the client's next HTTP request";
    EXPECT_EQ(All.Accounts.SecretOf(key.Identity), key.Secret);
    All.Accounts.Remove(All.Accounts.ByToken(token)->Data.UserId);
    All.SaveChanges();
    EXPECT_EQ(All.Accounts.SecretOf(key.Identity), "") << "revoked tokens would fill the memory";
}

// Signing out on a device revokes the refresh tokens of its session. That isn't possible once the session is unknown.
TEST_F(ServicesTest, ARevokedSessionRevokesItsRefreshTokens) {
    const auto isRenewed = [&](const char* name, int signInsSince) {
        const auto borrowed = All.Accounts.SignInWithPlatform("games", name); // on another person's device
        const std::string refresh = All.Accounts.NewRefreshToken(borrowed.AccessToken);
        for (; signInsSince > 0; --signInsSince) All.Accounts.SignInWithPlatform("games", name);
        return !All.Accounts.RefreshTokens(refresh).AccessToken.empty();
    };
    EXPECT_TRUE(isRenewed("Ann", 7));
    EXPECT_FALSE(isRenewed("Bob", 8)) << "the eighth sign-in revokes the first session";
}

TEST_F(ServicesTest, RepeatedSignInsOnADeviceKeepOtherSessions) {
    const auto signIn = [&](bool isLogin, char phone) {
        return All.Accounts.SignInWithPassword(isLogin, "Ann", "salt", "hash", {"", std::string(32, phone)})
            .SessionToken;
    };
    const std::string tablet = signIn(false, 't');
    for (int start = 0; start < 20; ++start) signIn(true, 'd');
    EXPECT_TRUE(All.Accounts.IsKnown(tablet));
}

TEST_F(ServicesTest, DeletedAccountsArentFriendsAfterARestart) {
    const int32_t ann = Guest().Account->Data.UserId, bob = Guest().Account->Data.UserId;
    All.Accounts.Find(ann)->Data.Friends = {bob};
    All.Accounts.Find(bob)->Data.Friends = {ann};
    Accounts::Rows all = All.Accounts.NextChanges();
    All.Accounts.Remove(ann);
    EXPECT_TRUE(All.Accounts.Find(bob)->Data.Friends.empty());
    Accounts::Stored stored;
    for (const auto& [row, text] : All.Accounts.NextChanges()) all.erase(row); // only Ann's account is written
    for (const auto& [row, text] : all) stored.Put(row.first, row.second, text);
    All.Accounts.Load(std::move(stored));
    EXPECT_TRUE(All.Accounts.Find(bob)->Data.Friends.empty());
}

TEST_F(ServicesTest, FriendshipsAreStoredForBothPlayers) {
    Account &ann = *Guest().Account, &bob = *Guest().Account;
    const int32_t other = bob.Data.UserId;
    auto isStored = [&] { return All.Accounts.NextChanges().contains({"Accounts", std::to_string(other)}); };
    All.Accounts.RequestFriendship(other, ann);
    All.Accounts.NextChanges();
    All.Accounts.AcceptFriendship(ann, other);
    EXPECT_TRUE(isStored());
    All.Accounts.EndFriendship(ann, other);
    EXPECT_TRUE(isStored());
}

TEST_F(ServicesTest, ARemovedAccountLeavesNoRows) {
    const int32_t ann = All.Accounts.SignInWithPassword(false, "Ann", "salt", "hash", {}).Account->Data.UserId,
                  bob = All.Accounts.SignInWithPlatform("games", "Bob").Account->Data.UserId;
    Accounts::Rows rows = All.Accounts.NextChanges();
    for (const int32_t user : {ann, bob}) All.Accounts.Remove(user);
    for (const auto& [row, text] : All.Accounts.NextChanges())
        if (text.empty()) rows.erase(row);
    for (const auto& [row, text] : rows) ADD_FAILURE() << row.first << " " << row.second;
}

TEST_F(ServicesTest, ANameIsFreeOnceItIsUnused) {
    auto ann = Guest(), bob = Guest();
    const int32_t user = ann.Account->Data.UserId;
    All.Accounts.Rename(*ann.Account, "Ann");
    EXPECT_TRUE(All.Accounts.IsNameTaken("Ann", bob.Account->Data.UserId));
    EXPECT_FALSE(All.Accounts.IsNameTaken("Ann", user));
    EXPECT_EQ(All.Accounts.FindByName("Ann"), std::vector{user});
    All.Accounts.Rename(*ann.Account, "Anna");
    EXPECT_FALSE(All.Accounts.IsNameTaken("Ann", 0));
    All.Accounts.Remove(user);
    EXPECT_FALSE(All.Accounts.IsNameTaken("Anna", 0));
}

TEST_F(ServicesTest, NamesIgnoreCaseAndInvisibleCharacters) {
    auto ann = Guest(), bob = Guest();
    All.Accounts.Rename(*ann.Account, "Anna 7");
    const int32_t user = bob.Account->Data.UserId;
    for (const char* name : {"Anna 7", "An\u200Bna 7", "anna  7", "Anna\u00A07", "Anna\u2060 7"})
        EXPECT_TRUE(All.Accounts.IsNameTaken(name, user)) << name;
    for (const char* name : {"Anna 8", "\u00C4nna 7", "\u0410\u043D\u043D\u0430 7"})
        EXPECT_FALSE(All.Accounts.IsNameTaken(name, user)) << name;
    EXPECT_EQ(All.Accounts.Rename(*ann.Account, "ANNA 7"), nullptr) << "Ann may change the case of her own name";
    EXPECT_EQ(All.Accounts.Rename(*bob.Account, GuestName(user + 1)), nullptr);
    EXPECT_EQ(Guest().Account->Data.UserId, user + 2) << "an id is skipped if its default name is taken";
    EXPECT_EQ(NormalizeName(" \u3000Ann\t\u00A0 Bee\uFEFF\n"), "Ann Bee");
    const std::string good[] = {"a",
                                "Anna :>",
                                "\u5F20\u4F1F",
                                "\u0639\u0644\u064A",
                                "\u0930\u093E\u091C",
                                "\u2764\uFE0F Leo",
                                "\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980\U0001F980"};
    for (const std::string& name : good) EXPECT_TRUE(IsValidName(NormalizeName(name))) << name;
    const std::string bad[] = {"",
                               " ",
                               "a|b",
                               "<Anna",
                               "a\x01",
                               "a\x80",
                               "x" + std::string(99, '\x80'),
                               "\u2060",
                               "\u202Eann",
                               "\u2066ann\u2069",
                               "\xED\xA0\x80",
                               "\xC0\xAF",
                               std::string(17, 'a')};
    for (const std::string& name : bad) EXPECT_FALSE(IsValidName(NormalizeName(name))) << name;
}

// Players can't renew their sessions while the server is off, and a guest without one loses the account.
TEST_F(ServicesTest, SessionsDontExpireWhileTheServerIsOff) {
    const auto ann = Guest(), bob = Guest();
    Accounts::Rows kept;
    for (const int64_t daysOff : {200, 0}) {
        for (const auto& [row, text] : All.Accounts.NextChanges()) kept[row] = text;
        Accounts::Stored stored;
        for (auto& [row, text] : kept) {
            if (row.first == "Sessions") {
                auto session = common::FromJson<Token>(text);
                session.Until -= daysOff * 24 * 3'600'000;
                text = common::ToJson(session);
            }
            stored.Put(row.first, row.second, text);
        }
        All.Accounts.Load(std::move(stored));
        EXPECT_FALSE(All.Accounts.ResumeSession(ann.SessionToken).IsNew);
    }
    EXPECT_FALSE(All.Accounts.ResumeSession(bob.SessionToken).IsNew) << "bob returns only after the second restart";
}

TEST_F(ServicesTest, MatchesAreFilledInOrderOfWaitingTime) {
    std::vector<int32_t> users;
    std::vector<std::string> tickets;
    for (int i = 0; i < 42; ++i) {
        users.push_back(Guest().Account->Data.UserId);
        tickets.push_back(Search(users.back()));
    }
    All.Tickets->Leave(users[0], tickets[1]); // the ticket of another search: no effect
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
    EXPECT_EQ(All.Tickets->Get(users[41], tickets[41])->State, wire::MatchTicketState::MatchFound);
    Search(users[0]);
    EXPECT_EQ(All.Matches->RoomOf(users[0]), nullptr) << "a new search gives up the place in the old battle";
    EXPECT_EQ(All.Matches->RoomOf(users[3]), first);
}

TEST_F(ServicesTest, TicketsThatArentPolledArentMatched) {
    All.Options.TicketPollTimeout = 50;
    std::vector<int32_t> users;
    std::vector<std::string> tickets;
    auto search = [&] { tickets.push_back(Search(users.emplace_back(Guest().Account->Data.UserId))); };
    search();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    for (int i = 0; i < 4; ++i) search();
    while (!All.Matches->RoomOf(users[1])) {
        for (size_t i = 1; i < users.size(); ++i) All.Tickets->Get(users[i], tickets[i]);
        All.Tickets->Advance();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(All.Matches->RoomOf(users[1])->Invited(), std::vector(users.begin() + 1, users.end()));
    EXPECT_TRUE(All.Tickets->IsWaiting(users[0]));
}

TEST_F(ServicesTest, LeavingABattleTwiceHasNoFurtherEffect) {
    const int32_t ann = Guest().Account->Data.UserId, bob = Guest().Account->Data.UserId;
    All.Matches->Open(All.Tables.Modes.front(), {{ann, 0, {}}, {bob, 1, {}}});
    MatchRoom& room = *All.Matches->RoomOf(ann);
    for (int i = 0; i < 2; ++i) room.OnLeave(ann);
    EXPECT_EQ(std::ranges::count(room.Packet().Players, ann, &wire::MatchPlayerPacket::Id), 0);
    EXPECT_EQ(All.Matches->RoomOf(ann), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(bob), &room);
}

// An outdated client may run on another device of the user, beside the one that plays.
TEST_F(ServicesTest, OnlyANewerClientGivesUpThePlace) {
    const int32_t ann = Guest().Account->Data.UserId;
    All.Matches->Open(All.Tables.Modes.front(), {{ann, 0, {}}}, 5);
    EXPECT_NE(All.Matches->RoomOf(ann, 5), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(ann, 4), nullptr);
    EXPECT_NE(All.Matches->RoomOf(ann), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(ann, 6), nullptr);
    EXPECT_EQ(All.Matches->RoomOf(ann), nullptr);
}

TEST_F(ServicesTest, BattlesWithoutPlayersFreeTheirMemory) {
    All.Options.EmptyRoomTimeout = 0;
    std::vector<int32_t> users;
    for (int i = 0; i < 1000; ++i) users.push_back(Guest().Account->Data.UserId);
    const size_t before = mallinfo2().uordblks;
    for (const int32_t user : users) All.Matches->Open(All.Tables.Modes.front(), {{user, 0, {}}});
    const size_t full = mallinfo2().uordblks;
    for (int i = 0; i < 3; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        All.Matches->Advance();
    }
    EXPECT_LT(mallinfo2().uordblks, before + (full - before) / 10);
}

class Battles : public ServicesTest {
  protected:
    int32_t Player() { return Guest().Account->Data.UserId; }
    MatchRoom& Fight(const std::vector<int32_t>& users, size_t come = SIZE_MAX) {
        std::vector<Seat> seats;
        for (const int32_t user : users) seats.push_back({user, int32_t(seats.size()), {}});
        All.Matches->Open(All.Tables.Modes.front(), seats);
        MatchRoom& room = *All.Matches->All().back();
        sim::RuntimeConfig config;
        config.Seed = room.Packet().Seed;
        config.Map = lockstep::AssetRef<lockstep::SimMap>(
            lockstep::AssetIdOf(sim::MapAssetPath(All.Tables.Modes.front().MapName)));
        lockstep::JoinMessage join;
        join.Setup = {sim::Frame::MaxPlayers, 30, 30, sim::RuntimeConfig::ToByteArray(config)};
        for (const int32_t user : users | std::views::take(come)) {
            room.Join(user);
            room.OnSession(user, {uint8_t(lockstep::SessionMessage::Join), lockstep::EncodeMessage(join), {}});
        }
        return room;
    }
};

// Friends from the same team keep their place in a battle that has begun.
TEST_F(Battles, AbsentFriendsKeepTheirPlaceButGetNoResult) {
    const int32_t ann = Player(), bob = Player(), cem = Player();
    FormTeam({ann, bob});
    MatchRoom& room = Fight({ann, cem, bob}, 2);
    room.Begin();
    ASSERT_TRUE(room.HasPlace(bob));
    room.OnClosed(cem);
    room.Finish();
    room.OnClosed(ann);
    EXPECT_EQ(All.Accounts.Find(ann)->Data.Met, (std::vector{cem, bob}));
    EXPECT_EQ(All.Accounts.Find(cem)->Data.Met, (std::vector{bob, ann})) << "Cem lost the connection, not the result";
    EXPECT_TRUE(All.Accounts.Find(bob)->Data.Met.empty()) << "Bob never joined the battle";
}

// Players may keep their game open while the server gets new content.
TEST_F(ServicesTest, GamesWithOtherContentLearnWhyTheyCantPlay) {
    const int32_t version = All.Options.Version = ServerTables::ContentVersion(), ann = Guest().Account->Data.UserId;
    EXPECT_GT(version, 1) << "the game's version in BaseConfig";
    EXPECT_EQ(Search(ann, version - 1), wire::GameOutdated);
    EXPECT_EQ(Search(ann, version + 1), wire::ServerOutdated);
    EXPECT_FALSE(All.Tickets->IsWaiting(ann));
    Search(ann, version);
    EXPECT_TRUE(All.Tickets->IsWaiting(ann));
    for (const int32_t each : {version - 1, version}) {
        SendPacket(ann, wire::LobbyPacketType::OpCreateRoom,
                   wire::CreateRoomReqPacket{"Ann", "team", 3, false, 0, "", each});
        const int32_t room = All.Teams->All().front()->Id;
        SendPacket(ann, wire::LobbyPacketType::OpJoinRoom, wire::Lobby::JoinRoomReqPacket{room, "", each});
        EXPECT_EQ(All.Teams->RoomOf(ann) != nullptr, each == version);
        EXPECT_EQ(All.Tickets->IsWaiting(ann), each != version) << "joining a team ends the player's own search";
    }
}

TEST_F(ServicesTest, LeavingATeamEndsOnlyTheMembersSearch) {
    const int32_t ann = Guest().Account->Data.UserId, bob = Guest().Account->Data.UserId;
    FormTeam({ann, bob});
    SendPacket(bob, wire::LobbyPacketType::OpUpdatePlayer,
               wire::UpdatePlayerReqPacket{wire::LobbyPlayerState::Ready, 0, 0, ""});
    SendPacket(ann, wire::LobbyPacketType::OpUpdateRoom,
               wire::UpdateRoomReqPacket{wire::LobbyRoomState::Matching, false, 0, ""});
    wire::TicketCreateRequest request;
    request.QueueName = "team";
    request.Players = {{ann, {}}, {bob, {}}};
    std::string problem;
    ASSERT_TRUE(All.Tickets->Create(ann, request, &problem)) << problem;
    ASSERT_TRUE(All.Tickets->IsWaiting(bob));
    SendPacket(bob, wire::LobbyPacketType::OpLeaveRoom, wire::Lobby::LeaveRoomReqPacket{});
    EXPECT_FALSE(All.Tickets->IsWaiting(bob));
    EXPECT_TRUE(All.Tickets->IsWaiting(ann));
}

TEST_F(ServicesTest, StartingAtOnceWithBotsMatchesNoOthers) {
    const int32_t ann = Guest().Account->Data.UserId, bob = Guest().Account->Data.UserId,
                  cem = Guest().Account->Data.UserId;
    const std::string anns = Search(ann), bobs = Search(bob);
    Search(cem);
    EXPECT_FALSE(All.Tickets->Complete(bob, anns)) << "another user's ticket";
    EXPECT_TRUE(All.Tickets->Complete(bob, bobs));
    while (!All.Matches->RoomOf(bob)) {
        All.Tickets->Advance();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(All.Matches->RoomOf(bob)->Invited(), std::vector{bob});
    EXPECT_TRUE(All.Tickets->IsWaiting(ann) && All.Tickets->IsWaiting(cem));
}

TEST_F(ServicesTest, TheTicketCacheAnswersOnlyItsOwner) {
    auto ann = Guest(), bob = Guest();
    const std::string ticket = Search(ann.Account->Data.UserId);
    const auto told = All.Tickets->All().at(ticket).Status;
    All.TicketStates.Add(ann.AccessToken, told);
    auto count = [&](const std::string& token) {
        told->LastPoll = 0; // the time of the last request: long ago
        return All.TicketStates.Count(token, ticket);
    };
    EXPECT_EQ(count(ann.AccessToken), 1);
    EXPECT_EQ(All.TicketStates.Count(ann.AccessToken, ticket), std::nullopt) << "too frequent: a cache miss";
    EXPECT_EQ(count(bob.AccessToken), std::nullopt);
    All.Tickets->Leave(ann.Account->Data.UserId);
    EXPECT_EQ(count(ann.AccessToken), std::nullopt);
}

TEST_F(ServicesTest, UnusedGuestAccountsAreDeleted) {
    auto user = [this] { return Guest().Account->Data.UserId; };
    const int32_t guest = user(), player = user(), friendly = user(), searching = user(), owner = user();
    const int32_t regular = user();
    const int32_t named = All.Accounts.SignInWithPassword(false, "Ann", "salt", "hash").Account->Data.UserId;
    All.Accounts.Find(player)->Fights = 1;
    All.Accounts.Find(regular)->DaysBack = 1;
    All.Accounts.Find(owner)->Data.Gold = 200; // for the first lesson
    All.Accounts.Find(friendly)->FriendRequests.push_back(player);
    All.Accounts.AcceptFriendship(*All.Accounts.Find(friendly), player);
    Restart(All.Accounts);
    auto pass = [this] {
        for (int i = 0; i < 10; ++i) All.DeleteInactiveGuests();
    };
    pass();
    EXPECT_EQ(All.Accounts.All().size(), 7u);
    All.Matches->Open(All.Tables.Modes.front(), {{searching, 0, {}}});
    All.Clock.Skipped += 3 * 3'600'000;
    pass();
    EXPECT_NE(All.Accounts.Find(guest), nullptr) << "kept while there are spare accounts";
    All.Accounts.CleanupThreshold = 3;
    pass();
    EXPECT_EQ(All.Accounts.Find(guest), nullptr);
    EXPECT_NE(All.Accounts.Find(searching), nullptr);
    All.Clock.Skipped += 29ll * 24 * 3'600'000;
    pass();
    for (int32_t kept : {player, friendly, named, owner, regular}) EXPECT_NE(All.Accounts.Find(kept), nullptr) << kept;
    All.Accounts.CleanupThreshold = 1;
    All.Clock.Skipped += 30ll * 24 * 3'600'000;
    pass();
    for (int32_t gone : {friendly, named, owner}) EXPECT_EQ(All.Accounts.Find(gone), nullptr) << gone;
    for (int32_t kept : {player, regular}) EXPECT_NE(All.Accounts.Find(kept), nullptr) << kept;
}

TEST_F(ServicesTest, NobodyIsInactiveWhileTheServerIsOff) {
    const int32_t user = Guest().Account->Data.UserId;
    auto stored = [this] {
        Accounts::Stored all;
        for (const auto& [row, text] : All.Accounts.NextChanges())
            if (!text.empty()) all.Put(row.first, row.second, text);
        return all;
    };
    constexpr int64_t Month = 30ll * 24 * 3'600'000;
    Accounts::Stored before = stored();
    before.Accounts.at(user)->OfflineSince -= Month;
    before.Accounts.at(user)->StoredHash = 0; // as this differs from what was stored
    for (auto& [hash, session] : before.Sessions) session.Until -= Month;
    All.Accounts.Load(std::move(before));
    All.Accounts.CleanupThreshold = 0;
    EXPECT_TRUE(All.Accounts.NextInactive(10).empty());
    All.Accounts.Load(stored());
    EXPECT_TRUE(All.Accounts.NextInactive(10).empty()) << "after the next start";
    All.Clock.Skipped += Month;
    EXPECT_EQ(All.Accounts.NextInactive(10).size(), 1u);
}

TEST_F(ServicesTest, OnlyTheLatestReportsAreKept) {
    for (int i = 0; i <= 1000; ++i) All.Accounts.AddReport("Crashes", std::to_string(i));
    const auto& crashes = All.Accounts.Reports().at("Crashes");
    EXPECT_EQ(crashes.size(), 1000u);
    EXPECT_EQ(crashes.begin()->second + " " + crashes.rbegin()->second, "1 1000");
    const auto rows = All.Accounts.NextChanges();
    EXPECT_EQ(std::ranges::count_if(rows, [](const auto& row) { return row.second.empty(); }), 1);
}

// They would act on the terminal of an operator who reads the reports.
TEST_F(ServicesTest, ReportsAreStoredWithoutControlCharacters) {
    const std::string crash = "\x1b[2J\r \u009B2J\x7f \\u001b C:\\users\n\tat \"main\" \u0416\u00A0\xc2";
    All.Accounts.AddReport("Crashes", common::ToJson(crash));
    const std::string stored = All.Accounts.Reports().at("Crashes").begin()->second;
    EXPECT_EQ(common::FromJson<std::string>(stored), "?[2J? ?2J? \\u001b C:\\users\n\tat \"main\" \u0416\u00A0\xc2");
}

// On a full disk a server couldn't start again with a file that has no tables yet.
TEST_F(ServicesTest, TheDatabaseStaysEmptyUntilThereAreAccounts) {
    const std::string file = testing::TempDir() + "empty" + std::to_string(getpid()) + ".db";
    {
        const AccountFile data(file, All.Accounts, [](int64_t) {});
    }
    EXPECT_TRUE(std::filesystem::is_empty(file));
    std::filesystem::remove(file);
}

// Otherwise players would play for days before somebody notices that nothing is stored.
TEST_F(ServicesTest, NewDatabasesThatCantBeWrittenAreRefused) {
    const std::string file = testing::TempDir() + "unwritable" + std::to_string(getpid()) + ".db";
    const int reader = open(file.c_str(), O_RDWR | O_CREAT, 0600);
    // Blocks SQLite's shared bytes against writing.
    struct flock lock{.l_type = F_RDLCK, .l_whence = SEEK_SET, .l_start = 0x40000002, .l_len = 510, .l_pid = 0};
    ASSERT_EQ(fcntl(reader, F_OFD_SETLK, &lock), 0);
    EXPECT_THROW(AccountFile(file, All.Accounts, [](int64_t) {}, true), common::InvalidOperationError);
    AccountFile(file, All.Accounts, [](int64_t) {}, false); // plays without storing
    close(reader);
    AccountFile(file, All.Accounts, [](int64_t) {}, true);
    std::filesystem::remove(file);
}

// Two servers would overwrite each other's changes.
TEST_F(ServicesTest, TheDatabaseIsLockedAgainstOtherServers) {
    const std::string file = testing::TempDir() + "locked" + std::to_string(getpid()) + ".db";
    const auto use = [&] { AccountFile(file, All.Accounts, [](int64_t) {}); };
    const int older = open(file.c_str(), O_RDWR | O_CREAT, 0600);
    ASSERT_EQ(flock(older, LOCK_EX), 0); // as servers before this one do
    EXPECT_THROW(use(), common::InvalidOperationError);
    close(older);
    const AccountFile data(file, All.Accounts, [](int64_t) {});
    EXPECT_THROW(use(), common::InvalidOperationError);
    std::filesystem::remove(file);
}

} // namespace
} // namespace tests
