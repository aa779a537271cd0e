#include <algorithm>

#include "server/battles/team_rooms.h"

// The lobby's chat: to a friend, to one's team, and to all.
namespace server {

using namespace wire;

namespace {
constexpr size_t MaxChat = 1024, MaxHistory = 50;
constexpr size_t MostToAll = 600;      // bytes: 120 of the longest letters
constexpr size_t MostOfHistory = 5000; // bytes: anybody may ask for it again and again
constexpr ChatRetCode TooFast{255};    // no refusal of the game's own

// What a game writes is read alike by all. DataError: anything else, as a number for a text or a member twice.
ChatContentType TypeOf(const std::string& message) {
    const auto content = common::FromJson<ChatContent>(message);
    if (common::ToJson(content) != message) throw common::DataError("no game writes a message so");
    return content.ContentType;
}
// Whoever doesn't want to be asked isn't.
bool Wants(const Account& receiver, ChatContentType type) {
    return type == ChatContentType::Invite        ? receiver.AllowTeamInvitations
           : type == ChatContentType::FriendApply ? receiver.AllowFriendRequests
                                                  : true;
}
} // namespace

ChatRetCode TeamRooms::TellAll(const ChatMsgPacket& message) {
    constexpr size_t Wrapping = 50; // bytes
    const int64_t now = ServerClock::Steady();
    // However silent the others are, nobody fills the page on which they look for company; nor do all fill the wires.
    if (!m_services.Options.NoLimits && !(m_calls.Take(std::to_string(message.SenderId), 1, now) &&
                                          m_world.Take("", double(Count() * (message.Content.size() + Wrapping)), now)))
        return TooFast;
    SendAll(LobbyPacketType::ChatMsg, message);
    m_history.push_back({message.Channel, message.SenderId, 0, message.Content, ServerClock::Unix()});
    size_t bytes = 0;
    for (const ChatMessage& each : m_history) bytes += each.Content.size();
    for (; m_history.size() > MaxHistory || bytes > MostOfHistory; m_history.pop_front())
        bytes -= m_history.front().Content.size();
    return ChatRetCode::Success;
}

ChatRetCode TeamRooms::Chat(int32_t user, const ChatReqPacket& request) {
    if (request.Content.empty() || request.Content.size() > MaxChat) throw common::DataError("no message is so long");
    if (std::ranges::any_of(request.Content, [](unsigned char letter) { return letter < ' '; }))
        throw common::DataError("a message has only letters");
    const int64_t now = ServerClock::Steady();
    const bool isLimited = !m_services.Options.NoLimits;
    if (isLimited && !m_said.Take(std::to_string(user), 1, now)) return TooFast;
    ChatMsgPacket message{request.Channel, user, 0, request.Content};
    Room* room = Of(user);
    if (request.Channel == ChatMsgChannel::PublicWorld) {
        if (request.Content.size() > MostToAll) throw common::DataError("nobody says so much to all");
        return TellAll(message);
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
    if (!receiver || !IsHere(request.ReceiverId) || !Wants(*receiver, type)) return ChatRetCode::PlayerNotFound;
    const bool isFriend = std::ranges::count(receiver->Data.Friends, user) > 0;
    if (type == ChatContentType::FriendApplyResult && !isFriend) return ChatRetCode::PlayerNotFound; // he isn't
    // Somebody may have many accounts, each of which says little.
    if (!isFriend && isLimited && !m_asked.Take(std::to_string(request.ReceiverId), 1, now)) return TooFast;
    if (type == ChatContentType::FriendApply) m_services.Accounts.AskToBeFriends(user, *receiver);
    if (room && type == ChatContentType::Invite && room->Packet.HostId == user) room->Kicked.erase(request.ReceiverId);
    Send(request.ReceiverId, LobbyPacketType::ChatMsg, message);
    return ChatRetCode::Success;
}

} // namespace server
