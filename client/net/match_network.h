#pragma once
#include <map>

#include "lockstep/session/network.h"
#include "wire/match_packets.h"
#include "wire/udp.h"

namespace client {

// The connection to the match server. Joins the room once connected, dispatches received packets as global events, and
// carries the messages of the battle's session.
class MatchNetwork final : public lockstep::SessionNetworkClient {
  public:
    MatchNetwork();
    ~MatchNetwork() override;

    void Connect(const std::string& ip, int port, const std::string& token);
    // Without a connection these throw "Match server not connected", except for Cut and Dispose.
    void Disconnect(int cause) override; // "Match_Disconnected" follows later
    void Cut();                          // at once, without an event
    void OpRttTest();
    void OpJoinRoom();
    void SendGameStart(); // for tests: starts the battle without waiting for other players
    void SendResult(const wire::BattleResult& result);
    void Dispose();

    wire::MatchDisconnectCode MatchDisconnectCode;

    int AddEventReceived(EventHandler handler) override;
    void RemoveEventReceived(int handler) override;
    lockstep::NetClientState State() const override { return m_state; }
    bool IsConnected() const override { return m_serverPeer != 0; }
    bool IsIdle() const { return m_serverPeer == 0 && m_pendingPeer == 0; }
    int RoundTripTime() const override { return m_roundTripTime; }
    int RoundTripTimeVariance() const { return m_roundTripTimeVariance; }
    bool InRoom() const override { return m_state == lockstep::NetClientState::Joined; }
    lockstep::NetRoom* CurrentRoom() override { return &m_currentRoom; }
    lockstep::NetPlayer* LocalPlayer() override { return &m_localPlayer; }
    int64_t TotalPacketBytesIn() const override;
    int64_t TotalPacketBytesOut() const override;
    void Service() override; // dispatches received events; called each frame
    bool OpRaiseEvent(uint8_t eventCode, const std::vector<std::byte>& content,
                      const lockstep::EventRaiseOptions& options, const lockstep::NetSendOptions& sendOptions) override;
    bool OpLeaveRoom(bool becomeInactive, bool sendAuthCookie) override;
    bool SendOutgoingCommands() override { return true; }
    void TrafficStatsReset() override;

    void OnNetworkLatencyUpdate(int average); // ms

  private:
    void On(const wire::UdpEvent& event);
    void OnPeerConnected(int peer);
    void OnPeerDisconnected(int peer);
    void OnNetworkReceive(const wire::Bytes& message);
    template <class T, class P>
    void Send(T type, const P& packet, wire::UdpDelivery delivery = wire::UdpDelivery::ReliableOrdered);

    std::unique_ptr<wire::UdpEndpoint> m_endpoint;
    int m_pendingPeer = 0;  // connecting; 0: none
    int m_serverPeer = 0;   // connected; 0: none
    int64_t m_rttTimer = 0; // when the last RttTest was sent, in units of 100 ns since the year 1
    int m_lastRtt = 0;      // ms
    lockstep::NetClientState m_state = lockstep::NetClientState::PeerCreated;
    int m_roundTripTime = 200;        // ms
    int m_roundTripTimeVariance = 10; // ms; smaller changes of the round trip time are ignored
    wire::UdpTraffic m_trafficFrom;   // totals at the last TrafficStatsReset
    std::map<int, EventHandler> m_eventReceived;
    int m_lastHandler = 0;
    lockstep::NetRoom m_currentRoom;
    lockstep::NetPlayer m_localPlayer;
};

// Carries the messages of one online session over the match connection.
class MatchCommunicator final : public lockstep::SessionCommunicator {
  public:
    explicit MatchCommunicator(lockstep::SessionNetworkClient& networkClient);
    ~MatchCommunicator() override { RemoveEventListener(); }

    int RoundTripTime() const override { return m_networkClient.RoundTripTime(); }
    void Service() override { m_networkClient.Service(); }
    void OnDestroy() override { RemoveEventListener(); }
    void RaiseEvent(uint8_t eventCode, std::span<const std::byte> message, bool reliable,
                    std::span<const int32_t> toPlayers) override;
    void AddEventListener(Listener listener) override;
    bool IsConnected() const override { return m_networkClient.IsConnected(); }
    int LocalPLayerId() const override { return m_networkClient.LocalPlayer()->ActorNumber; }
    void RemoveEventListener() override;

  private:
    lockstep::SessionNetworkClient& m_networkClient;
    lockstep::EventRaiseOptions m_eventOptions;
    int m_handler = 0;
};

} // namespace client
