#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "common/errors.h"
#include "tests/client/net/server_fixture.h"

using namespace client;

namespace tests {

using namespace wire;

namespace {

class TeamRoom : public ServerFixture {
  protected:
    TeamRoom() : ServerFixture({.BotsFrom = 0, .FillAfter = 600'000}), Team(LobbyTeamUtils::Instance()) {
        MatchUtils::ModeId = 0;
        MatchUtils::SetModeByQueueName("team");
        Wait(ServerUtils::UpdateServerInfoAsync({}, {}));
        Until([this] { return !Team.isConnect && !Team.LobbyNetwork.IsConnected(); });
        Team.OnConnectCallback = [this](bool ok, const std::string& text) { Reported = (ok ? "+" : "-") + text; };
        Team.OnJoinRoomCallback = Team.OnConnectCallback;
        Team.Connect();
        EXPECT_TRUE(Reports("+Connected successfully"));
    }
    ~TeamRoom() override {
        Team.Disconnect(true, nullptr);
        Until([this] { return !Team.isConnect; });
        Team.OnConnectCallback = Team.OnJoinRoomCallback = nullptr;
    }
    bool Reports(const std::string& wanted) {
        if (!Until([&] { return Reported == wanted; })) return false;
        Reported.clear();
        return true;
    }
    bool Await(const std::function<bool()>& test, int milliseconds = 5000) {
        auto serve = [&] {
            for (auto& each : Friends) each->Serve();
            return test();
        };
        return Until(serve, milliseconds);
    }
    Friend& Invite(int32_t room) {
        Friends.push_back(std::make_unique<Friend>(SignIn(), Server->Port() + 2));
        Friend& guest = *Friends.back();
        EXPECT_TRUE(Await([&] { return guest.Peer != 0; }));
        guest.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", 5});
        EXPECT_TRUE(Await([&] { return guest.Room.Id == room; }));
        return guest;
    }
    int32_t Create() {
        std::string id;
        Team.QuickCreateRoom(false, 0, [&](bool ok, const std::string& text) { id = ok ? text : "0"; });
        EXPECT_TRUE(Until([&] { return !id.empty() && Team.IsInRoom(); }));
        return std::atoi(id.c_str());
    }

    // Starts a battle of these players, with a ticket made by one of them.
    void FindMatch(const SignedIn& asks, const std::vector<int32_t>& players) {
        TicketCreateRequest request;
        request.QueueName = "team";
        for (int32_t id : players) request.Players.push_back({id, {}});
        request.Param = {true, BaseConfig::Version()}; // starts at once, with bots
        const std::string answer = Post(asks, "/match/ticket/create", common::ToJson(request));
        EXPECT_NE(answer.find("TicketId"), std::string::npos) << answer;
        EXPECT_TRUE(Until([&] { return Post(asks, "/match/room/check", "").find("ServerPort") != std::string::npos; }));
    }
    std::string Post(const SignedIn& who, const std::string& path, std::string body) {
        return engine::SendWeb({.Url = Server->BaseUrl() + path,
                                .Method = "POST",
                                .Headers = {{"user-token", who.AccessToken}},
                                .Body = std::move(body)})
            .Wait()
            .Body;
    }

    LobbyTeamUtils& Team;
    std::string Reported;
    std::vector<std::unique_ptr<Friend>> Friends;
};

TEST_F(TeamRoom, ATeamQueuesAndItsNewHostTakesTheTicketOver) {
    int32_t room = Create();
    ASSERT_GE(room, 100000);
    EXPECT_TRUE(Team.IsHostByUserId(0));
    EXPECT_EQ(Team.CustomData().matchQueueKey, "team");
    Friend& guest = Invite(room);
    ASSERT_TRUE(Await([&] { return Team.RoomData().Players.size() == 2; }));

    std::string answer;
    auto tell = [&](bool, const std::string& text) { answer = text; };
    LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t(LobbyRoomState::Matching), {}, tell);
    ASSERT_TRUE(Await([&] { return answer == "NotAllPlayerReady"; }));
    guest.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Ready, 0, 0, "{}"});
    ASSERT_TRUE(Await([&] { return LobbyTeamUtils::IsReady(Team.GetPlayerById(guest.User.PlayerId).State); }));
    LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t(LobbyRoomState::Matching), {}, tell);
    ASSERT_TRUE(Await([&] { return answer == "Success"; }));

    // Two changes in a row: the second keeps the first.
    LobbyTeamUtils::SetCustomData(R"({"matchTicketId": "t", "matchSenderId": 7, "startMatchTime": 99})", true);
    LobbyTeamUtils::UpdateMatchPlayerCount(4);
    ASSERT_TRUE(Await([&] { return Team.CustomData().playerCount == 4; }));
    EXPECT_EQ(Team.CustomData().matchTicketId, "t");
    EXPECT_EQ(Team.GetRoomCustomDataByKey("startMatchTime").As<int64_t>(), 99);
    EXPECT_EQ(MatchUtils::StartMatchTime, 99);
    // The ticket's sender isn't the host, so the host has taken the ticket over.
    EXPECT_TRUE(Receives("Match_UpdateTicket"));
    ASSERT_TRUE(Await([&] { return Team.CustomData().matchSenderId == Me.PlayerId; }));

    // A host who returns from a battle first can't start the next one without the teammate.
    LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t(LobbyRoomState::Playing), {}, tell);
    std::string next;
    LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t(LobbyRoomState::Matching), {},
                                               [&](bool, const std::string& text) { next = text; });
    ASSERT_TRUE(Await([&] { return !next.empty(); }));
    EXPECT_EQ(answer, "NotEnoughPermission") << "there is no battle yet";
    EXPECT_EQ(next, "Success");
    FindMatch(Me, {Me.PlayerId, guest.User.PlayerId});
    EXPECT_TRUE(Receives("OnMatchFound")) << "the former host was disconnected before sharing the ticket";
    LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t(LobbyRoomState::Playing), {}, tell);
    ASSERT_TRUE(Await([&] { return answer == "Success" && guest.Room.State == LobbyRoomState::Playing; }));
    guest.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Playing, 0, 0, "{}"});
    ASSERT_TRUE(Await([&] { return LobbyTeamUtils::IsPlayerGameing(Team.GetPlayerById(guest.User.PlayerId).State); }));
    LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t(LobbyRoomState::Matching), {}, tell);
    ASSERT_TRUE(Await([&] { return answer == "NotAllPlayerReady"; }));

    answer.clear();
    Team.LeaveRoom(tell);
    ASSERT_TRUE(Await([&] { return answer == "Success" && guest.Room.HostId == guest.User.PlayerId; }));
    EXPECT_FALSE(Team.IsInRoom());
}

