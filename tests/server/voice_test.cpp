#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "common/format.h"
#include "tests/server/raw_client.h"
#include "wire/lobby_packets.h"
#include "wire/room_players.h"

// Voice chat, with clients that send and try anything.
namespace tests {
namespace {

using namespace wire;

constexpr int TeamVersion = 7;

class Talker {
  public:
    explicit Talker(server::GameServer& server) : Client(server) { EXPECT_TRUE(Client.Connect(RawClient::Teams)); }
    std::string AskForToken(const std::string& channel) const { // empty: refused
        const std::string answer = Client.Post("/v1/client/vesko/auth/token", R"({"pni":1,"t":")" + channel + "\"}");
        const size_t at = answer.find("\"res\":\"");
        return at == std::string::npos ? "" : answer.substr(at + 7, 32);
    }
    std::vector<int32_t> Join(const std::string& channel, const std::string& token) { // returns the participants
        Client.LobbyPackets.clear();
        Client.Send(LobbyPacketType::JoinVoice, JoinVoicePacket{channel, token});
        std::vector<int32_t> users;
        EXPECT_TRUE(Client.Until([&] { return Answers(channel, users); }));
        return users;
    }
    std::vector<int32_t> Join(const std::string& channel) { return Join(channel, AskForToken(channel)); }
    bool Answers(const std::string& channel, std::vector<int32_t>& users) { // whether the server has
        const auto all = All<VoiceChannelPacket>(LobbyPacketType::VoiceChannel);
        if (all.empty() || all.back().Channel != channel) return false;
        users = all.back().Users;
        return true;
    }
    void Speak(uint8_t word, size_t size = 80, int32_t as = 0) {
        Client.Send(LobbyPacketType::Speech, SpeechPacket{as, {{1, std::vector<uint8_t>(size, word)}}}, false);
    }
    std::vector<SpeechPacket> Heard() {
        Client.Serve();
        return All<SpeechPacket>(LobbyPacketType::Speech);
    }
    bool Hears(uint8_t word, int32_t speaker) {
        return Client.Until([&] {
            return std::ranges::any_of(Heard(), [&](const SpeechPacket& packet) {
                return packet.Speaker == speaker && packet.Frames.at(0).Opus == std::vector<uint8_t>(80, word);
            });
        });
    }
    template <class P>
    std::vector<P> All(LobbyPacketType type) const {
        std::vector<P> all;
        for (const Bytes& bytes : Client.LobbyPackets) {
            if (bytes.at(0) != std::byte(type)) continue;
            PacketReader reader(std::span<const std::byte>(bytes).subspan(1));
            reader.Get(all.emplace_back());
        }
        return all;
    }
    RawClient Client;
};

class Voice : public testing::Test {
  protected:
    Voice() : Server({.HasVoice = true, .BotsFrom = 300'000, .FillAfter = 600'000, .StartTimeout = 600'000}) {
        Server.Start();
        for (int i = 0; i < 4; ++i) All.push_back(std::make_unique<Talker>(Server));
    }
    // Opens a team room with these clients, and returns the name of its channel.
    std::string OpenRoom(const std::vector<Talker*>& members) {
        Talker& host = *members.front();
        host.Client.Send(LobbyPacketType::OpCreateRoom,
                         CreateRoomReqPacket{"Friends", "fruit_team", 5, false, 0, "", TeamVersion});
        host.Client.Until([&] { return !host.All<CreateRoomRetPacket>(LobbyPacketType::OpCreateRoom).empty(); });
        const int32_t room = host.All<CreateRoomRetPacket>(LobbyPacketType::OpCreateRoom).back().RoomId;
        for (Talker* each : members) {
            each->Client.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "", TeamVersion});
            each->Client.Until([&] { return !each->All<LobbyRoomPacket>(LobbyPacketType::UpdateRoom).empty(); });
        }
        return common::Format("Lobby_{0}__{1}", room, TeamVersion);
    }
    void EnterBattle() {
        std::vector<RawClient*> clients;
        for (const auto& each : All) clients.push_back(&each->Client);
        ASSERT_TRUE(RawClient::Enter(clients, "fruit_team", "Orchard"));
    }
    int32_t SideOf(const Talker& talker) const {
        const std::vector<MatchPlayerPacket>& players = All[0]->Client.Room.Players;
        return SquadOf(*std::ranges::find(players, talker.Client.Id, &MatchPlayerPacket::Id), 5);
    }
    std::string BattleChannel(const Talker& talker) const {
        return common::Format("Game_{0}_{1}", All[0]->Client.Room.RoomId, SideOf(talker));
    }
    server::GameServer Server;
    std::vector<std::unique_ptr<Talker>> All;
};

