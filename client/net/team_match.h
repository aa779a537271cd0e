#pragma once
#include "wire/lobby_packets.h"
#include "wire/team_shared_data.h"

// How a team room's members come into one match: its host searches for all, the room tells the others how far that is,
// and their own server where the battle is.
namespace client {

using namespace wire;

class LobbyTeamUtils;

class TeamMatch {
  public:
    explicit TeamMatch(LobbyTeamUtils& team) : m_team(team) {}
    void Follow(const LobbyRoomPacket& room, const TeamRoomCustomData& data); // whenever the room has changed

  private:
    void TakeTicketOver(const LobbyRoomPacket& room, const TeamRoomCustomData& data);

    LobbyTeamUtils& m_team;
    int32_t m_lastRoom = 0; // that was followed, and its state
    LobbyRoomState m_lastState{};
};

} // namespace client