TEST_F(TeamRoom, MembersGetTheBattlesAddressFromTheServer) {
    Friends.push_back(std::make_unique<Friend>(SignIn(), Server->Port() + 2));
    Friend& host = *Friends.back();
    ASSERT_TRUE(Await([&] { return host.Peer != 0; }));
    host.Ask(LobbyPacketType::OpCreateRoom,
             CreateRoomReqPacket{"Room", "team", 3, true, 0, R"({"matchQueueKey":"team"})", 5});
    ASSERT_TRUE(Await([&] { return !host.Types.empty(); }));
    auto list = Wait(Team.LobbyService.FilterRecruitListAsync({5, "team", 0}));
    ASSERT_TRUE(list && list->Data && list->Data->size() == 1);
    int32_t room = list->Data->front().Id;
    host.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", 5});
    Team.JoinRoom(room);
    ASSERT_TRUE(Await([&] { return Team.IsInRoom() && host.Room.Players.size() == 2; }));
    EXPECT_EQ(Reported, "+Successfully");
    Team.UpdateRoom(false, -1, -1, [this](bool, const std::string& text) { Reported = text; }, {});
    EXPECT_EQ(Reported, "You are not the host");

    auto begin = [&] { // with another machine's address, which would receive the members' tokens
        for (int i = 0; i < 2; ++i)
            host.Ask(LobbyPacketType::OpUpdateRoom,
                     UpdateRoomReqPacket{LobbyRoomState::Playing, false, 0,
                                         R"({"ip":"1.2.3.4","port":5,"matchQueueKey":"team"})"});
    };
    begin();
    EXPECT_FALSE(Receives("OnMatchFound", 500)) << "there is no battle";
    EXPECT_EQ(Team.RoomData().State, LobbyRoomState::Waiting);
    TicketCreateRequest early;
    early.QueueName = "team";
    early.Players = {{host.User.PlayerId, {}}, {Me.PlayerId, {}}};
    EXPECT_NE(Post(host.User, "/match/ticket/create", common::ToJson(early)).find("NotAllPlayerReady"),
              std::string::npos)
        << "members who aren't ready can't be matched";
    Team.UpdatePlayer(int32_t(LobbyPlayerState::Ready), 0, 0);
    ASSERT_TRUE(Await([&] { return LobbyTeamUtils::IsReady(Team.GetPlayerById(0).State); }));
    const char* odd = R"({"matchQueueKey":"team","called":1e999})"; // no double is so large
    host.Ask(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Matching, false, 0, odd});
    ASSERT_TRUE(Await([&] { return Team.IsMatching2(); }));
    FindMatch(host.User, {host.User.PlayerId, Me.PlayerId});
    EXPECT_TRUE(Receives("OnMatchFound"));
    begin();
    EXPECT_FALSE(Receives("OnMatchFound", 300));
    EXPECT_EQ(BattleMatchData::Ip, "127.0.0.1");
    EXPECT_EQ(BattleMatchData::Port, Server->Port() + 3);

    host.Ask(LobbyPacketType::OpKickOut, KickOutReqPacket{Me.PlayerId});
    ASSERT_TRUE(Await([&] { return !Team.IsInRoom(); }));
    EXPECT_TRUE(Receives("On_Player_Kick_Out"));
}

