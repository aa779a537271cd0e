#pragma once
#include <functional>
#include <memory>

#include "engine/audio/speech.h"
#include "wire/lobby_packets.h"
#include "wire/udp.h"

namespace client {

// The connection to the lobby server, which hosts the team rooms. Keeps the latest state of the player's room, and
// dispatches every received packet as a global event, except for voice chat.
class LobbyNetwork {
  public:
    LobbyNetwork();
    ~LobbyNetwork();

    bool IsConnected() const { return m_serverPeer != 0; }
    bool IsConnecting() const { return m_pendingPeer != 0; }
    bool InRoom() const { return m_roomData.Id != 0; }
    const wire::LobbyRoomPacket& RoomData() const { return m_roomData; }
    int32_t GetNetworkDelayTime() const { return IsConnected() ? m_ping : 6000; } // ms

    void Connect(const std::string& ip, int port, const std::string& token); // closes an earlier connection
    void Disconnect();                                                       // "Lobby_Disconnected" follows later
    void Service(); // dispatches received events; called each frame
    void Dispose();

    // Requests. Without a connection they throw "Lobby server not connected".
    void OpCreateRoom(const std::string& name, const std::string& queue, int32_t size, bool recruit, int32_t reqStars,
                      const std::string& customData);
    void OpJoinRoom(const wire::Lobby::JoinRoomReqPacket& reqPacket);
    void OpLeaveRoom();
    void OpUpdateRoom(wire::LobbyRoomState state, bool recruit, int32_t reqStars, const std::string& customData);
    void OpUpdatePlayer(wire::LobbyPlayerState state, int32_t heroId, int32_t skinId, const std::string& customData);
    void OpKickOut(int32_t playerId);
    void OpChat(wire::ChatMsgChannel channel, int32_t receiverId, const std::string& content);

    // Voice chat. Received speech goes to engine::Speech at once.
    void JoinVoice(const wire::JoinVoicePacket& packet); // throws without a connection
    std::function<void(const wire::VoiceChannelPacket&)> OnVoiceChannel;
    engine::Speech::Sender SpeechSender() const; // over the current connection

  private:
    template <class P>
    void Request(wire::LobbyPacketType type, const P& packet, const char* log);
    void On(const wire::UdpEvent& event);
    void OnDisconnected();
    void ForgetRequests(); // pending requests get no answer once the connection has ended
    void OnReceived(const wire::Bytes& message);
    void OnUpdatePlayer(const wire::LobbyPlayerPacket& player);
    template <class Code>
    void OnAnswer(const char* event, const char* failure, Code code, Code success = Code::Success);

    std::shared_ptr<wire::UdpEndpoint> m_endpoint;
    int m_serverPeer = 0, m_pendingPeer = 0; // 0: none
    int m_ping = 0;                          // ms
    int m_waiting = 0;                       // pending requests
    wire::LobbyRoomPacket m_roomData;
};

} // namespace client
