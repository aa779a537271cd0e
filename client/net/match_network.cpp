#include "client/net/match_network.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <utility>

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/network_utils.h"
#include "common/json_record.h"
#include "common/log.h"

namespace client {

using namespace wire;
using lockstep::NetClientState;
using std::chrono::system_clock;

// In units of 100 ns since the year 1.
static int64_t Ticks() {
    constexpr int64_t Until1970 = 621'355'968'000'000'000;
    auto now = system_clock::now().time_since_epoch();
    return Until1970 + std::chrono::duration_cast<std::chrono::nanoseconds>(now).count() / 100;
}
static common::ArgumentError NotConnected() { return common::ArgumentError("Match server not connected"); }

MatchNetwork::MatchNetwork()
    : m_endpoint(std::make_unique<UdpEndpoint>()), m_currentRoom(BattleMatchData::CreateRoom("LocalRoom")) {
    TimePingInterval = 50'000'000; // 5 s, in units of 100 ns
    InRoomCallbackTargets.Client = this;
    m_currentRoom.Client = this;
    m_localPlayer.IsLocal = true;
}
MatchNetwork::~MatchNetwork() = default;
void MatchNetwork::Dispose() {
    m_endpoint.reset();
    m_serverPeer = 0; // the player stays in the room, and may rejoin
}

void MatchNetwork::Connect(const std::string& ip, int port, const std::string& token) {
    LoggerManager::UInfo("Match, Starting networkClient", ip, port);
    if (!m_endpoint) return;
    Cut(); // two connections of a player would count as a login on another device
    m_pendingPeer = m_endpoint->Connect(ip, port, token);
    m_state = NetClientState::ConnectingToGameServer;
}

template <class T, class P>
void MatchNetwork::Send(T type, const P& packet, UdpDelivery delivery) {
    if (m_serverPeer == 0) throw NotConnected();
    NetworkUtils::SendTo(*m_endpoint, m_serverPeer, type, packet, delivery);
}
void MatchNetwork::Disconnect(int) { // also cancels a pending connection
    const int peer = m_serverPeer != 0 ? m_serverPeer : m_pendingPeer;
    if (peer == 0 || !m_endpoint) throw NotConnected();
    LoggerManager::UInfo("Disconnecting from match server");
    m_endpoint->Disconnect(peer);
    m_state = NetClientState::Disconnected;
}
void MatchNetwork::Cut() {
    for (int* peer : {&m_serverPeer, &m_pendingPeer})
        if (const int number = std::exchange(*peer, 0); number != 0 && m_endpoint) m_endpoint->Cut(number);
    m_state = NetClientState::Disconnected;
}
void MatchNetwork::OpRttTest() { Send(MatchPacketType::RttTest, RttTestPacket{Ticks()}, UdpDelivery::Unreliable); }
void MatchNetwork::OpJoinRoom() { Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket()); }
void MatchNetwork::SendGameStart() { Send(MatchPacketType::StartGame, StartGameReqPacket()); }
void MatchNetwork::SendResult(const BattleResult& result) { Send(MatchPacketType::SyncResult, result); }

int MatchNetwork::AddEventReceived(EventHandler handler) {
    m_eventReceived[++m_lastHandler] = std::move(handler);
    return m_lastHandler;
}
void MatchNetwork::RemoveEventReceived(int handler) { m_eventReceived.erase(handler); }

int64_t MatchNetwork::TotalPacketBytesIn() const {
    return m_endpoint ? m_endpoint->Traffic().BytesIn - m_trafficFrom.BytesIn : 0;
}
int64_t MatchNetwork::TotalPacketBytesOut() const {
    return m_endpoint ? m_endpoint->Traffic().BytesOut - m_trafficFrom.BytesOut : 0;
}
void MatchNetwork::TrafficStatsReset() {
    if (m_endpoint) m_trafficFrom = m_endpoint->Traffic();
}

bool MatchNetwork::OpRaiseEvent(uint8_t eventCode, const std::vector<std::byte>& content,
                                const lockstep::EventRaiseOptions& options,
                                const lockstep::NetSendOptions& sendOptions) {
    if (m_serverPeer == 0) return false;
    if (content.size() > MaxPacketCount) { // too long for an array in a packet: the server couldn't read it
        common::SimLog::Error("Data.Length > {0}", MaxPacketCount);
        return false;
    }
    bool isUnreliable = sendOptions.DeliveryMode == lockstep::NetDeliveryMode::UnreliableUnsequenced;
    Send(MatchPacketType::GameEvent, GameEventPacket{eventCode, content, options.TargetActors},
         isUnreliable ? UdpDelivery::Unreliable : UdpDelivery::ReliableOrdered);
    return true;
}
bool MatchNetwork::OpLeaveRoom(bool, bool) {
    if (m_serverPeer == 0) return true;
    m_state = NetClientState::Leaving;
    Send(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket());
    return true;
}

void MatchNetwork::Service() {
    UdpEvent event;
    while (m_endpoint && m_endpoint->Poll(event)) {
        try { // an exception in one event must not block the others
            On(event);
        } catch (const std::exception& error) {
            common::SimLog::Error("Match, a network event failed: {0}", error.what());
        }
    }
    if (m_serverPeer == 0 || Ticks() - m_rttTimer < TimePingInterval) return;
    m_rttTimer = Ticks();
    OpRttTest();
}