TEST_F(TeamRoom, InvalidPlayerDataAreReadAsEmpty) {
    Friend& guest = Invite(Create());
    ASSERT_TRUE(Await([&] { return Team.RoomData().Players.size() == 2; }));
    for (const char* rubbish : {"no data", "[1]", "{\"growthLevel\": 3", "7"})
        guest.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Ready, 0, 0, rubbish});
    guest.Ask(LobbyPacketType::OpUpdatePlayer,
              UpdatePlayerReqPacket{LobbyPlayerState::Ready, 0, 0, R"({"growthLevel": "high", "headId": 3})"});
    ASSERT_TRUE(Await([&] { return LobbyTeamUtils::IsReady(Team.GetPlayerById(guest.User.PlayerId).State); }));
    EXPECT_EQ(Team.GetPlayerById(guest.User.PlayerId).CustomData, R"({"growthLevel": "high", "headId": 3})");
    EXPECT_EQ(Team.GetPlayerCustomData(guest.User.PlayerId).headId, 0) << "invalid data are read as empty";
}

TEST_F(TeamRoom, FrequentChangesAreThrottled) {
    Friend& guest = Invite(Create());
    ASSERT_TRUE(Await([&] { return Team.RoomData().Players.size() == 2; }));
    guest.Types.clear();
    for (int i = 1; i <= 15; ++i)
        LobbyTeamUtils::SetCustomData("{\"startMatchTime\": " + std::to_string(i) + "}", true);
    ASSERT_TRUE(Await([&] { return guest.Room.CustomData.find("15") != std::string::npos; }))
        << "the last change is sent";
    EXPECT_LT(std::ranges::count(guest.Types, LobbyPacketType::UpdateRoom), 12);
}

// Players with different versions would simulate different battles.
TEST_F(TeamRoom, AMemberWithAnotherVersionLeavesTheRoom) {
    const int32_t room = Create();
    Invite(room);
    ASSERT_TRUE(Await([&] { return Team.RoomData().Players.size() == 2; }));
    Team.Disconnect(true, nullptr);
    ASSERT_TRUE(Await([&] { return !Team.isConnect; }));
    BaseConfig::Instance().version = 6;
    Team.Connect();
    EXPECT_TRUE(Await([&] { return Reported == "-Version not match"; })) << Reported;
    EXPECT_TRUE(Await([&] { return Friends[0]->Room.Players.size() == 1; }));
    EXPECT_FALSE(Team.IsInRoom());
}

