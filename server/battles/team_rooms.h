#pragma once
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "server/base/limits.h"
#include "server/network/user_port.h"
#include "wire/service_records.h"

namespace server {

// Rooms of friends who queue for a match together, and the chat of the lobby.
class TeamRooms final : public UserPort {
  public:
    TeamRooms(Services& services, int port) : UserPort(services, "team", port, 400'000, 10) {}

    void Advance();
    const wire::LobbyRoomPacket* Find(int32_t id) const;
    const wire::LobbyRoomPacket* RoomOf(int32_t user) const; // null: he is in none
    std::vector<const wire::LobbyRoomPacket*> All() const;
    size_t Teams() const { return m_rooms.size(); }
    // A room that isn't open to all is only for those who know its number. False: he has guessed too often.
    bool MayAskFor(int32_t id, int32_t user);
    bool IsKicked(int32_t id, int32_t user) const;
    const std::deque<wire::ChatMessage>& History() const { return m_history; }
    void Forget(int32_t user);                                                      // his account is gone
    bool SearchesFor(int32_t host, const wire::TicketCreateRequest& request) const; // the mode and version of all
    void TakeBackReady(int32_t user); // he looks for a battle without his team
    void Begin(int64_t user);         // his team has found a battle: all of its games come, whatever the host's does

  private:
    struct Room {
        wire::LobbyRoomPacket Packet;
        std::string Queue; // as the data beside it say; reading these takes long
        int32_t Owner = 0; // whose team it is: another one is host only while he is away
        int32_t Version = 0;
        int64_t Since = 0;               // when it was made, or its state changed
        std::map<int32_t, int64_t> Lost; // since when members are away
        std::set<int32_t> Kicked;        // who come again only if the host invites them
        bool IsFoundNow = false;         // their battle, of which the host hasn't said anything yet
        bool HasNews = false;            // the others still have to be told,
        std::set<int32_t> Changed;       // or only of these members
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
    wire::ChatRetCode TellAll(const wire::ChatMsgPacket& message);

    bool IsInMatch(const wire::LobbyRoomPacket& room) const;
    Room* Of(int32_t user);
    static wire::LobbyPlayerPacket* Member(Room& room, int32_t user);
    void Remove(Room& room, int32_t user, int32_t asks = 0);
    void EndSearch(Room& room);
    // The owner, or who has been here longest. A search that nobody goes on with ends.
    void ChooseHost(Room& room);
    // Whoever has asked for it knows of his own change at once: his answer follows. All else may have to wait for a
    // moment, or one who changes his mind all the time would fill their wires.
    void TellRoom(Room& room, int32_t asks = 0);
    void TellPlayer(Room& room, int32_t changed, int32_t asks = 0);
    bool TellNews(Room& room, bool isUrgent = false); // false: later

    std::map<int32_t, Room> m_rooms;
    std::unordered_map<int32_t, int32_t> m_roomOf; // by member
    int64_t m_looked = 0;                          // microseconds
    RateLimiter m_guesses{20, 0.2};                // of teams that aren't open to all, by user
    RateLimiter m_news{8, 4};                      // of each team
    // Messages of each user, and of those to all others; messages to each from people who are no friends of his.
    RateLimiter m_said{20, 2}, m_calls{12, 0.2}, m_asked{100, 5};
    RateLimiter m_world{3'000'000, 1'000'000}; // bytes of what goes to all
    std::deque<wire::ChatMessage> m_history;
};

} // namespace server
