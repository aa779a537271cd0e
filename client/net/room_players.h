#pragma once
#include <string>
#include <vector>

#include "client/net/packets/match_packets.h"
#include "sim/actors/player_data.h"

namespace client {

// The players of a match room as the simulation takes them: people in the packet's order, then robots.
std::vector<sim::PlayerData> RoomPlayers(const MatchRoomPacket& room, int32_t teamSize);

} // namespace client
