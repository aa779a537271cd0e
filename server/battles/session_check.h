#pragma once
#include <map>
#include <set>
#include <string>

#include "lockstep/frame/input.h"
#include "server/accounts/tables.h"
#include "wire/match_packets.h"

namespace server {

// Validates what players send into a battle's session. All peers simulate it, so a forged player list or end of
// matching would affect everyone.
class SessionCheck {
  public:
    explicit SessionCheck(const GameMode& mode);
    SessionCheck(const SessionCheck&) = delete;
    // Records a room packet that was sent. Clients derive a player list from each, and may still repeat an older one
    // after the battle has begun, until it is confirmed.
    void Sent(const wire::MatchRoomPacket& room);
    bool IsHonest(int32_t user, const lockstep::PlayerTickInput& input) const;
    bool IsPlaying = false;

  private:
    bool IsAllowed(const lockstep::CommandBase& command) const;

    GameMode m_mode;
    lockstep::CommandFactories m_factories;
    std::map<int64_t, std::set<std::string>> m_lists; // encoded player lists, by the room packet's time
};

} // namespace server
