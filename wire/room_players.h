#pragma once
#include <string>
#include <vector>

#include "sim/actors/player_data.h"
#include "wire/match_packets.h"

namespace wire {

// The players of a match room as the simulation takes them: people in the packet's order, then robots.
std::vector<sim::PlayerData> RoomPlayers(const MatchRoomPacket& room, int32_t teamSize);

} // namespace wire
