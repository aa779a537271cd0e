#include "client/net/lobby_team_utils.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_match_join_lobby.h"
#include "client/screens/ui_match_view.h"
#include "client/tables/base_config.h"
#include "client/widgets/press_by_key.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_message_controller.h"
#include "engine/ui/pointer.h"
#include "tests/client/client_pages.h"
#include "tests/client/net/fake_voice.h"
#include "tests/client/net/friend.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

using namespace wire;

// Team rooms, as their host and as a member see them.
class TeamTest : public LobbyClient {
  protected:
    using Friend = tests::Friend;

    void SetUp() override {
        LobbyClient::SetUp();
        ASSERT_TRUE(Until([&] { return Team().isConnect; })) << Log;
    }
    static LobbyTeamUtils& Team() { return LobbyTeamUtils::Instance(); }
    static void Choose(int32_t mode) { LuaManager::Instance().DispatchLuaEvent("OnModeChange", mode, true); }
    bool Await(const std::function<bool()>& test) {
        return Until([&] {
            for (auto& each : Friends) each->Serve();
            return test();
        });
    }
    Friend& AddFriend() {
        Friend& made =
            *Friends.emplace_back(std::make_unique<Friend>(tests::SignInAsGuest(Server.BaseUrl()), Server.Port() + 2));
        EXPECT_TRUE(Await([&] { return made.Peer != 0; }));
        return made;
    }
    Friend& AddHost(int32_t& room) { // of a public room for the versus mode
        Friend& host = AddFriend();
        host.Ask(LobbyPacketType::OpCreateRoom,
                 CreateRoomReqPacket{"Room", "fruit_team", 3, true, 0, R"({"matchQueueKey":"fruit_team"})",
                                     BaseConfig::Version()});
        EXPECT_TRUE(Await([&] { return !host.Types.empty(); }));
        LobbyService::Result<std::vector<LobbyRoom>> list;
        Team().LobbyService.FilterRecruitListAsync({5, "fruit_team", 0}, [&](const auto& answer) { list = answer; });
        EXPECT_TRUE(Await([&] { return list && list->Data && !list->Data->empty(); })) << Log;
        room = list->Data->front().Id;
        host.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", BaseConfig::Version()});
        return host;
    }
    void Enter(Friend& host, int32_t room) { // joins the room from the player's own team, which the client leaves
        Choose(2);
        Press("Slot1");
        EXPECT_TRUE(Await([&] { return Team().IsInRoom() && Team().RoomData().Id != room; })) << Log;
        Team().JoinRoom(room);
        EXPECT_TRUE(Await([&] { return host.Room.Players.size() == 2 && TextOf("Play") == Localized("Team_Ready"); }))
            << Log;
    }
    Friend& SearchWithHost(const std::string& moreData) { // the host reports a search, but has no ticket
        int32_t room = 0;
        Friend& host = AddHost(room);
        Team().JoinRoom(room);
        EXPECT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
        Press("Play");
        EXPECT_TRUE(Await([&] { return TextOf("Play") == Localized("Team_NotReady"); })) << Log;
        const std::string data = R"({"matchQueueKey":"fruit_team")" + moreData + "}";
        host.Ask(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Matching, false, 0, data});
        EXPECT_TRUE(Await(IsSearching)) << Log;
        return host;
    }
    bool IsAlone() { return !Shows("TeamBar") && TextOf("Play") == Localized("Lobby_Play") && !IsSearching(); }
    static bool IsSearching() { return LoadController::Instance().matchView->Owner().IsActive(); }
    void Change(Friend& who, LobbyPlayerState state, int32_t hero) {
        who.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{state, hero, hero * 100 + 1, "{}"});
        EXPECT_TRUE(Await([&] {
            const LobbyPlayerPacket player = Team().GetPlayerById(who.User.PlayerId);
            return player.State == state && player.HeroId == hero;
        }));
    }
    void ChooseMode(const char* mode) {
        Press("Mode");
        EXPECT_TRUE(Await([&] { return Reads(Localized(mode)) && Node("PickView"); })) << Log;
        EXPECT_TRUE(tests::Press(Localized(mode)));
        EXPECT_TRUE(Await([&] { return !Node("PickView"); })) << Log;
    }
    std::vector<std::unique_ptr<Friend>> Friends;
};