TEST_F(Voice, StaysInTheTeamRoom) {
    Talker &ann = *All[0], &bob = *All[1], &eve = *All[2], &dan = *All[3];
    const std::string channel = OpenRoom({&ann, &bob, &dan});
    const std::string other = OpenRoom({&eve});
    EXPECT_EQ(ann.Join(channel).size(), 1u);
    EXPECT_EQ(bob.Join(channel), (std::vector{ann.Client.Id, bob.Client.Id}));
    const std::string token = dan.AskForToken(channel);
    EXPECT_EQ(eve.AskForToken(channel), "");
    EXPECT_TRUE(eve.Join(channel, token).empty()) << "another account's token";
    EXPECT_TRUE(eve.Join(channel, eve.AskForToken(other)).empty()) << "another channel's token";
    EXPECT_EQ(eve.Join(other).size(), 1u);

    eve.Speak(1, 80, ann.Client.Id);
    ann.Speak(2, 80, dan.Client.Id);
    EXPECT_TRUE(bob.Hears(2, ann.Client.Id)) << "the server names the real speaker";
    EXPECT_EQ(bob.Heard().size(), 1u);
    EXPECT_TRUE(eve.Heard().empty() && dan.Heard().empty() && ann.Heard().empty());

    ann.Client.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{bob.Client.Id});
    EXPECT_TRUE(ann.Client.Until([&] {
        return ann.All<VoiceChannelPacket>(LobbyPacketType::VoiceChannel).back().Users == std::vector{ann.Client.Id};
    }));
    EXPECT_EQ(bob.AskForToken(channel), "");
}

TEST_F(Voice, StaysOnOneSideOfTheBattle) {
    EnterBattle();
    for (const auto& each : All) {
        ASSERT_TRUE(each->Client.Connect(RawClient::Teams));
        for (const auto& other : All)
            EXPECT_EQ(each->AskForToken(BattleChannel(*other)).empty(), SideOf(*other) != SideOf(*each));
        EXPECT_FALSE(each->Join(BattleChannel(*each)).empty());
    }
    for (const auto& each : All) each->Speak(uint8_t(each->Client.Id));
    int heard = 0;
    for (const auto& each : All)
        for (const auto& other : All)
            if (other != each && SideOf(*other) == SideOf(*each)) {
                EXPECT_TRUE(each->Hears(uint8_t(other->Client.Id), other->Client.Id));
                ++heard;
            }
    for (const auto& each : All) heard -= int(each->Heard().size());
    EXPECT_EQ(heard, 0) << "nothing from the other side";
}

TEST_F(Voice, FriendsHearEachOtherWhileOneOfThemLoads) {
    EnterBattle();
    for (const auto& each : All) ASSERT_TRUE(each->Client.Connect(RawClient::Teams));
    const auto hasOtherSide = [&](const auto& each) { return SideOf(*each) != SideOf(*All[0]); };
    std::ranges::stable_partition(All, [&](const auto& each) { return !hasOtherSide(each); });
    Talker &ann = *All[0], &bob = *All[1], &eve = **std::ranges::find_if(All, hasOtherSide);
    const std::string team = OpenRoom({&ann, &bob, &eve});
    for (Talker* each : {&ann, &bob, &eve}) each->Join(team);
    EXPECT_EQ(ann.Join(BattleChannel(ann)),
              (std::vector{std::min(ann.Client.Id, bob.Client.Id), std::max(ann.Client.Id, bob.Client.Id)}));
    ann.Speak(1);
    EXPECT_TRUE(bob.Hears(1, ann.Client.Id));
    bob.Speak(2);
    EXPECT_TRUE(ann.Hears(2, bob.Client.Id));
    EXPECT_TRUE(eve.Hears(2, bob.Client.Id));
    EXPECT_EQ(eve.Heard().size(), 1u) << "whoever isn't on that side of the battle doesn't hear it";
}

TEST_F(Voice, FloodsReachNobody) {
    Talker &ann = *All[0], &bob = *All[1], &eve = *All[2];
    const std::string channel = OpenRoom({&ann, &bob, &eve});
    for (Talker* each : {&ann, &bob, &eve}) each->Join(channel);
    for (const size_t size : {201, 1000, 60'000}) eve.Speak(1, size);
    eve.Client.Send(LobbyPacketType::Speech, SpeechPacket{}); // would cost nothing of the limit
    for (int i = 0; i < 2000; ++i) eve.Client.Send(LobbyPacketType::JoinVoice, JoinVoicePacket{std::to_string(i), "t"});
    for (std::vector<int32_t> users; users.size() != 3;) { // the server drops some packets of a flood
        eve.Client.LobbyPackets.clear();
        eve.Client.Send(LobbyPacketType::JoinVoice, JoinVoicePacket{channel, eve.AskForToken(channel)});
        eve.Client.Until([&] { return eve.Answers(channel, users); }, 1000);
    }
    EXPECT_TRUE(ann.Heard().empty());
    ann.Client.LobbyPackets.clear();
    const auto begun = std::chrono::steady_clock::now();
    for (int i = 0; i < 5000; ++i) eve.Speak(2);
    bob.Speak(3);
    EXPECT_TRUE(ann.Hears(3, bob.Client.Id));
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begun;
    EXPECT_LE(double(ann.Heard().size()), 1 + 25 + 55 * time.count()) << "the limit of a speaker";
    EXPECT_EQ(ann.Client.Connections + eve.Client.Connections, 0);
}

} // namespace
} // namespace tests