TEST_F(TeamRoom, DeletedAccountsLeaveTheirTeam) {
    const int32_t room = Create();
    Friend& guest = Invite(room);
    ASSERT_TRUE(Await([&] { return Team.RoomData().Players.size() == 2; }));
    engine::WebCall removal = engine::SendWeb({.Url = Server->BaseUrl() + "/v1/client/account/fall",
                                               .Method = "POST",
                                               .Headers = {{"Authorization", "Bearer " + guest.User.AccessToken}},
                                               .Body = "{}"});
    EXPECT_TRUE(Await([&] { // later requests of the deleted account do no harm
        guest.Ask(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket());
        guest.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", 5});
        return removal.IsDone() && Team.RoomData().Players.size() == 1;
    }));
    EXPECT_EQ(Server->State().find("\"userId\": " + std::to_string(guest.User.PlayerId)), std::string::npos);
}

TEST_F(TeamRoom, AnswersEveryFailureOnce) {
    Team.Connect();
    EXPECT_TRUE(Reports("+Already connected"));
    Team.JoinRoom(1);
    EXPECT_TRUE(Reports("-The room has been disbanded"));
    MatchUtils::SetModeByQueueName("battle_royale_single");
    Team.QuickCreateRoom(false, 0, Team.OnConnectCallback);
    EXPECT_TRUE(Reports("-Room size is invalid"));
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    EXPECT_TRUE(Reports("-Disconnected"));
    EXPECT_THROW(Team.LeaveRoom(nullptr), common::ArgumentError);
    EXPECT_EQ(NetworkUtils::RequestCounter, 0);
    Server->Admin(R"([{"On": "/room/check", "Do": "refuse", "Text": ""}, {"On": "team key", "Do": "refuse"}])");
    Team.Connect();
    EXPECT_TRUE(Reports("-Check Room failed"));
    Team.Connect();
    EXPECT_TRUE(Reports("-Disconnected"));
    Team.Connect();
    EXPECT_TRUE(Reports("+Connected successfully")) << Reported;
}

TEST_F(TeamRoom, TwoAttemptsOnASlowNetworkMakeOneConnection) {
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Reports("-Disconnected"));
    Server->Admin(R"({"On": "/room/check", "Do": "delay", "Ms": 400, "Skip": 1, "Times": 1})");
    Team.Connect();
    Team.Connect();
    EXPECT_TRUE(Reports("+Connected successfully"));
    EXPECT_FALSE(Receives("Account_Login_Elsewhere", 800)) << "a second connection would count as another device";
}

// An older device that reconnects, such as a phone that wakes up, must not disconnect the newer one.
TEST_F(TeamRoom, TheNewerOfTwoDevicesStaysConnected) {
    Friends.push_back(std::make_unique<Friend>(SignInAsGuest(Server->BaseUrl(), Me.SessionToken), Server->Port() + 2));
    EXPECT_TRUE(Receives("Account_Login_Elsewhere"));
    ASSERT_TRUE(Await([&] { return Friends[0]->Peer != 0 && !Team.isConnect; }));
    Team.Connect();
    EXPECT_FALSE(Receives("Lobby_Connected", 500)) << "a replaced device doesn't reconnect";
    GameData::IsSignedInElsewhere = false; // the device hasn't heard of the newer one yet
    Team.Connect();
    EXPECT_TRUE(Receives("Account_Login_Elsewhere"));
    EXPECT_FALSE(Await([&] { return !Friends[0]->Types.empty(); }, 500));
}

TEST_F(TeamRoom, ANewerDeviceOfTheHostKeepsTheTicket) {
    Friend& guest = Invite(Create());
    guest.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Ready, 0, 0, "{}"});
    ASSERT_TRUE(Await([&] { return LobbyTeamUtils::IsReady(Team.GetPlayerById(guest.User.PlayerId).State); }));
    LobbyTeamUtils::UpdateRoomData(int32_t(LobbyRoomState::Matching), {});
    ASSERT_TRUE(Await([&] { return Team.IsMatching2(); }));
    MatchUtils::SetQueueName("team");
    MatchUtils::SetPlayers({{Me.PlayerId, {}}, {guest.User.PlayerId, {}}});
    MatchUtils::Match({});
    ASSERT_TRUE(Until([] { return !MatchManager::Instance().TicketId().empty(); }));
    Friend newer(SignInAsGuest(Server->BaseUrl(), Me.SessionToken), Server->Port() + 2);
    ASSERT_TRUE(Await([&] {
        newer.Serve();
        return GameData::IsSignedInElsewhere;
    }));
    EXPECT_FALSE(MatchManager::Instance().IsMatching());
    Await([&] { return guest.Room.HostId == guest.User.PlayerId; });
    EXPECT_FALSE(Until([&] { return Server->State().find("\"Players\": 2, \"State\": 1") == std::string::npos; }, 500));
}

