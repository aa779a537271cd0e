#include <algorithm>

#include "server/battles/team_rooms.h"

// The lobby's chat: private messages, messages to the team, and messages to all.
namespace server {

using namespace wire;

namespace {
constexpr size_t MaxChat = 1024, MaxHistory = 50;
constexpr size_t MaxBroadcastBytes = 600; // bytes: 120 of the longest characters
constexpr size_t MaxHistoryBytes = 5000;  // bytes, as clients may request the history repeatedly
constexpr ChatRetCode TooFast{255};       // not one of the codes that clients know

// Different parsers must read a message alike, so it has to be exactly what the game writes. DataError: anything else,
// such as a number for a text or a duplicate member.
ChatContentType TypeOf(const std::string& message) {
    const auto content = common::FromJson<ChatContent>(message);
    if (common::ToJson(content) != message) throw common::DataError("a private message isn't as the game writes it");
    return content.ContentType;
}
// Whether the receiver's privacy settings allow this type.
bool Allows(const Account& receiver, ChatContentType type) {
    return type == ChatContentType::Invite        ? receiver.AllowTeamInvitations
           : type == ChatContentType::FriendApply ? receiver.AllowFriendRequests
                                                  : true;
}
} // namespace

ChatRetCode TeamRooms::BroadcastChat(const ChatMsgPacket& message) {
    constexpr size_t Wrapping = 50; // bytes that a packet adds to each message
    const int64_t now = ServerClock::Steady();
    // Limited per user, so that one player can't fill the chat page, and in total, to limit the bandwidth.
    if (!m_services.Options.NoLimits &&
        !(m_toAll.TryConsume(std::to_string(message.SenderId), 1, now) &&
          m_toAllBytes.TryConsume("", double(Count() * (message.Content.size() + Wrapping)), now)))
        return TooFast;
    SendAll(LobbyPacketType::ChatMsg, message);
    m_history.push_back({message.Channel, message.SenderId, 0, message.Content, ServerClock::Unix()});
    size_t bytes = 0;
    for (const ChatMessage& each : m_history) bytes += each.Content.size();
    for (; m_history.size() > MaxHistory || bytes > MaxHistoryBytes; m_history.pop_front())
        bytes -= m_history.front().Content.size();
    return ChatRetCode::Success;
}

ChatRetCode TeamRooms::Chat(int32_t user, const ChatReqPacket& request) {
    if (request.Content.empty() || request.Content.size() > MaxChat)
        throw common::DataError("a chat message is empty or too long");
    if (std::ranges::any_of(request.Content, [](unsigned char letter) { return letter < ' '; }))
        throw common::DataError("a chat message has control characters");
    const int64_t now = ServerClock::Steady();
    const bool isLimited = !m_services.Options.NoLimits;
    if (isLimited && !m_messages.TryConsume(std::to_string(user), 1, now)) return TooFast;
    ChatMsgPacket message{request.Channel, user, 0, request.Content};
    Room* room = Of(user);
    if (request.Channel == ChatMsgChannel::PublicWorld) {
        if (request.Content.size() > MaxBroadcastBytes) throw common::DataError("a chat message to all is too long");
        return BroadcastChat(message);
    }
    if (request.Channel == ChatMsgChannel::PublicRoom) {
        if (!room) return ChatRetCode::RoomNotFound;
        for (const LobbyPlayerPacket& player : room->Packet.Players) Send(player.Id, LobbyPacketType::ChatMsg, message);
        return ChatRetCode::Success;
    }
    if (request.Channel != ChatMsgChannel::Private) throw common::DataError("no such channel");
    message.ReceiverId = request.ReceiverId;
    Account* receiver = m_services.Accounts.Find(request.ReceiverId);
    const ChatContentType type = TypeOf(request.Content);
    if (!receiver || !IsConnected(request.ReceiverId) || !Allows(*receiver, type)) return ChatRetCode::PlayerNotFound;
    const bool isFriend = std::ranges::count(receiver->Data.Friends, user) > 0;
    if (type == ChatContentType::FriendApplyResult && !isFriend) return ChatRetCode::PlayerNotFound;
    // One person may have many accounts, so this is limited per receiver.
    if (!isFriend && isLimited && !m_fromStrangers.TryConsume(std::to_string(request.ReceiverId), 1, now))
        return TooFast;
    if (type == ChatContentType::FriendApply) m_services.Accounts.RequestFriendship(user, *receiver);
    if (room && type == ChatContentType::Invite && room->Packet.HostId == user) room->Kicked.erase(request.ReceiverId);
    Send(request.ReceiverId, LobbyPacketType::ChatMsg, message);
    return ChatRetCode::Success;
}

} // namespace server
