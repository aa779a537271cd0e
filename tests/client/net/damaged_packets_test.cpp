#include <cstdlib>
#include <random>

#include "client/net/lobby_network.h"
#include "client/net/match_network.h"
#include "client/net/network_utils.h"
#include "common/log.h"
#include "tests/client/net/server_fixture.h"

using namespace client;

namespace tests {

using namespace wire;

namespace {

int Many() { // number of packets in each test; the variable DAMAGED_PACKETS overrides it
    const char* wanted = std::getenv("DAMAGED_PACKETS");
    return wanted ? std::atoi(wanted) : 3000;
}

// Valid packets with random damage: changed bytes, truncated or extended.
class Damage {
  public:
    template <class T, class P>
    void Add(T type, const P& packet) {
        PacketWriter writer;
        writer.Put(type);
        packet.Serialize(writer);
        m_samples.push_back(writer.Data());
    }
    Bytes Next() {
        Bytes bytes = m_samples[m_random() % m_samples.size()];
        for (uint32_t i = m_random() % 4; i > 0 && !bytes.empty(); --i)
            bytes[m_random() % bytes.size()] = std::byte(m_random() % 3 ? m_random() : 255);
        if (m_random() % 4 == 0) bytes.resize(m_random() % (bytes.size() + 9) + 1, std::byte(m_random()));
        return bytes;
    }

  private:
    std::vector<Bytes> m_samples;
    std::mt19937 m_random{1};
};

class DamagedPackets : public ServerFixture {
  protected:
    DamagedPackets() : ServerFixture({.NoLimits = true, .BotsFrom = 0, .FillAfter = 0}) {
        common::SimLog::Init({}, {}, {}, {});
        Room.RoomId = "r";
        Room.QueueName = "team";
        Room.Players.resize(3);
        Team.Id = 7;
        Team.CustomData = R"({"matchQueueKey":"team"})";
        Team.Players.resize(2);
    }
    ~DamagedPackets() override { common::SimLog::Reset(); }

    // Sends damaged packets to a port of the server as a new player, and checks that the server still answers.
    void Storm(int port, Damage damage, const Bytes& question) {
        wire::UdpEndpoint endpoint;
        const std::string key = SignIn().AccessToken;
        int peer = endpoint.Connect("127.0.0.1", port, key);
        int answers = 0;
        auto hasAnswer = [&] {
            wire::UdpEvent event;
            while (endpoint.Poll(event)) {
                if (event.What == wire::UdpEvent::Kind::Connected)
                    endpoint.Send(peer, question, wire::UdpDelivery::ReliableOrdered);
                if (event.What == wire::UdpEvent::Kind::Disconnected) // the server has refused a damaged join
                    peer = endpoint.Connect("127.0.0.1", port, key);
                answers += event.What == wire::UdpEvent::Kind::Received && event.Data[0] == question[0];
            }
            return answers > 0;
        };
        ASSERT_TRUE(Until(hasAnswer));
        for (int i = 0; i < Many(); ++i) {
            endpoint.Send(peer, damage.Next(), wire::UdpDelivery::ReliableOrdered);
            if (i % 1000 == 999) { // waits until the server has read them
                answers = 0;
                endpoint.Send(peer, question, wire::UdpDelivery::ReliableOrdered);
                ASSERT_TRUE(Until(hasAnswer)) << i;
            }
        }
    }