void MatchNetwork::On(const UdpEvent& event) {
    switch (event.What) {
    case UdpEvent::Kind::Connected:
        return OnPeerConnected(event.Peer);
    case UdpEvent::Kind::Disconnected:
        return OnPeerDisconnected(event.Peer);
    case UdpEvent::Kind::Error:
        return common::SimLog::Error("Match, NetworkError: {0}", event.Text);
    case UdpEvent::Kind::Received: // packets of earlier connections are ignored
        return event.Peer == m_serverPeer ? OnNetworkReceive(event.Data) : void();
    case UdpEvent::Kind::Latency:
        return OnNetworkLatencyUpdate(event.Milliseconds);
    default:
        return;
    }
}

void MatchNetwork::OnPeerConnected(int peer) {
    if (m_state == NetClientState::Disconnected || peer != m_pendingPeer) return; // cancelled in the meantime
    LoggerManager::UInfo("Match server connected");
    m_serverPeer = peer;
    m_pendingPeer = 0;
    m_state = NetClientState::ConnectedToGameServer;
    GameEvent::DispatchEvent("Match_Connected", {MatchDisconnectCode.Code});
    OpJoinRoom();
}
void MatchNetwork::OnPeerDisconnected(int peer) {
    LoggerManager::UInfo("Match server disconnected");
    // A failed attempt is reported, too, as no other event does. Events of earlier connections are ignored.
    if (peer != m_serverPeer && peer != m_pendingPeer) return;
    m_serverPeer = m_pendingPeer = 0;
    m_state = NetClientState::Disconnected;
    GameEvent::DispatchEvent("Match_Disconnected", {MatchDisconnectCode.Code});
}

void MatchNetwork::OnNetworkReceive(const Bytes& message) {
    // A late packet would put a player who has left back into the room.
    if (m_state == NetClientState::Disconnected) return;
    PacketReader reader(message);
    MatchPacketType type{};
    reader.Get(type);
    auto read = [&reader](auto packet) {
        packet.Deserialize(reader);
        return packet;
    };
    switch (type) {
    case MatchPacketType::KickOut:
        return GameEvent::DispatchEvent("Match_KickOut", {read(Match::KickOutPacket()).Reason});
    case MatchPacketType::JoinRoom:
        m_state = NetClientState::Joined;
        return GameEvent::DispatchEvent("Match_RoomJoined", {read(Match::JoinRoomRetPacket()).Code});
    case MatchPacketType::LeaveRoom: {
        auto code = read(Match::LeaveRoomRetPacket()).Code;
        if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Match, receive leave room: " + ToText(code));
        return GameEvent::DispatchEvent("Match_RoomLeft", {code});
    }
    case MatchPacketType::SyncRoom: {
        m_state = NetClientState::Joined;
        auto room = std::make_shared<MatchRoomPacket>(read(MatchRoomPacket()));
        if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Match, receive sync room", common::ToJson(*room));
        return GameEvent::DispatchEvent("Match_SyncRoom", {room});
    }
    case MatchPacketType::GameEvent: {
        auto packet = read(GameEventPacket());
        auto handlers = m_eventReceived; // a copy, as handlers may add or remove others
        for (auto& [number, handler] : handlers) handler({packet.EventCode, &packet.Data});
        return;
    }
    case MatchPacketType::Settlement: {
        auto packet = std::make_shared<SettlePlayerPacket>(read(SettlePlayerPacket()));
        if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Match, receive settlement", common::ToJson(*packet));
        return GameEvent::DispatchEvent("Match_Settlement", {packet});
    }
    case MatchPacketType::StartGame:
    case MatchPacketType::RttTest:
        return;
    default:
        LoggerManager::UError("Match, Unknown packet type: " + ToText(type));
    }
}

void MatchNetwork::OnNetworkLatencyUpdate(int average) {
    int mean = (m_lastRtt + average) / 2;
    if (std::abs(mean - m_roundTripTime) > m_roundTripTimeVariance) m_roundTripTime = mean;
    m_lastRtt = average;
}

MatchCommunicator::MatchCommunicator(lockstep::SessionNetworkClient& networkClient) : m_networkClient(networkClient) {
    m_networkClient.UseByteArraySlicePoolForEvents = true;
}

void MatchCommunicator::RaiseEvent(uint8_t eventCode, std::span<const std::byte> message, bool reliable,
                                   std::span<const int32_t> toPlayers) {
    using Mode = lockstep::NetDeliveryMode;
    m_eventOptions.TargetActors.assign(toPlayers.begin(), toPlayers.end());
    if (message.size() > 1000) LoggerManager::UInfo("RaiseEvent Data Len: " + std::to_string(message.size()));
    lockstep::NetSendOptions options{reliable ? Mode::Reliable : Mode::UnreliableUnsequenced,
                                     uint8_t(reliable ? 0 : 1)};
    m_networkClient.OpRaiseEvent(eventCode, {message.begin(), message.end()}, m_eventOptions, options);
    m_networkClient.SendOutgoingCommands();
}

void MatchCommunicator::AddEventListener(Listener listener) {
    RemoveEventListener();
    m_handler = m_networkClient.AddEventReceived([listener = std::move(listener)](const lockstep::NetEventData& event) {
        if (event.CustomData) listener(event.Code, *event.CustomData);
    });
}
void MatchCommunicator::RemoveEventListener() {
    if (m_handler != 0) m_networkClient.RemoveEventReceived(std::exchange(m_handler, 0));
}

} // namespace client