TEST_F(TeamTest, TheHostCanStartOnceAllAreReady) {
    Choose(1);
    Press("Slot1");
    EXPECT_TRUE(Until([] { return Reads("everybody plays alone"); })) << Log;
    EXPECT_TRUE(Until([] { return tests::Press("Crew of three"); })) << "the list offers the modes for teams";
    ASSERT_TRUE(Until([] { return Team().IsInRoom(); })) << Log;
    for (int32_t hero : {1002, 1003}) {
        Friend& guest = AddFriend();
        guest.Ask(LobbyPacketType::OpJoinRoom,
                  Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
        ASSERT_TRUE(Await([&] { return guest.Room.Id == Team().RoomData().Id; })) << Log;
        Change(guest, hero == 1002 ? LobbyPlayerState::Ready : LobbyPlayerState::Waiting, hero);
    }
    Draw("29-team");

    Press("Open"); // makes the room public
    ASSERT_TRUE(Await([] { return Reads(Localized("Team_OpenToAll")); })) << Log;
    EXPECT_TRUE(tests::Press(Localized("Team_OpenToAll")));
    ASSERT_TRUE(Await([] { return Team().RoomData().Recruiting; })) << Log;

    Press("Play");
    ASSERT_TRUE(Await([] { return Reads(Localized("NotAllPlayerReady")); })) << Log;
    EXPECT_TRUE(Until([&] { return IsFree("Play"); }, 1000)) << "Play is enabled again at once";
    Draw("29b-not-ready");
    EXPECT_TRUE(tests::Press(Localized("Common_Tips_Confirm")));
    Change(*Friends.back(), LobbyPlayerState::Ready, 1003);
    Press("Play");
    ASSERT_TRUE(Await(IsSearching)) << Log;
    ASSERT_TRUE(Await([&] { return Friends[0]->Room.State == LobbyRoomState::Matching; })) << Log;
    Draw("29c-team-matching");
}

// A host who is still alone can choose a single-player mode again; with members, the list says to leave first.
TEST_F(TeamTest, ATeamOfOneCanChooseSinglePlayerModes) {
    ChooseMode("Mode_Team");
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    ChooseMode("Mode_Single");
    EXPECT_TRUE(Await([&] { return !Team().IsInRoom() && TextOf("ModeName") == Localized("Mode_Single"); })) << Log;

    ChooseMode("Mode_Team");
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    Friend& guest = AddFriend();
    guest.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
    ASSERT_TRUE(Await([] { return Team().RoomData().Players.size() == 2; })) << Log;
    Press("Mode");
    ASSERT_TRUE(Await([] { return Reads(Localized("Team_LeaveFirst")); })) << Log;
    Draw("29h-team-modes");
    EXPECT_TRUE(tests::Press(Localized("Mode_Single")));
    Await([&] { return !Node("PickView"); });
    EXPECT_EQ(TextOf("ModeName"), Localized("Mode_Team"));
    EXPECT_TRUE(Team().IsInRoom());
}

TEST_F(TeamTest, ARoomsSizeFollowsItsMode) {
    const auto meet = [&] {
        const size_t before = Team().RoomData().Players.size();
        AddFriend().Ask(LobbyPacketType::OpJoinRoom,
                        Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
        EXPECT_TRUE(Await([&] { return Team().RoomData().Players.size() == before + 1; })) << Log;
    };
    ChooseMode("Mode_Fruit");
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    EXPECT_EQ(Team().RoomData().Size, 5);
    meet();
    ChooseMode("Mode_Team");
    EXPECT_TRUE(Await([] { return Team().RoomData().Size == 3; })) << Log;
    ChooseMode("Mode_Fruit");
    EXPECT_TRUE(Await([] { return Team().RoomData().Size == 5; })) << Log;
    for (int i = 0; i < 3; ++i) meet();
    Draw("29i-team-of-five");
    Press("Mode");
    ASSERT_TRUE(Await([] { return Reads("No more than 3 together"); })) << Log;
    Draw("29j-modes-for-five");
    EXPECT_TRUE(tests::Press(Localized("Mode_Team")));
    Await([&] { return !Node("PickView"); });
    EXPECT_EQ(TextOf("ModeName"), Localized("Mode_Fruit"));
    EXPECT_EQ(Team().RoomData().Players.size(), 5u);
}

TEST_F(TeamTest, OthersHearThePlayerOnlyWithConsent) {
    Friend& guest = AddFriend();
    const tests::VoiceOn voice(guest.User.PlayerId);
    const auto& [mic, ear, other] = std::tie(voice.Service->Mic, voice.Service->Ear, *voice.Service->Other);
    voice.Service->JoinError = std::make_exception_ptr(common::InvalidOperationError("busy")); // at the first try
    ChooseMode("Mode_Team");
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    guest.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
    for (int tap = 0; tap < 3; ++tap) {
        for (const uint32_t what : {SDL_FINGERDOWN, SDL_FINGERUP}) tools::Touch(what, 1, {640, 300});
        Await([until = engine::Time::UnscaledNow() + 0.7] { return engine::Time::UnscaledNow() > until; });
        EXPECT_FALSE(Reads(Localized("Voice_Ask"))) << "the next tap could answer it";
    }
    ASSERT_TRUE(Await([] { return Reads(Localized("Voice_Ask")); })) << Log;
    EXPECT_FALSE(VoiceChatUtil::InRoom()) << "a player who is ready before that would never be asked";
    Draw("29k-voice-question");
    EXPECT_TRUE(tests::Press(Localized("Voice_Listen")));
    EXPECT_TRUE(Await([] { return !Reads(Localized("Voice_Ask")); })) << Log;
    for (int i = 0; i < 60 && !VoiceChatUtil::InRoom(); ++i) App->Frame(0.25); // until the next try
    EXPECT_TRUE(mic.IsMuted);
    EXPECT_FALSE(ear.IsMuted);

    other.Speak(true);
    EXPECT_TRUE(Shows("Voice")) << "at the guest's picture";
    Draw("29l-guest-speaks");
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Reads(Localized("Voice_Block")); })) << Log;
    Draw("29m-guest");
    EXPECT_TRUE(tests::Press(Localized("Voice_Block")));
    EXPECT_TRUE(Await([&] { return other.IsMuted; })) << Log;

    Press("Mic");
    Press("Mic"); // two quick taps
    ASSERT_TRUE(Await([] { return Reads(Localized("Voice_Ask")); })) << Log;
    EXPECT_TRUE(mic.IsMuted);
    EXPECT_TRUE(tests::Press(Localized("Voice_Speak")));
    EXPECT_TRUE(Await([&] { return !mic.IsMuted && Any("OpenMicrophone"); })) << Log;
    EXPECT_FALSE(Reads(Localized("Voice_Ask")));
    Draw("29n-open-microphone");
    UIDialogController::Instance().ShowDialog("Set_Popup_Logout", [] {}, UIDialogController::Confirm);
    EXPECT_TRUE(Until([] { return IsReached(*Any("OpenMicrophone")); })) << "also above questions";
    Tap(*Any("OpenMicrophone"));
    EXPECT_TRUE(Until([&] { return mic.IsMuted && !Any("OpenMicrophone"); }));
}

