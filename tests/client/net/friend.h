#pragma once
#include <string>
#include <vector>

#include "client/net/network_utils.h"
#include "common/json_record.h"
#include "engine/net/web.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

namespace tests {

struct SignedIn {
    int32_t PlayerId = 0;
    std::string AccessToken, SessionToken;
    RECORD(SignedIn, 0, PlayerId, AccessToken, SessionToken)
};
// Without a session: a new guest.
inline SignedIn SignInAsGuest(const std::string& server, const std::string& session = "") {
    const std::string body = R"({"sessionToken":")" + session + "\"}";
    engine::WebCall call = engine::SendWeb({.Url = server + "/auth/anonymous", .Method = "POST", .Body = body});
    return common::FromJson<SignedIn>(call.Wait().Body);
}

// Another player in the lobby, as a mere network endpoint.
struct Friend {
    Friend(const SignedIn& user, int port) : User(user) { Endpoint.Connect("127.0.0.1", port, user.AccessToken); }

    template <class P>
    void Ask(wire::LobbyPacketType type, const P& packet) {
        client::NetworkUtils::SendTo(Endpoint, Peer, type, packet, wire::UdpDelivery::ReliableOrdered);
    }
    void Serve() {
        wire::UdpEvent event;
        while (Endpoint.Poll(event)) {
            if (event.What == wire::UdpEvent::Kind::Connected) Peer = event.Peer;
            if (event.What != wire::UdpEvent::Kind::Received) continue;
            wire::PacketReader reader(event.Data);
            wire::LobbyPacketType type{};
            reader.Get(type);
            Types.push_back(type);
            if (type == wire::LobbyPacketType::UpdateRoom) reader.Get(Room);
        }
    }
    SignedIn User;
    wire::UdpEndpoint Endpoint;
    int Peer = 0;
    wire::LobbyRoomPacket Room;
    std::vector<wire::LobbyPacketType> Types;
};

} // namespace tests
