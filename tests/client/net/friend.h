#pragma once
#include <string>
#include <vector>

#include "client/net/network_utils.h"
#include "client/net/packets/lobby_packets.h"
#include "client/net/packets/service_records.h"
#include "common/json_record.h"
#include "engine/net/web.h"

namespace tests {

struct SignedIn {
    int32_t PlayerId = 0;
    std::string AccessToken, SessionToken;
    RECORD(SignedIn, 0, PlayerId, AccessToken, SessionToken)
};
inline SignedIn SignInAsGuest(const std::string& server, const std::string& session = "") { // else a new one
    const std::string body = R"({"sessionToken":")" + session + "\"}";
    engine::WebCall call = engine::SendWeb({.Url = server + "/auth/anonymous", .Method = "POST", .Body = body});
    return common::FromJson<SignedIn>(call.Wait().Body);
}

// Somebody else in the lobby, without a client of his own.
struct Friend {
    Friend(const SignedIn& user, int port) : User(user) { Endpoint.Connect("127.0.0.1", port, user.AccessToken); }

    template <class P>
    void Ask(client::LobbyPacketType type, const P& packet) {
        client::NetworkUtils::SendTo(Endpoint, Peer, type, packet, engine::UdpDelivery::ReliableOrdered);
    }
    void Serve() {
        engine::UdpEvent event;
        while (Endpoint.Poll(event)) {
            if (event.What == engine::UdpEvent::Kind::Connected) Peer = event.Peer;
            if (event.What != engine::UdpEvent::Kind::Received) continue;
            client::PacketReader reader(event.Data);
            client::LobbyPacketType type{};
            reader.Get(type);
            Types.push_back(type);
            if (type == client::LobbyPacketType::UpdateRoom) reader.Get(Room);
        }
    }
    SignedIn User;
    engine::UdpEndpoint Endpoint;
    int Peer = 0;
    client::LobbyRoomPacket Room;
    std::vector<client::LobbyPacketType> Types;
};

} // namespace tests