// A friend request by name needs no team, code or chat message.
TEST_F(TeamTest, FriendsAreFoundByTheirNames) {
    Friend& other = AddFriend();
    const size_t heard = other.Types.size();
    Press("JoinTeam");
    ASSERT_TRUE(Await([&] { return Node("TogetherView") != nullptr; })) << Log;
    Write("Called", "Nobody at all");
    Press("Ask");
    EXPECT_TRUE(Await([] { return Reads(Localized("Together_Unknown")); })) << Log;
    Write("Called", ("Player" + std::to_string(other.User.PlayerId)).c_str());
    Press("Ask");
    EXPECT_TRUE(Await([] { return Reads(Localized("Friend_Asked")); })) << Log;
    EXPECT_TRUE(Await([&] { return other.Types.size() > heard; })) << Log;
    EXPECT_FALSE(Reads(Localized("Friend_Online")));

    // Accepted friends appear in the list at once.
    engine::SendWeb({.Url = Server.BaseUrl() + "/v1/client/friend/accept",
                     .Method = "POST",
                     .Headers = {{"Authorization", "Bearer " + other.User.AccessToken}},
                     .Body = R"({"userId": )" + std::to_string(GameData::UserId()) + "}"})
        .Wait();
    other.Ask(LobbyPacketType::OpChat,
              ChatReqPacket{ChatMsgChannel::Private, GameData::UserId(),
                            common::ToJson(ChatContent::Create(ChatContentType::FriendApplyResult, ""))});
    EXPECT_TRUE(Await([] { return Reads(Localized("Friend_Online")); })) << Log;

    // Pulling the list down refreshes it.
    Server.Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(other.User.PlayerId) + "}");
    const glm::vec2 finger = MiddleOf(*Node("List"));
    engine::Pointers::Down(1, finger + glm::vec2(0, 100));
    for (float y = 80; y >= -100; y -= 20) {
        engine::Pointers::Move(1, finger + glm::vec2(0, y));
        Wait(15);
    }
    EXPECT_TRUE(Reads(Localized("Release to load")));
    Draw("30g-friends-pulled");
    engine::Pointers::Up(1, finger - glm::vec2(0, 100));
    EXPECT_TRUE(Await([] { return Reads("Away for 1 min"); })) << Log;
    Draw("30f-friend-away");
}

