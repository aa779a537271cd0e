#include <algorithm>
#include <numeric>

#include "client/framework/game_setting.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/voice_chat.h"
#include "tests/client/net/server_fixture.h"

using namespace client;

namespace tests {
namespace {

using namespace wire;

// The client's side of voice chat, with a server and a member of the team room.
class TeamVoiceTest : public ServerFixture {
  protected:
    TeamVoiceTest() : ServerFixture({.HasVoice = true}) {
        Host().PostToBackend = [this](const std::string& path, const std::string& body) -> common::Task<std::string> {
            co_return Post(Me, path, body);
        };
        MatchUtils::ModeId = 0;
        MatchUtils::SetModeByQueueName("team");
        Wait(ServerUtils::UpdateServerInfoAsync({}, {}));
    }
    ~TeamVoiceTest() override {
        VoiceChatControl::UnInit();
        Team.Disconnect(true, nullptr);
        Until([this] { return !Team.isConnect; });
        GameSetting::UsingVoice = false;
    }
    std::string Post(const SignedIn& who, const std::string& path, const std::string& body) {
        return engine::SendWeb({.Url = Server->BaseUrl() + "/v1/client/" + path,
                                .Method = "POST",
                                .Headers = {{"Authorization", "Bearer " + who.AccessToken}},
                                .Body = body})
            .Wait()
            .Body;
    }
    bool Joins() { // the channel of the player's team
        return Until([] {
            VoiceChatUtil::SwitchTeam(VoiceChatUtil::LobbyTeamName(), {});
            return VoiceChatUtil::InRoom();
        });
    }
    LobbyTeamUtils& Team = LobbyTeamUtils::Instance();
};

TEST_F(TeamVoiceTest, ShowsWhoIsThereAndSpeaks) {
    Team.Connect();
    ASSERT_TRUE(Until([this] { return Team.isConnect; }));
    Team.QuickCreateRoom(false, 0, nullptr);
    ASSERT_TRUE(Until([this] { return Team.IsInRoom(); }) && Joins());

    Friend ben(SignIn(), Server->Port() + 2);
    const int32_t id = ben.User.PlayerId;
    auto await = [&](const std::function<bool()>& test) {
        return Until([&] {
            ben.Serve();
            return test();
        });
    };
    ASSERT_TRUE(await([&] { return ben.Peer != 0; }));
    ben.Ask(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{Team.RoomData().Id, "{}", 5});
    ASSERT_TRUE(await([&] { return ben.Room.Id != 0; }));
    const std::string channel = VoiceChatUtil::LobbyTeamName();
    const std::string answer = Post(ben.User, "vesko/auth/token", R"({"t":")" + channel + "\"}");
    ben.Ask(LobbyPacketType::JoinVoice, JoinVoicePacket{channel, answer.substr(answer.find("\"res\":") + 7, 32)});
    ASSERT_TRUE(await([&] { return VoiceChatUtil::OtherInRoom(id); }));

    std::vector<int32_t> crowd(1000);
    std::iota(crowd.begin(), crowd.end(), 1);
    EXPECT_THROW(Team.LobbyNetwork.OnVoiceChannel({channel, crowd}), common::DataError);

    Team.LobbyNetwork.SpeechSender()({{1, {1, 2, 3}}});
    EXPECT_TRUE(await([&] { return std::ranges::count(ben.Types, LobbyPacketType::Speech) > 0; }));

    const auto& participant = VoiceChatControl::Participants()->back();
    ben.Ask(LobbyPacketType::Speech, SpeechPacket{0, {{1, {1, 2, 3}}}});
    EXPECT_TRUE(Until([&] { return participant->SpeechDetected; }));
    EXPECT_TRUE(Until([&] { return !participant->SpeechDetected; })) << "no packets follow";

    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Until([] { return !VoiceChatControl::Participants(); })) << "the connection is lost";
    GameSetting::UsingVoice = false; // as if the server had been restarted with voice chat
    Team.Connect();
    ASSERT_TRUE(Until([] { return !VoiceService::Instance()->ActiveChannels.empty(); })) << "also while a map loads";
    ASSERT_TRUE(Until([this] { return Team.isConnect && Team.IsInRoom(); }) && Joins());
    EXPECT_TRUE(VoiceChatUtil::OtherInRoom(id));
}

// A server that was halted answers the request for a token and the new connection at once.
TEST_F(TeamVoiceTest, CanBeJoinedAfterAnAttemptWithoutAConnection) {
    Team.Connect();
    ASSERT_TRUE(Until([this] { return Team.isConnect; }));
    Team.QuickCreateRoom(false, 0, nullptr);
    ASSERT_TRUE(Until([this] { return Team.IsInRoom(); }));
    const std::string channel = VoiceChatUtil::LobbyTeamName();
    Server->Admin(R"({"Act": "drop", "Where": "team", "User": )" + std::to_string(Me.PlayerId) + "}");
    ASSERT_TRUE(Until([this] { return !Team.isConnect; }));
    VoiceChatUtil::SwitchTeam(channel, {});
    Team.Connect();
    for (int i = 0; i < 1000 && !Team.isConnect; ++i) { // within a single frame
        common::MainThread::Pump();
        Team.LobbyNetwork.Service();
        std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
    ASSERT_TRUE(Until([this] { return Team.IsInRoom(); }));
    EXPECT_TRUE(Joins());
}

} // namespace
} // namespace tests
