#pragma once
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "server/battles/match_room.h"
#include "server/network/user_port.h"

namespace server {

// All battles, and the port on which players come to them.
class MatchRooms final : public UserPort {
  public:
    MatchRooms(Services& services, int port)
        : UserPort(services, "match", port, 5'000'000, 2) {} // a battle's whole state

    void Open(const GameMode& mode, const std::vector<Seat>& seats, int32_t version = 0); // the game's; 0: any
    MatchRoom* RoomOf(int32_t user); // that he may come back to; null: none
    // The same for a client of this version: null if the battle has another one, in which it would go otherwise. After
    // an update the place is given up.
    MatchRoom* RoomOf(int32_t user, int32_t version);
    void GiveUp(int32_t user); // he is in no battle any more
    void Advance();
    int64_t Pause() const; // microseconds until the rooms want to be advanced again
    void Clear();
    bool HasTimeFor(int oldTicks); // that a room has put together now; false: no more
    bool IsShortOfMemory() const { return m_isShortOfMemory; }
    void OnClosed(int32_t user) override; // he isn't in the room any more that he had joined
    const std::vector<std::unique_ptr<MatchRoom>>& All() const { return m_rooms; }

  private:
    void OnPacket(int32_t user, uint8_t type, wire::PacketReader& fields) override;
    MatchRoom* Entered(int32_t user);
    void Close(MatchRoom& room, bool isBroken);
    void EndGreediest(); // when all together need too much memory

    std::vector<std::unique_ptr<MatchRoom>> m_rooms;
    std::vector<std::unique_ptr<MatchRoom>> m_ended;   // the referee may still look into them
    std::unordered_map<int32_t, MatchRoom*> m_invited; // each user's last one
    std::map<int32_t, MatchRoom*> m_entered;           // where each connection has joined
    int m_oldTicks = 0;                                // put together in this turn
    bool m_isShortOfMemory = false;                    // for the battles' ticks
};

} // namespace server