TEST_F(TeamTest, AMemberJoinsByCodeAndGetsTheHostsMode) {
    Team().JoinRoom(1);
    EXPECT_TRUE(Until([] { return Reads(Localized("The room has been disbanded")); })) << Log;
    Draw("30b-no-such-team");
    Choose(1);
    int32_t room = 0;
    Friend& host = AddHost(room);
    host.Ask(LobbyPacketType::OpChat,
             ChatReqPacket{ChatMsgChannel::Private, GameData::UserId(),
                           common::ToJson(ChatContent::Create(ChatContentType::Invite, std::to_string(room)))});
    const std::string name = "Player" + std::to_string(host.User.PlayerId);
    ASSERT_TRUE(Await([&] { return Reads(name + " invites you"); })) << Log;
    Draw("30c-invited");
    EXPECT_TRUE(tests::Press(Localized("Common_Tips_Cancel")));

    Friend& odd = AddFriend(); // has a room with invalid custom data
    odd.Ask(LobbyPacketType::OpCreateRoom,
            CreateRoomReqPacket{"Odd", "fruit_team", 3, true, 0, R"({"matchQueueKey":{}})", BaseConfig::Version()});
    ASSERT_TRUE(Await([&] { return !odd.Types.empty(); }));
    Press("JoinTeam");
    ASSERT_TRUE(Await([] { return Reads("1 of 5"); })) << "the host's room is public" << Log;
    Draw("30d-open-teams");
    EXPECT_TRUE(tests::Press(Localized("Team_ByCode")));
    ASSERT_TRUE(Await([&] { return Panel<UIMatchJoinLobby>() != nullptr; })) << Log;
    Panel<UIMatchJoinLobby>()->teamCodeInputText->SetText("1234");
    Panel<UIMatchJoinLobby>()->OnClickJoinLobby();
    ASSERT_TRUE(Await([] { return !Team().IsMoving() && Panel<UIMatchJoinLobby>(); })) << Log;
    EXPECT_TRUE(Reads(Localized("The room has been disbanded")));
    Draw("30e-wrong-code");
    auto* panel = Panel<UIMatchJoinLobby>();
    ASSERT_TRUE(panel && panel->teamCodeInputText->text == "1234") << "a wrong digit can be corrected";
    const auto fields = panel->Owner().AllBelow<engine::InputField>();
    ASSERT_EQ(fields.size(), 1u) << "with two, the input might go into the wrong one";
    fields[0]->SetText(std::to_string(room) + " "); // keyboards may add a space
    panel->OnClickJoinLobby();
    EXPECT_FALSE(IsFree("Play")) << "Play would start a match without the team";
    ASSERT_TRUE(Await([&] { return Team().IsInRoom() && host.Room.Players.size() == 2; })) << Log;
    EXPECT_TRUE(Await([&] { return TextOf("ModeName") == Localized("Mode_Fruit"); })) << TextOf("ModeName");
    EXPECT_EQ(MatchUtils::ModeData().queueName, "fruit_team");
    EXPECT_TRUE(Await([&] { return IsFree("Play"); })) << Log;
    EXPECT_EQ(TextOf("Play"), Localized("Team_Ready"));
    host.Ask(LobbyPacketType::OpUpdateRoom,
             UpdateRoomReqPacket{LobbyRoomState::Waiting, false, 0, R"({"matchQueueKey":"fruit_team","called":7})"});
    EXPECT_TRUE(Await([] { return Reads(Localized("Team_Calls")); })) << "the host has called" << Log;
    Draw("29c-called");
    Press("Play");
    ASSERT_TRUE(Await([&] { return TextOf("Play") == Localized("Team_NotReady"); })) << Log;
    Draw("29d-guest");

    // The member is back from the battle before the host.
    host.Ask(LobbyPacketType::OpUpdateRoom,
             UpdateRoomReqPacket{LobbyRoomState::Playing, false, 0, R"({"matchQueueKey":"fruit_team"})"});
    host.Ask(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Playing, 1002, 100201, "{}"});
    ASSERT_TRUE(Await([] { return Any("Fights") && Any("Fights")->IsActiveInScene(); })) << Log;
    Press("Play");
    EXPECT_TRUE(Await([] { return Reads(Localized("Team_InBattle")); })) << Log;
    Draw("29e-host-in-battle");

    // Members who lose their connection aren't ready any more, so that no battle waits for them.
    Friend& third = AddFriend();
    host.Ask(LobbyPacketType::OpUpdateRoom,
             UpdateRoomReqPacket{LobbyRoomState::Waiting, false, 0, R"({"matchQueueKey":"fruit_team"})"});
    ASSERT_TRUE(Await([] { return Team().RoomData().State == LobbyRoomState::Waiting; })) << Log;
    third.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", BaseConfig::Version()});
    ASSERT_TRUE(Await([&] { return Team().RoomData().Players.size() == 3; })) << Log;
    Change(third, LobbyPlayerState::Ready, 1004);
    Server.Admin(R"({"Act": "cut", "Where": "team", "User": )" + std::to_string(third.User.PlayerId) + "}");
    ASSERT_TRUE(Await([] { return Reads(Localized("Team_Away")); })) << Log;
    EXPECT_EQ(Team().GetPlayerById(third.User.PlayerId).State, LobbyPlayerState::Waiting);
    Draw("29f-away");
}