TEST_F(TeamRoom, ADisconnectedMemberKeepsTheirPlaceForAMinute) {
    Friend& guest = Invite(Create());
    ASSERT_TRUE(Await([&] { return Team.RoomData().Players.size() == 2; }));
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(guest.User.PlayerId) + "}");
    ASSERT_TRUE(Await([&] { return !Team.GetPlayerById(guest.User.PlayerId).IsConnected; }));
    Server->Admin(R"({"Act": "skip", "Ms": 40000})");
    EXPECT_FALSE(Until([&] { return Team.RoomData().Players.size() < 2; }, 300));
    Server->Admin(R"({"Act": "skip", "Ms": 20000})");
    EXPECT_TRUE(Until([&] { return Team.RoomData().Players.size() < 2; }));
}

TEST_F(TeamRoom, ALeaveThatIsLostWithTheConnectionIsRepeated) {
    Create();
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    bool hasLeft = false;
    Team.LeaveRoom([&](bool ok, const std::string&) { hasLeft = ok; });
    ASSERT_TRUE(Reports("-Disconnected"));
    Team.Connect();
    EXPECT_TRUE(Until([&] { return hasLeft && !Team.IsMoving(); }));
    EXPECT_FALSE(Team.IsInRoom());
}

TEST_F(TeamRoom, ALostPlaceKeepsNobodyFromAnotherTeam) {
    Friends.push_back(std::make_unique<Friend>(SignIn(), Server->Port() + 2));
    Friend& host = *Friends.back();
    ASSERT_TRUE(Await([&] { return host.Peer != 0; }));
    host.Ask(LobbyPacketType::OpCreateRoom, CreateRoomReqPacket{"Room", "team", 3, true, 0, "{}", 5});
    ASSERT_TRUE(Await([&] { return !host.Types.empty(); }));
    const auto list = Wait(Team.LobbyService.FilterRecruitListAsync({5, "team", 0}));
    ASSERT_TRUE(list && list->Data && list->Data->size() == 1);
    const int32_t room = list->Data->front().Id;
    host.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", 5});
    Create();
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Reports("-Disconnected"));
    Team.JoinRoom(room);
    ASSERT_TRUE(Reports("-Already in the room"));
    Team.JoinRoom(room);
    EXPECT_TRUE(Await([&] { return Team.IsInRoom() && host.Room.Players.size() == 2; }));
}

// The report that a player's battle is over can be lost with the connection; the team would wait forever.
TEST_F(TeamRoom, AReconnectCorrectsAnOutdatedPlayingState) {
    Create();
    Team.UpdatePlayer(int32_t(LobbyPlayerState::Playing), 0, 0);
    const auto isSeenToPlay = [&] { return LobbyTeamUtils::IsPlayerGameing(Team.GetPlayerById(0).State); };
    ASSERT_TRUE(Await(isSeenToPlay));
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Reports("-Disconnected"));
    Team.Connect();
    EXPECT_TRUE(Await([&] { return Team.IsInRoom() && !isSeenToPlay(); }));
}

