#pragma once
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "server/battles/match_room.h"
#include "server/network/user_port.h"

namespace server {

// All match rooms, and the UDP port for their players.
class MatchRooms final : public UserPort {
  public:
    MatchRooms(Services& services, int port)
        : UserPort(services, "match", port, 5'000'000, 2) {} // 5 MB: room for a snapshot

    void Open(const GameMode& mode, const std::vector<Seat>& seats, int32_t version = 0); // of the clients; 0: any
    MatchRoom* RoomOf(int32_t user); // the room that the user can join or return to; null: none
    // The room for a client of this version. Null if the battle has another version, as the client would simulate it
    // differently; if the client is newer, the user's place is given up.
    MatchRoom* RoomOf(int32_t user, int32_t version);
    MatchRoom* Entered(int32_t user); // the room that the user's connection has joined; null: none
    void GiveUp(int32_t user);        // removes the user from their battle
    void Advance();
    int64_t Pause() const; // microseconds until the next Advance is due
    void Clear();
    void OnClosed(int32_t user) override;
    const std::vector<std::unique_ptr<MatchRoom>>& All() const { return m_rooms; }

  private:
    void OnPacket(int32_t user, uint8_t type, wire::PacketReader& fields) override;
    void Close(MatchRoom& room, bool isBroken);

    std::vector<std::unique_ptr<MatchRoom>> m_rooms;
    std::unordered_map<int32_t, MatchRoom*> m_invited; // by user: the latest room with a place for them
    std::map<int32_t, MatchRoom*> m_entered;           // by user: the room that the connection has joined
};

} // namespace server