TEST_F(TeamTest, ClosingAListSendsNoInvitation) {
    Choose(2);
    Friend& other = AddFriend();
    other.Ask(LobbyPacketType::OpChat,
              ChatReqPacket{ChatMsgChannel::PublicWorld, 0,
                            common::ToJson(ChatContent::Create(ChatContentType::Text, "Ahoy"))});
    Press("Chat");
    ASSERT_TRUE(Await([] { return Reads("Ahoy"); })) << Log;
    EXPECT_TRUE(tests::Press("Ahoy"));
    ASSERT_TRUE(Await([] { return Reads(Localized("Friend_Invite")); })) << Log;
    Node("PickView")->FindBelow("Back")->Get<engine::Button>()->Click();
    EXPECT_FALSE(Within([] { return Team().IsInRoom(); }, 1000)) << "a team was created for an invitation";
}

TEST_F(TeamTest, FriendsAreInvitedByNameAndTheirMessagesMarked) {
    Choose(2);
    Friend& other = AddFriend();
    const std::string name = "Player" + std::to_string(other.User.PlayerId);
    auto send = [&](ChatMsgChannel channel, ChatContentType type, const std::string& words) {
        other.Ask(LobbyPacketType::OpChat,
                  ChatReqPacket{channel, GameData::UserId(), common::ToJson(ChatContent::Create(type, words))});
    };
    send(ChatMsgChannel::Private, ChatContentType::FriendApply, "");
    ASSERT_TRUE(Await([&] { return Reads(name + " wants"); })) << Log;
    EXPECT_TRUE(tests::Press(Localized("Friend_Accept")));
    ASSERT_TRUE(Await([&] { return std::ranges::count(other.Types, LobbyPacketType::ChatMsg) == 1; })) << Log;
    for (int i = 0; i < 2; ++i) { // a friend may ask again
        send(ChatMsgChannel::Private, ChatContentType::Invite, "123456");
        ASSERT_TRUE(Await([] { return Reads("invites you"); })) << Log;
        EXPECT_TRUE(tests::Press(Localized("Common_Tips_Cancel")));
        ASSERT_TRUE(Await([] { return !Reads("invites you"); })) << Log;
    }
    Press("Chat");
    ASSERT_TRUE(Await([&] { return Node("ChatView") != nullptr; })) << Log;
    send(ChatMsgChannel::Private, ChatContentType::Invite, "123456");
    ASSERT_TRUE(Await([] { return Reads("invites you"); })) << Log;
    Draw("29g-announced");
    EXPECT_FALSE(tests::FindText(Localized("Team_Join"))) << "the question waits until the chat is closed";
    PressEscape();
    ASSERT_TRUE(Await([] { return tests::Press(Localized("Common_Tips_Cancel")); })) << Log;
    ASSERT_TRUE(Await([] { return !Reads("invites you"); })) << Log;
    Press("Slot1");
    ASSERT_TRUE(Await([&] { return Reads(name); })) << Log;
    Draw("29g-invite");
    EXPECT_TRUE(tests::Press(name));
    ASSERT_TRUE(Await([&] { return std::ranges::count(other.Types, LobbyPacketType::ChatMsg) == 2; })) << Log;
    EXPECT_TRUE(Await([] { return Reads(Localized("Team_InviteSent")); })) << Log;
    Draw("29g-invited");
    ASSERT_TRUE(Node("PickView")) << "it stays open for further invitations";
    Node("PickView")->FindBelow("Back")->Get<engine::Button>()->Click();

    other.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
    ASSERT_TRUE(Await([&] { return Team().RoomData().Players.size() == 2; })) << Log;
    engine::Object& badge = *Node("Chat")->FindBelow("Badge");
    EXPECT_FALSE(badge.IsActive());
    send(ChatMsgChannel::PublicRoom, ChatContentType::Text, "Ahoy");
    EXPECT_TRUE(Await([&] { return badge.IsActive(); }));
    Press("Chat");
    EXPECT_TRUE(Await([&] { return Reads("Ahoy") && !badge.IsActive(); })) << Log;

    // A friend ends the friendship and requests it again before the client knows of the end.
    engine::SendWeb({.Url = Server.BaseUrl() + "/v1/client/friend/remove",
                     .Method = "POST",
                     .Headers = {{"Authorization", "Bearer " + other.User.AccessToken}},
                     .Body = R"({"userId": )" + std::to_string(GameData::UserId()) + "}"})
        .Wait();
    send(ChatMsgChannel::Private, ChatContentType::FriendApply, "");
    EXPECT_FALSE(Within([&] { return Reads(name + " wants"); }, 1000)) << "above the chat";
    PressEscape();
    EXPECT_TRUE(Await([&] { return Reads(name + " wants"); })) << Log;
}

