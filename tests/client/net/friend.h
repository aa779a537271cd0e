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
    std::string AccessToken, ConnectionKey, SessionToken;
    RECORD(SignedIn, 0, PlayerId, AccessToken, ConnectionKey, SessionToken)
};
inline SignedIn SignInAsGuest(const std::string& server, const std::string& session = "") { // else a new one
    const std::string body = R"({"sessionToken":")" + session + "\"}";
    engine::WebCall call = engine::SendWeb({.Url = server + "/auth/anonymous", .Method = "POST", .Body = body});
    auto user = common::FromJson<SignedIn>(call.Wait().Body);
    call = engine::SendWeb({.Url = server + "/v1/client/account/login",
                            .Method = "POST",
                            .Headers = {{"Authorization", "Bearer " + user.AccessToken}},
                            .Body = "{}"});
    const auto login = common::FromJson<client::CommonResult<SignedIn>>(call.Wait().Body);
    if (login.Data) user.ConnectionKey = login.Data->ConnectionKey;
    return user;
}

// Somebody else in the lobby, without a client of his own.
struct Friend {
    Friend(const SignedIn& user, int port) : User(user) { Endpoint.Connect("127.0.0.1", port, user.ConnectionKey); }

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
