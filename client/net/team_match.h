#pragma once
#include "wire/lobby_packets.h"
#include "wire/team_shared_data.h"

// Brings the members of a team room into one match: the host runs matchmaking, the room's data show its progress, and
// each member gets the battle's address from the server.
namespace client {

using wire::LobbyRoomPacket, wire::TeamRoomCustomData;

class LobbyTeamUtils;

class TeamMatch {
  public:
    explicit TeamMatch(LobbyTeamUtils& team) : m_team(team) {}
    void Follow(const LobbyRoomPacket& room, const TeamRoomCustomData& data); // called after each change of the room

  private:
    void TakeTicketOver(const LobbyRoomPacket& room, const TeamRoomCustomData& data);

    LobbyTeamUtils& m_team;
    int32_t m_lastRoom = 0;             // the room's id at the last call of Follow
    wire::LobbyRoomState m_lastState{}; // the room's state at the last call of Follow
};

} // namespace client