TEST_F(TeamTest, ChatHistoryStandsAboveNewMessages) {
    Friend& other = AddFriend();
    auto send = [&](const std::string& words) {
        const auto heard = std::ranges::count(other.Types, LobbyPacketType::ChatMsg);
        other.Ask(LobbyPacketType::OpChat,
                  ChatReqPacket{ChatMsgChannel::PublicWorld, 0,
                                common::ToJson(ChatContent::Create(ChatContentType::Text, words))});
        EXPECT_TRUE(Await([&] { return std::ranges::count(other.Types, LobbyPacketType::ChatMsg) > heard; })) << Log;
    };
    send("Ahoy");
    End();
    Begin();
    ASSERT_TRUE(Await([&] { return IsFree("Play") && Team().isConnect; })) << Log;
    send("Land");
    Wait(200);
    Press("Chat");
    EXPECT_TRUE(Await([] { return Reads("Ahoy"); })) << Log;
    std::string shown;
    for (auto* text : Any("MainUINode")->AllBelow<engine::Text>())
        if (text->IsLive() && (text->text == "Ahoy" || text->text == "Land")) shown += text->text + " ";
    EXPECT_EQ(shown, "Ahoy Land ");
}

TEST_F(TeamTest, FriendRequestsAreShownOneAfterTheOther) {
    for (int i = 0; i < 2; ++i) AddFriend();
    for (const auto& each : Friends)
        each->Ask(LobbyPacketType::OpChat,
                  ChatReqPacket{ChatMsgChannel::Private, GameData::UserId(),
                                common::ToJson(ChatContent::Create(ChatContentType::FriendApply, ""))});
    EXPECT_TRUE(Await([&] {
        tests::Press(Localized("Friend_Accept")); // in the order of their arrival
        return std::ranges::all_of(
            Friends, [](const auto& each) { return std::ranges::count(each->Types, LobbyPacketType::ChatMsg) == 1; });
    })) << Log;
}

TEST_F(TeamTest, ARefusedFriendRequestDoesntBlockOthers) {
    for (int i = 0; i < 6; ++i) AddFriend();
    int asked = 0;
    for (const auto& each : Friends) {
        each->Ask(LobbyPacketType::OpChat,
                  ChatReqPacket{ChatMsgChannel::Private, GameData::UserId(),
                                common::ToJson(ChatContent::Create(ChatContentType::FriendApply, ""))});
        const bool isAsked = Until([] { return Reads("wants to be"); }, 800);
        asked += isAsked;
        if (isAsked) tests::Press(Localized("Common_Tips_Cancel"));
        EXPECT_TRUE(Until([] { return !Reads("wants to be"); }));
    }
    EXPECT_EQ(asked, 6);
}

