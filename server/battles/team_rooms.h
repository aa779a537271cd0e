#pragma once
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "server/base/limits.h"
#include "server/battles/speech_relay.h"
#include "server/battles/voice_channels.h"
#include "server/network/user_port.h"
#include "wire/service_records.h"

namespace server {

// Team rooms (parties), in which friends queue for a match together, the lobby's chat, and voice chat.
class TeamRooms final : public UserPort {
  public:
    TeamRooms(Services& services, int port)
        : TeamRooms(services, port, services.Options.HasVoice ? std::make_shared<SpeechRelay>() : nullptr) {}

    void Advance();
    const wire::LobbyRoomPacket* Find(int32_t id) const;
    const wire::LobbyRoomPacket* RoomOf(int32_t user) const; // null: in no room
    std::vector<const wire::LobbyRoomPacket*> All() const;
    size_t Teams() const { return m_rooms.size(); }
    // A room that isn't recruiting can be found only by its number. False: the user has tried too many numbers.
    bool MayLookUp(int32_t id, int32_t user);
    bool IsKicked(int32_t id, int32_t user) const;
    const std::deque<wire::ChatMessage>& History() const { return m_history; }
    VoiceChannels& Voice() { return m_voice; }
    std::string VoiceChannel(int32_t user) const; // of the user's team; empty: none
    void OnAccountDeleted(int32_t user);
    // Whether the host's team is searching in this mode, with this version.
    bool SearchesFor(int32_t host, const wire::TicketCreateRequest& request) const;
    void ClearReady(int32_t user); // the player searches without the team
    // The user's team has a match: tells all members to join it, even if the host's client doesn't react.
    void Begin(int64_t user);

  private:
    TeamRooms(Services& services, int port, std::shared_ptr<SpeechRelay> speech);
    struct Room {
        wire::LobbyRoomPacket Packet;
        std::string Queue; // as named in Packet.CustomData, which is slow to parse; may be empty
        const std::string& SearchedQueue() const { return Queue.empty() ? Packet.QueueName : Queue; }
        int32_t Owner = 0; // the room's creator; another member is host only while the owner is disconnected
        int32_t Version = 0;
        int64_t Since = 0;               // time of creation or of the last change of state, in ms
        std::map<int32_t, int64_t> Lost; // disconnected members, with the time in ms
        std::set<int32_t> Kicked;        // users who can return only if the host invites them
        bool IsMatchNew = false;         // a match was found, and the host's client hasn't confirmed it yet
        bool IsChanged = false;          // Packet must be sent to all members
        std::set<int32_t> Changed;       // members whose own data must be sent to all members
    };
    void OnClosed(int32_t user) override;
    void OnPacket(int32_t user, uint8_t type, wire::PacketReader& fields) override;
    Bytes Refusal(uint8_t type, int32_t code) const override;

    wire::RoomCreateRetCode Create(int32_t user, const wire::CreateRoomReqPacket& request, int32_t* id);
    wire::Lobby::JoinRoomRetCode Join(int32_t user, const wire::Lobby::JoinRoomReqPacket& request);
    wire::Lobby::LeaveRoomRetCode Leave(int32_t user);
    wire::UpdateRoomRetCode Update(int32_t user, const wire::UpdateRoomReqPacket& request);
    wire::UpdatePlayerRetCode UpdatePlayer(int32_t user, const wire::UpdatePlayerReqPacket& request);
    wire::KickOutRetCode KickOut(int32_t user, int32_t target);
    wire::ChatRetCode Chat(int32_t user, const wire::ChatReqPacket& request);
    wire::ChatRetCode BroadcastChat(const wire::ChatMsgPacket& message);

    bool IsInMatch(const wire::LobbyRoomPacket& room) const;
    Room* Of(int32_t user);
    static wire::LobbyPlayerPacket* Member(Room& room, int32_t user);
    void Remove(Room& room, int32_t user, int32_t asks = 0);
    void EndSearch(Room& room);
    // Host migration: makes the owner host, or another connected member. Ends a search that no member has a ticket for.
    void ChooseHost(Room& room);
    // Marks changes and sends them to all members. These broadcasts are rate limited, except to `asks`, the player who
    // made the request.
    void BroadcastRoom(Room& room, int32_t asks = 0);
    void BroadcastPlayer(Room& room, int32_t changed, int32_t asks = 0);
    bool Broadcast(Room& room, bool isUrgent = false); // false: rate limited, and sent later

    std::map<int32_t, Room> m_rooms;
    std::unordered_map<int32_t, int32_t> m_roomOf; // by member
    int64_t m_advanced = 0;                        // time of the last Advance, in microseconds
    RateLimiter m_guesses{20, 0.2};                // at numbers of rooms that aren't recruiting, by user
    RateLimiter m_broadcasts{8, 4};                // broadcasts, by room
    // Chat messages of each user, those of each user to all, and those to each user from players who aren't friends.
    RateLimiter m_messages{20, 2}, m_toAll{12, 0.2}, m_fromStrangers{100, 5};
    RateLimiter m_toAllBytes{3'000'000, 1'000'000}; // bytes of messages to all, for all receivers together
    std::deque<wire::ChatMessage> m_history;
    const std::shared_ptr<SpeechRelay> m_speech; // null: there is no voice chat
    VoiceChannels m_voice{m_services, *this, m_speech.get()};
};

} // namespace server
