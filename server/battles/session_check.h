#pragma once
#include <map>
#include <set>
#include <string>

#include "lockstep/frame/input.h"
#include "server/accounts/tables.h"
#include "wire/match_packets.h"

namespace server {

// What players may send into the session of a battle. Everybody simulates what it brings, so a made-up player list or
// end of matching would count for all.
class SessionCheck {
  public:
    explicit SessionCheck(const GameMode& mode);
    SessionCheck(const SessionCheck&) = delete;
    // Clients turn each room packet into a player list. One that repeats an older list is honest, also when the battle
    // has begun: his game says it again until it is heard.
    void Sent(const wire::MatchRoomPacket& room);
    bool IsHonest(int32_t user, const lockstep::PlayerTickInput& input) const;
    bool IsPlaying = false;

  private:
    bool IsAllowed(const lockstep::CommandBase& command) const;

    GameMode m_mode;
    lockstep::CommandFactories m_factories;
    std::map<int64_t, std::set<std::string>> m_lists; // by the room's time
};

} // namespace server