TEST_F(TeamTest, AfterLosingTheTeamThePlayerPlaysAlone) {
    int32_t room = 0;
    Friend& host = AddHost(room);
    Enter(host, room);
    Server.Admin(R"([{"Act": "skip", "Ms": 10800000}, {"Act": "drop", "Where": "team", "User": )" +
                 std::to_string(GameData::UserId()) + "}]"); // the device was asleep for three hours
    EXPECT_TRUE(Await([&] { return IsAlone(); })) << Log;
    EXPECT_TRUE(Until([] { return Team().IsInRoom(); }, 10'000)) << "the client rejoins by itself" << Log;
    Server.Admin(R"([{"Act": "skip", "Ms": 61000}, {"Act": "drop", "Where": "team", "User": )" +
                 std::to_string(GameData::UserId()) + R"(}, {"Act": "skip", "Ms": 61000}])");
    EXPECT_TRUE(Await([] { return Reads(Localized("Team_PlaceGone")); })) << Log;
    EXPECT_TRUE(Await([&] { return IsAlone() && IsFree("Play"); })) << Log;
}

// A tap on a teammate shows who it is, and what can be done.
TEST_F(TeamTest, RemovingAMemberNeedsAConfirmation) {
    Choose(2);
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    Friend& mate = AddFriend();
    mate.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
    ASSERT_TRUE(Await([] { return Team().RoomData().Players.size() == 2; })) << Log;
    Change(mate, LobbyPlayerState::Ready, 1003);
    for (const char* answer : {"Common_Tips_Cancel", "Team_RemoveYes"}) {
        Press("Slot1");
        ASSERT_TRUE(Await([] { return Reads(Localized("Friend_Ask")); })) << Log;
        Draw("29l-mate");
        EXPECT_TRUE(tests::Press(Localized("Team_Remove")));
        ASSERT_TRUE(Await([&] { return tests::FindText(Localized(answer)) != nullptr; })) << Log;
        Draw("29l-remove-mate");
        EXPECT_EQ(Team().RoomData().Players.size(), 2u);
        EXPECT_TRUE(tests::Press(Localized(answer)));
        Await([&] { return !tests::FindText(Localized(answer)); });
    }
    EXPECT_TRUE(Await([] { return Team().RoomData().Players.size() == 1; })) << Log;
}

TEST_F(TeamTest, ATemporaryHostCantRemoveMembers) {
    int32_t room = 0;
    Friend& host = AddHost(room);
    Team().JoinRoom(room);
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    Friend& mate = AddFriend();
    mate.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "{}", BaseConfig::Version()});
    ASSERT_TRUE(Await([] { return Team().RoomData().Players.size() == 3; })) << Log;
    Server.Admin(R"({"Act": "cut", "Where": "team", "User": )" + std::to_string(host.User.PlayerId) + "}");
    ASSERT_TRUE(Await([] { return Team().IsHostByUserId(0); })) << Log;
    Press("Slot2");
    ASSERT_TRUE(Await([] { return Reads(Localized("Team_Remove")); })) << Log;
    EXPECT_TRUE(tests::Press(Localized("Team_Remove")));
    ASSERT_TRUE(Await([] { return tests::FindText(Localized("Team_RemoveYes")) != nullptr; })) << Log;
    EXPECT_TRUE(tests::Press(Localized("Team_RemoveYes")));
    EXPECT_TRUE(Await([] { return Reads(Localized("You are not the host")); })) << Log;
}

TEST_F(TeamTest, RemovedMembersCantRejoin) {
    int32_t room = 0;
    Friend& host = AddHost(room);
    Enter(host, room);
    host.Ask(LobbyPacketType::OpKickOut, KickOutReqPacket{GameData::UserId()});
    EXPECT_TRUE(Await([&] { return IsAlone(); })) << Log;
    Team().JoinRoom(room);
    EXPECT_TRUE(Await([] { return Reads(Localized("Join room failed")); })) << Log;
    EXPECT_TRUE(IsAlone());
}

TEST_F(TeamTest, AFailedJoinKeepsTheCurrentTeam) {
    int32_t room = 0;
    Friend& host = AddHost(room);
    Choose(2);
    Press("Slot1");
    ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
    const int32_t own = Team().RoomData().Id;
    host.Ask(LobbyPacketType::OpUpdateRoom,
             UpdateRoomReqPacket{LobbyRoomState::Matching, false, 0, R"({"matchQueueKey":"fruit_team"})"});
    ASSERT_TRUE(Await([&] { return host.Room.State == LobbyRoomState::Matching; }));
    Team().JoinRoom(room);
    EXPECT_TRUE(Await([] { return Reads(Localized("The game has started")); })) << Log;
    EXPECT_EQ(Team().RoomData().Id, own);
    EXPECT_TRUE(IsFree("Play"));
}

TEST_F(TeamTest, PlayIsEnabledAfterAReconnect) {
    int32_t room = 0;
    AddHost(room);
    Team().JoinRoom(room);
    ASSERT_TRUE(Await([&] { return Team().IsInRoom() && IsFree("Play"); })) << Log;
    Server.Admin(R"({"Act": "cut", "Where": "team", "User": )" + std::to_string(GameData::UserId()) + "}");
    ASSERT_TRUE(Await([&] { return !Team().IsInRoom() && !IsFree("Play"); })) << Log;
    EXPECT_TRUE(Await([&] { return Team().IsInRoom() && IsFree("Play"); })) << "without a change by others" << Log;
}