    MatchRoomPacket Room;
    LobbyRoomPacket Team;
    const SpeechPacket Speech{1, {{1, {1, 2, 3}}, {2, {4, 5}}}};
};

TEST_F(DamagedPackets, DontHarmTheServer) {
    Damage team;
    team.Add(LobbyPacketType::OpCreateRoom, CreateRoomReqPacket{"Room", "team", 3, true, 0, "{}", 5});
    team.Add(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{1, "{}", 5});
    team.Add(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Matching, true, 1, "{}"});
    team.Add(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Ready, 1, 1, "{}"});
    team.Add(LobbyPacketType::OpKickOut, KickOutReqPacket{1});
    team.Add(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::PublicRoom, 1, "hello"});
    team.Add(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket());
    team.Add(LobbyPacketType::JoinVoice, JoinVoicePacket{"Lobby_1__5", "token"});
    team.Add(LobbyPacketType::Speech, Speech);
    Storm(Server->Port() + 2, team, {std::byte(LobbyPacketType::OpLeaveRoom)});

    Damage match;
    BattleResult result{true, "r", 5, {}};
    result.Players.resize(3);
    match.Add(MatchPacketType::SyncResult, result);
    match.Add(MatchPacketType::GameEvent, GameEventPacket{1, Bytes(40), {1, 2}});
    match.Add(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket());
    Storm(Server->Port() + 3, match, {std::byte(MatchPacketType::LeaveRoom)});
}

TEST_F(DamagedPackets, DontHarmTheClient) {
    wire::UdpEndpoint fake(
        {.Address = "127.0.0.1", .SecretOf = [](auto&) { return wire::PresharedKey("key").Secret; }});
    int peer = 0;
    auto accept = [&] {
        wire::UdpEvent event;
        while (fake.Poll(event))
            if (event.What == wire::UdpEvent::Kind::Handshake) fake.Answer(peer = event.Peer, wire::UdpReason::None);
    };
    // event: raised by the last packet. The server would disconnect a client that is too far behind.
    auto storm = [&](auto& network, Damage damage, const Bytes& last, const std::string& event) {
        auto isConnected = [&] {
            accept();
            network.Service();
            return network.IsConnected();
        };
        network.Connect("127.0.0.1", fake.Port(), "key");
        ASSERT_TRUE(Until(isConnected));
        for (int i = 0; i < Many(); ++i) {
            fake.Send(peer, damage.Next(), wire::UdpDelivery::ReliableOrdered);
            if (i % 100 == 99) network.Service();
            if (i % 1000 != 999) continue;
            Received.clear();
            fake.Send(peer, last, wire::UdpDelivery::ReliableOrdered);
            ASSERT_TRUE(Until([&] { return isConnected() && Received.find(event) != std::string::npos; })) << i;
        }
        EXPECT_TRUE(Until(isConnected));
        network.Disconnect(0);
        EXPECT_TRUE(Until([&] { return !isConnected(); }));
    };
    Damage match;
    match.Add(MatchPacketType::SyncRoom, Room);
    match.Add(MatchPacketType::GameEvent, GameEventPacket{5, Bytes(40), {}});
    match.Add(MatchPacketType::Settlement, SettlePlayerPacket{1, 2, 3, 4, 5, 6, {7}, {{8, 9}}, 0});
    match.Add(MatchPacketType::JoinRoom, Match::JoinRoomRetPacket());
    MatchNetwork matchNetwork;
    storm(matchNetwork, match, {std::byte(MatchPacketType::LeaveRoom), {}}, "Match_RoomLeft");

    struct : LobbyNetwork {
        void Disconnect(int) { LobbyNetwork::Disconnect(); }
    } lobbyNetwork;
    Damage lobby;
    lobby.Add(LobbyPacketType::UpdateRoom, Team);
    lobby.Add(LobbyPacketType::UpdatePlayer, LobbyPlayerPacket());
    lobby.Add(LobbyPacketType::ChatMsg, ChatMsgPacket{ChatMsgChannel::Private, 1, 2, "hello"});
    lobby.Add(LobbyPacketType::OpCreateRoom, CreateRoomRetPacket{RoomCreateRetCode::Success, 7});
    lobby.Add(LobbyPacketType::KickOut, Lobby::KickOutPacket());
    lobby.Add(LobbyPacketType::VoiceChannel, VoiceChannelPacket{"Lobby_1__5", {1, 2}});
    lobby.Add(LobbyPacketType::Speech, Speech);
    lobbyNetwork.OnVoiceChannel = [](const VoiceChannelPacket&) {};
    storm(lobbyNetwork, lobby, {std::byte(LobbyPacketType::OpLeaveRoom), {}}, "Lobby_LeaveRoomOp");
}

} // namespace
} // namespace tests