// The host reports the end of a battle. If it were lost while the host is away, no member could get ready again.
TEST_F(TeamRoom, ATeamsBattleEndsWhileTheHostIsAway) {
    Friend& guest = Invite(Create());
    auto setState = [&](LobbyPlayerState state) {
        guest.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{state, 0, 0, "{}"});
        return Await([&] { return Team.GetPlayerById(guest.User.PlayerId).State == state; });
    };
    ASSERT_TRUE(setState(LobbyPlayerState::Ready));
    LobbyTeamUtils::UpdateRoomData(int32_t(LobbyRoomState::Matching), {});
    ASSERT_TRUE(Await([&] { return Team.IsMatching2(); }));
    FindMatch(Me, {Me.PlayerId, guest.User.PlayerId});
    ASSERT_TRUE(Receives("OnMatchFound"));
    MatchFlow::SetStep(MatchStep::Idle); // as after the battle
    ASSERT_TRUE(setState(LobbyPlayerState::Playing));
    ASSERT_EQ(Team.RoomData().State, LobbyRoomState::Playing);

    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Reports("-Disconnected"));
    ASSERT_TRUE(Await([&] { return guest.Room.HostId == guest.User.PlayerId; }));
    Team.Connect();
    EXPECT_TRUE(Await([&] { return guest.Room.HostId == Me.PlayerId; }))
        << "the former host gets the team back, also during a battle";
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Reports("-Disconnected"));
    guest.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Waiting, 0, 0, "{}"});
    ASSERT_TRUE(Await([&] { return guest.Room.HostId == guest.User.PlayerId; }));
    Team.Connect();
    EXPECT_TRUE(Await([&] { return Team.IsInRoom() && Team.RoomData().State == LobbyRoomState::Waiting; }));
    EXPECT_TRUE(setState(LobbyPlayerState::Ready));
}

TEST_F(TeamRoom, DisposeEndsPendingRequests) {
    Team.SendMessage(ChatContent::Create(ChatContentType::Text, "hello"), -1, 0);
    EXPECT_EQ(NetworkUtils::RequestCounter, 1);
    Team.LobbyNetwork.Dispose();
    Team.isConnect = false;
    EXPECT_EQ(NetworkUtils::RequestCounter, 0);
}

TEST_F(TeamRoom, ChatReachesItsReceivers) {
    Friend& guest = Invite(Create());
    Team.SendMessage(ChatContent::Create(ChatContentType::Text, "hello"), -1, 9);
    EXPECT_TRUE(Receives("On_Lobby_Team_Chat_Msg"));
    ASSERT_TRUE(Await([&] { return guest.Types.back() == LobbyPacketType::ChatMsg; }));
    Team.SendMessage(ChatContent::Create(ChatContentType::Text, "world"), 3, 0);
    EXPECT_TRUE(Receives("On_Lobby_Team_Chat_Msg"));
    // Invitations respect the receiver's privacy settings. Messages over the rate limit get an answer, too.
    engine::SendWeb({.Url = Server->BaseUrl() + "/v1/client/account/privacy",
                     .Method = "POST",
                     .Headers = {{"Authorization", "Bearer " + guest.User.AccessToken}},
                     .Body = R"({"allowTeamInvitations": false})"})
        .Wait();
    std::string answer;
    Team.OnChatCallback = [&](bool, const std::string& text) { answer = text; };
    Until([] { return false; }, 1100);
    guest.Serve();
    size_t heard = guest.Types.size();
    Team.SendMessage(ChatContent::Create(ChatContentType::Invite, "1"), 1, guest.User.PlayerId);
    ASSERT_TRUE(Await([&] { return !answer.empty(); }));
    EXPECT_EQ(answer, "PlayerNotFound");
    EXPECT_EQ(guest.Types.size(), heard);
    for (int i = 0; i < 5; ++i) Team.SendMessage(ChatContent::Create(ChatContentType::Text, "x"), -1, 0);
    EXPECT_TRUE(Await([] { return NetworkUtils::RequestCounter == 0; }));
    Team.OnChatCallback = nullptr;
    auto history = Wait(Team.LobbyService.GetChatHistoryAsync());
    ASSERT_TRUE(history && history->Data && history->Data->size() == 1);
    EXPECT_EQ(history->Data->front().ContentValue(), "world");
    auto user = Wait(Team.LobbyService.GetChatUserAsync(guest.User.PlayerId));
    EXPECT_EQ(user->Data->UserId, guest.User.PlayerId);
    EXPECT_EQ(Wait(Team.LobbyService.GetChatUserAsync(1))->Message, "user not found");
    auto state = Wait(Team.LobbyService.GetFriendStateAsync(guest.User.PlayerId));
    EXPECT_EQ(state->Data->State, LobbyUserState::InRoom);
}

} // namespace
} // namespace tests