TEST_F(TeamTest, ASearchWithoutABattleTimesOut) { // only the host could cancel it
    SearchWithHost("");
    Server.Admin(R"({"Act": "skip", "Ms": 50000})");
    EXPECT_TRUE(Await([&] { return !IsSearching() && TextOf("Play") == Localized("Team_Ready"); })) << Log;
}

TEST_F(TeamTest, ASearchEndsWhenItsHostLeaves) {
    // The host had no ticket yet, or has shared an invalid one.
    for (const std::string ticket : {"", R"(,"matchTicketId":"x y","matchSenderId":1)"}) {
        SCOPED_TRACE(ticket);
        Friend& host = SearchWithHost(ticket);
        host.Ask(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket());
        EXPECT_TRUE(Await([&] { return !IsSearching() && TextOf("Play") == Localized("Lobby_Play"); })) << Log;
        Team().LeaveRoom({});
        ASSERT_TRUE(Await([] { return !Team().IsInRoom(); }));
    }

    // Invitations and friend requests wait while the player searches for a match.
    Friend& host = *Friends.back();
    Press("Play");
    ASSERT_TRUE(Await(IsSearching)) << Log;
    host.Ask(LobbyPacketType::OpChat,
             ChatReqPacket{ChatMsgChannel::Private, GameData::UserId(),
                           common::ToJson(ChatContent::Create(ChatContentType::Invite, "123456"))});
    host.Ask(LobbyPacketType::OpChat,
             ChatReqPacket{ChatMsgChannel::Private, GameData::UserId(),
                           common::ToJson(ChatContent::Create(ChatContentType::FriendApply, ""))});
    EXPECT_FALSE(Within([] { return Reads("invites you") || Reads("wants to be"); }, 1000));
    Tap(*LoadController::Instance().matchView->Owner().FindBelow("Cancel"));
    EXPECT_TRUE(Until([] { return !IsSearching() && Reads("invites you"); })) << "shown after the search" << Log;
    EXPECT_TRUE(tests::Press(Localized("Common_Tips_Cancel")));
    EXPECT_TRUE(Until([] { return Reads("wants to be"); })) << Log;
}

// Closing the game removes only its player from the ticket. The others search on, and bots take the free place.
TEST_F(TeamTest, AClosedGameRemovesOnlyItsPlayerFromTheTicket) {
    auto tickets = [&] {
        const std::string state = Server.State();
        const size_t at = state.find("\"Tickets\"");
        return state.substr(at, state.find("\"TeamRooms\"") - at);
    };
    auto holds = [&](const char* players) {
        return Await([&] { return tickets().find(players) != std::string::npos; });
    };
    for (const bool isAlone : {true, false}) {
        SCOPED_TRACE(isAlone);
        if (!isAlone) {
            Choose(2);
            Press("Slot1");
            ASSERT_TRUE(Await([] { return Team().IsInRoom(); })) << Log;
            Friend& other = AddFriend();
            other.Ask(LobbyPacketType::OpJoinRoom,
                      Lobby::JoinRoomReqPacket{Team().RoomData().Id, "{}", BaseConfig::Version()});
            ASSERT_TRUE(Await([&] { return Team().RoomData().Players.size() == 2; })) << Log;
            Change(other, LobbyPlayerState::Ready, 1001);
        }
        Press("Play");
        ASSERT_TRUE(holds(isAlone ? "\"Players\": 1" : "\"Players\": 2")) << Log;
        Until([] { return !MatchManager::Instance().TicketId().empty(); });
        End();
        auto isLeft = [&] { return tickets().find(isAlone ? "Players" : "\"Players\": 2") == std::string::npos; };
        for (int i = 0; i < 500 && !isLeft(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_TRUE(isLeft()) << tickets();
        EXPECT_EQ(tickets().find("\"Players\": 1") != std::string::npos, !isAlone) << tickets();
        if (isAlone) {
            Begin();
            ASSERT_TRUE(Until([&] { return IsFree("Play") && Team().isConnect; }, 20'000)) << Log;
        }
    }
}

// The game was updated while it was closed: the player loses the place in the team, and is told why.
TEST_F(TeamTest, AnUpdatedClientLosesItsTeamWithAMessage) {
    int32_t room = 0;
    Friend& host = AddHost(room);
    Team().JoinRoom(room);
    ASSERT_TRUE(Await([&] { return Team().IsInRoom() && host.Room.Players.size() == 2; })) << Log;
    End();
    Server.Admin(R"({"On": "team 5", "Do": "refuse", "Code": 7})");
    Begin();
    EXPECT_TRUE(Until([] { return Reads("another version of the game"); }, 20'000)) << Log;
    Draw("29k-other-version");
}

} // namespace client
