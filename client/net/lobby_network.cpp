#include "client/net/lobby_network.h"

#include <algorithm>
#include <utility>

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/network_utils.h"
#include "client/tables/base_config.h"
#include "common/errors.h"
#include "common/log.h"
#include "wire/service_records.h"

namespace client {

using namespace wire;

// Runs on the endpoint's thread.
static bool PlaySpeech(UdpEndpoint&, int, const Bytes& message) {
    SpeechPacket packet;
    if (!ReadSpeech(message, packet)) return false;
    for (const SpeechFrame& frame : packet.Frames) engine::Speech::Receive(packet.Speaker, frame.Number, frame.Opus);
    return true;
}

LobbyNetwork::LobbyNetwork()
    : m_endpoint(std::make_shared<UdpEndpoint>(UdpEndpoint::Options{.Intercept = PlaySpeech})) {}
LobbyNetwork::~LobbyNetwork() { Dispose(); }
void LobbyNetwork::Dispose() {
    m_endpoint.reset();
    m_serverPeer = 0;
    ForgetRequests();
}
void LobbyNetwork::ForgetRequests() {
    for (; m_waiting > 0; --m_waiting) NetworkUtils::DecRequestCounter();
}

void LobbyNetwork::Connect(const std::string& ip, int port, const std::string& token) {
    LoggerManager::UInfo("Lobby, Starting networkClient", ip, port);
    if (!m_endpoint) return;
    // Two connections of a player would count as a login on another device.
    for (const int peer : {m_serverPeer, m_pendingPeer})
        if (peer != 0) m_endpoint->Cut(peer);
    if (m_serverPeer != 0) OnDisconnected();
    m_pendingPeer = m_endpoint->Connect(ip, port, token);
}
void LobbyNetwork::Disconnect() {
    if (!m_endpoint) return;
    if (const int peer = std::exchange(m_pendingPeer, 0); peer != 0) m_endpoint->Cut(peer);
    if (m_serverPeer == 0) return;
    LoggerManager::UInfo("Lobby, Disconnecting networkClient");
    m_endpoint->Disconnect(m_serverPeer);
}

template <class P>
void LobbyNetwork::Request(LobbyPacketType type, const P& packet, const char* log) {
    if (m_serverPeer == 0) throw common::ArgumentError("Lobby server not connected");
    LoggerManager::UInfo(log);
    NetworkUtils::IncRequestCounter();
    ++m_waiting;
    NetworkUtils::SendTo(*m_endpoint, m_serverPeer, type, packet, UdpDelivery::ReliableOrdered);
}
void LobbyNetwork::OpCreateRoom(const std::string& name, const std::string& queue, int32_t size, bool recruit,
                                int32_t reqStars, const std::string& customData) {
    CreateRoomReqPacket packet{name, queue, size, recruit, reqStars, customData, BaseConfig::Version()};
    Request(LobbyPacketType::OpCreateRoom, packet, "Lobby, Sending create room request");
}
void LobbyNetwork::OpJoinRoom(const Lobby::JoinRoomReqPacket& reqPacket) {
    Request(LobbyPacketType::OpJoinRoom, reqPacket, "Lobby, Sending join room request");
}
void LobbyNetwork::OpLeaveRoom() {
    Request(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket(), "Lobby, Sending leave room request");
}
void LobbyNetwork::OpUpdateRoom(LobbyRoomState state, bool recruit, int32_t reqStars, const std::string& customData) {
    UpdateRoomReqPacket packet{state, recruit, reqStars, customData};
    Request(LobbyPacketType::OpUpdateRoom, packet, "Lobby, Sending update room request");
}
void LobbyNetwork::OpUpdatePlayer(LobbyPlayerState state, int32_t heroId, int32_t skinId,
                                  const std::string& customData) {
    UpdatePlayerReqPacket packet{state, heroId, skinId, customData};
    Request(LobbyPacketType::OpUpdatePlayer, packet, "Lobby, Sending update info request");
}
void LobbyNetwork::OpKickOut(int32_t playerId) {
    Request(LobbyPacketType::OpKickOut, KickOutReqPacket{playerId}, "Lobby, Sending kick out operation request");
}
void LobbyNetwork::OpChat(ChatMsgChannel channel, int32_t receiverId, const std::string& content) {
    Request(LobbyPacketType::OpChat, ChatReqPacket{channel, receiverId, content}, "Lobby, Sending chat request");
}

void LobbyNetwork::JoinVoice(const JoinVoicePacket& packet) {
    if (m_serverPeer == 0) throw common::InvalidOperationError("Lobby server not connected");
    NetworkUtils::SendTo(*m_endpoint, m_serverPeer, LobbyPacketType::JoinVoice, packet, UdpDelivery::ReliableOrdered);
}
engine::Speech::Sender LobbyNetwork::SpeechSender() const {
    static_assert(engine::Speech::MaxTogether <= SpeechPacket::MaxFrames);
    return [endpoint = m_endpoint, peer = m_serverPeer](std::vector<engine::Speech::Packet> frames) {
        SpeechPacket packet;
        for (auto& frame : frames) packet.Frames.push_back({frame.Number, std::move(frame.Opus)});
        PacketWriter writer;
        writer.Put(LobbyPacketType::Speech);
        packet.Serialize(writer);
        endpoint->SendByAnyThread({peer}, writer.Data());
    };
}

void LobbyNetwork::Service() {
    UdpEvent event;
    while (m_endpoint && m_endpoint->Poll(event)) {
        try { // an exception in one event must not block the others
            On(event);
        } catch (const std::exception& error) {
            common::SimLog::Error("Lobby, a network event failed: {0}", error.what());
        }
    }
}

void LobbyNetwork::On(const UdpEvent& event) {
    // Events of earlier connections are ignored.
    const bool isOld = event.Peer != 0 && event.Peer != m_serverPeer && event.Peer != m_pendingPeer;
    if (isOld && event.What != UdpEvent::Kind::Error) return;
    switch (event.What) {
    case UdpEvent::Kind::Connected:
        LoggerManager::UInfo("Lobby server connected");
        m_serverPeer = event.Peer;
        m_pendingPeer = 0;
        return GameEvent::DispatchEvent("Lobby_Connected");
    case UdpEvent::Kind::Disconnected:
        return OnDisconnected();
    case UdpEvent::Kind::Error:
        LoggerManager::UError("Lobby server network error: " + event.Text);
        return GameEvent::DispatchEvent("Lobby_ConnectedError");
    case UdpEvent::Kind::Received:
        return OnReceived(event.Data);
    case UdpEvent::Kind::Latency:
        m_ping = event.Milliseconds;
        return;
    default:
        return;
    }
}

void LobbyNetwork::OnDisconnected() {
    LoggerManager::UInfo("Lobby server disconnected");
    m_serverPeer = m_pendingPeer = 0;
    ForgetRequests();
    try {
        GameEvent::DispatchEvent("Lobby_Disconnected"); // handlers still need the room
    } catch (...) {
        m_roomData.Id = 0;
        throw;
    }
    m_roomData.Id = 0;
}

template <class Code>
void LobbyNetwork::OnAnswer(const char* event, const char* failure, Code code, Code success) {
    if (code != success && LoggerManager::IsOpenUWarm) LoggerManager::UWarn(failure + ToText(code));
    GameEvent::DispatchEvent(event, {code});
}

// Other lists are read as empty if their count is negative; for a room's members that is an error.
static LobbyRoomPacket ReadRoom(PacketReader& reader) {
    LobbyRoomPacket room;
    common::ForEachField(room, [&reader]<class T>(std::string_view, T& field) {
        int32_t count = 0;
        if constexpr (std::is_same_v<T, std::vector<LobbyPlayerPacket>>) PacketReader(reader).Get(count);
        if (count < 0) throw common::DataError("The room packet has a negative number of players.");
        reader.Get(field);
    });
    return room;
}

void LobbyNetwork::OnReceived(const Bytes& message) {
    PacketReader reader(message);
    LobbyPacketType type{};
    reader.Get(type);
    if (type >= LobbyPacketType::OpCreateRoom && type <= LobbyPacketType::OpChat) {
        NetworkUtils::DecRequestCounter();
        m_waiting = std::max(0, m_waiting - 1);
    }
    auto read = [&reader](auto packet) {
        packet.Deserialize(reader);
        return packet;
    };
    switch (type) {
    case LobbyPacketType::KickOut: {
        LoggerManager::UInfo("Lobby, Receive kick out");
        auto reason = read(Lobby::KickOutPacket()).Reason;
        if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Kick out reason: " + ToText(reason));
        // Duplicated: still in the room, on another device
        if (reason != Lobby::KickOutReason::Duplicated) m_roomData.Id = 0;
        return GameEvent::DispatchEvent("Lobby_KickOut", {reason});
    }
    case LobbyPacketType::UpdateRoom:
        LoggerManager::UInfo("Lobby, Receive update room");
        m_roomData = ReadRoom(reader);
        if (LoggerManager::IsOpenUInfo)
            LoggerManager::UInfo(
                common::Format("Lobby, ReceiveUpdateRoom {0} {1}", m_roomData.Name, m_roomData.Players.size()));
        return GameEvent::DispatchEvent("Lobby_RoomUpdated", {std::make_shared<LobbyRoomPacket>(m_roomData)});
    case LobbyPacketType::UpdatePlayer:
        LoggerManager::UInfo("Lobby, Receive update player");
        return OnUpdatePlayer(read(LobbyPlayerPacket()));
    case LobbyPacketType::ChatMsg: {
        LoggerManager::UInfo("Lobby, Receive chat msg");
        auto packet = read(ChatMsgPacket());
        ChatMessage chat{packet.Channel, packet.SenderId, packet.ReceiverId, packet.Content,
                         TimeUtils::NowLongTimeStamp()};
        return GameEvent::DispatchEvent("Lobby_ChatMsg", {std::make_shared<ChatMessage>(std::move(chat))});
    }
    case LobbyPacketType::OpCreateRoom: {
        LoggerManager::UInfo("Lobby, Receive create room response");
        auto packet = read(CreateRoomRetPacket());
        if (packet.Code != RoomCreateRetCode::Success)
            LoggerManager::UWarn("Lobby, Create room failed: " + ToText(packet.Code));
        return GameEvent::DispatchEvent("Lobby_CreateRoomOp", {packet.Code, packet.RoomId});
    }
    case LobbyPacketType::OpJoinRoom:
        LoggerManager::UInfo("Lobby, Receive join room response");
        return OnAnswer("Lobby_JoinRoomOp", "Lobby, Join room failed: ", read(Lobby::JoinRoomRetPacket()).Code);
    case LobbyPacketType::OpLeaveRoom: {
        LoggerManager::UInfo("Lobby, Receive leave room response");
        auto code = read(Lobby::LeaveRoomRetPacket()).Code;
        m_roomData.Id = 0;
        return OnAnswer("Lobby_LeaveRoomOp", "Lobby, Leave room failed: ", code);
    }
    case LobbyPacketType::OpUpdateRoom:
        LoggerManager::UInfo("Lobby, Receive update room response");
        return OnAnswer("Lobby_UpdateRoomOp", "Lobby, Update room failed: ", read(UpdateRoomRetPacket()).Code);
    case LobbyPacketType::OpUpdatePlayer:
        LoggerManager::UInfo("Lobby, Receive update player response");
        return OnAnswer("Lobby_UpdateInfoOp", "Lobby, Update player failed: ", read(UpdatePlayerRetPacket()).Code);
    case LobbyPacketType::OpKickOut:
        LoggerManager::UInfo("Lobby, Receive kick out response");
        return OnAnswer("Lobby_KickOutOp", "Lobby, Kick out failed: ", read(KickOutRetPacket()).Code);
    case LobbyPacketType::OpChat:
        LoggerManager::UInfo("Lobby, Receive chat response");
        return OnAnswer("Lobby_ChatOp", "Lobby, Chat failed: ", read(ChatRetPacket()).Code);
    case LobbyPacketType::VoiceChannel:
        return OnVoiceChannel ? OnVoiceChannel(read(VoiceChannelPacket())) : void();
    default:
        LoggerManager::UError("Lobby server receive unknown packet type: " + std::to_string(int(type)));
    }
}

void LobbyNetwork::OnUpdatePlayer(const LobbyPlayerPacket& player) {
    auto found = std::ranges::find(m_roomData.Players, player.Id, &LobbyPlayerPacket::Id);
    if (found == m_roomData.Players.end())
        return LoggerManager::UError("Lobby, Receive update player, player not found");
    *found = player;
    GameEvent::DispatchEvent("Lobby_PlayerUpdated", {std::make_shared<LobbyPlayerPacket>(player)});
}

} // namespace client
