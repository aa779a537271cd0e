#pragma once
#include <memory>

#include "wire/lobby_packets.h"
#include "wire/udp.h"

namespace client {

using namespace wire;

// The connection to the lobby server, which keeps the team rooms. Stores the last received state of the player's room,
// and dispatches received packets as global events.
class LobbyNetwork {
  public:
    LobbyNetwork();
    ~LobbyNetwork();

    bool IsConnected() const { return m_serverPeer != 0; }
    bool IsConnecting() const { return m_pendingPeer != 0; }
    bool InRoom() const { return m_roomData.Id != 0; }
    const LobbyRoomPacket& RoomData() const { return m_roomData; }
    int32_t GetNetworkDelayTime() const { return IsConnected() ? m_ping : 6000; } // ms

    void Connect(const std::string& ip, int port, const std::string& token); // replaces an earlier connection
    void Disconnect();                                                       // Lobby_Disconnected follows
    void Service();                                                          // dispatches everything received
    void Dispose();

    // Requests. Without a connection they throw "Lobby server not connected".
    void OpCreateRoom(const std::string& name, const std::string& queue, int32_t size, bool recruit, int32_t reqStars,
                      const std::string& customData);
    void OpJoinRoom(const Lobby::JoinRoomReqPacket& reqPacket);
    void OpLeaveRoom();
    void OpUpdateRoom(LobbyRoomState state, bool recruit, int32_t reqStars, const std::string& customData);
    void OpUpdatePlayer(LobbyPlayerState state, int32_t heroId, int32_t skinId, const std::string& customData);
    void OpKickOut(int32_t playerId);
    void OpChat(ChatMsgChannel channel, int32_t receiverId, const std::string& content);

  private:
    template <class P>
    void Request(LobbyPacketType type, const P& packet, const char* log);
    void On(const UdpEvent& event);
    void OnDisconnected();
    void ForgetRequests(); // for which no response will come
    void OnReceived(const Bytes& message);
    void OnUpdatePlayer(const LobbyPlayerPacket& player);
    template <class Code>
    void OnAnswer(const char* event, const char* failure, Code code, Code success = Code::Success);

    std::unique_ptr<UdpEndpoint> m_endpoint;
    int m_serverPeer = 0, m_pendingPeer = 0; // of the open connection, and of one being opened; 0: none
    int m_ping = 0;
    int m_waiting = 0; // pending requests
    LobbyRoomPacket m_roomData;
};

} // namespace client
