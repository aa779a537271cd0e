#include <algorithm>

#include "tools/server/battles/team_rooms.h"

// The lobby's chat: to a friend, to one's team, and to all.
namespace tools {

using namespace client;

namespace {
constexpr size_t MaxChat = 1024, MaxHistory = 50;
constexpr size_t MostToAll = 600;         // bytes: 120 of the longest letters
constexpr size_t MostOfHistory = 5000;    // bytes: anybody may ask for it again and again
constexpr int FromStrangers = 5;          // messages a second to one player from all who are no friends of his
constexpr int64_t WorldPause = 250'000;   // between two messages for everybody: nobody reads more
constexpr int64_t WordsWait = 2'000'000;  // for their turn among these
constexpr int64_t WorldBytes = 1'000'000; // a second, to all together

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

// Somebody may have many accounts, each of which says little.
bool TeamRooms::TakesFromStrangers(int32_t user) {
    const int64_t second = ServerClock::Steady() / 1'000'000;
    if (second != m_second) m_second = second, m_fromStrangers.clear();
    return ++m_fromStrangers[user] <= FromStrangers;
}

void TeamRooms::TellAll(int32_t user, const std::string& words) {
    SendAll(LobbyPacketType::ChatMsg, ChatMsgPacket{ChatMsgChannel::PublicWorld, user, 0, words});
    m_history.push_back({ChatMsgChannel::PublicWorld, user, 0, words, ServerClock::Unix()});
    size_t bytes = 0;
    for (const ChatMessage& each : m_history) bytes += each.Content.size();
    for (; m_history.size() > MaxHistory || bytes > MostOfHistory; m_history.pop_front())
        bytes -= m_history.front().Content.size();
}

// The more are here, the fewer and shorter messages to all of them get through. Addresses take turns.
void TeamRooms::HearAll() {
    constexpr size_t Wrapping = 50; // bytes
    const int64_t now = ServerClock::Steady();
    const auto next =
        std::ranges::min_element(m_words, {}, [this](const Words& each) { return m_heard.Of(each.From); });
    if (next != m_words.end() && now >= m_nextWords) {
        const int64_t takes = int64_t(Count() * (next->Content.size() + Wrapping)) * 1'000'000 / WorldBytes;
        m_nextWords = now + std::max(WorldPause, takes);
        m_heard.Take(next->From);
        TellAll(next->User, next->Content);
        Answer(next->User, LobbyPacketType::OpChat, ChatRetPacket{ChatRetCode::Success});
        m_words.erase(next);
    }
    std::erase_if(m_words, [&](const Words& each) {
        const bool isOld = now - each.Since > WordsWait;
        if (isOld) Answer(each.User, LobbyPacketType::OpChat, ChatRetPacket{ChatRetCode(TooFast)});
        return isOld;
    });
}

std::optional<ChatRetCode> TeamRooms::Chat(int32_t user, const ChatReqPacket& request) {
    if (request.Content.empty() || request.Content.size() > MaxChat) throw common::DataError("no message is so long");
    if (std::ranges::any_of(request.Content, [](unsigned char letter) { return letter < ' '; }))
        throw common::DataError("a message has only letters");
    ChatMsgPacket message{request.Channel, user, request.ReceiverId, request.Content};
    if (request.Channel == ChatMsgChannel::Private) {
        Account* receiver = m_services.Accounts.Find(request.ReceiverId);
        const ChatContentType type = TypeOf(request.Content);
        if (!receiver || !IsHere(request.ReceiverId) || !Wants(*receiver, type)) return ChatRetCode::PlayerNotFound;
        const bool isFriend = std::ranges::count(receiver->Data.Friends, user) > 0;
        if (type == ChatContentType::FriendApplyResult && !isFriend) return ChatRetCode::PlayerNotFound; // he isn't
        // Nobody honest asks one stranger after the other.
        if (!isFriend && !m_services.Options.NoLimits &&
            (!m_questions.Take(std::to_string(user), 1, ServerClock::Steady()) ||
             !TakesFromStrangers(request.ReceiverId)))
            return ChatRetCode(TooFast);
        if (type == ChatContentType::FriendApply) m_services.Accounts.AskToBeFriends(user, *receiver);
        if (Room* room = Of(user); room && type == ChatContentType::Invite && room->Packet.HostId == user)
            room->Kicked.erase(request.ReceiverId);
        Send(request.ReceiverId, LobbyPacketType::ChatMsg, message);
        return ChatRetCode::Success;
    }
    message.ReceiverId = 0;
    if (request.Channel == ChatMsgChannel::PublicRoom) {
        Room* room = Of(user);
        if (!room) return ChatRetCode::RoomNotFound;
        for (const LobbyPlayerPacket& player : room->Packet.Players) Send(player.Id, LobbyPacketType::ChatMsg, message);
        return ChatRetCode::Success;
    }
    if (request.Channel != ChatMsgChannel::PublicWorld) throw common::DataError("no such channel");
    if (request.Content.size() > MostToAll) throw common::DataError("nobody says so much to all");
    if (m_services.Options.NoLimits) {
        TellAll(user, request.Content);
        return ChatRetCode::Success;
    }
    // However silent the others are, nobody fills the page on which they look for company.
    const int64_t now = ServerClock::Steady();
    if (!m_calls.Take(std::to_string(user), 1, now)) return ChatRetCode(TooFast);
    m_words.push_back({user, AddressOf(user), request.Content, now});
    return std::nullopt;
}

} // namespace tools
