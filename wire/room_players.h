#pragma once
#include <string>
#include <vector>

#include "sim/actors/player_data.h"
#include "wire/match_packets.h"

namespace wire {

int32_t SquadOf(const MatchPlayerPacket& player, int32_t teamSize); // the squad's number in the battle

// Converts the players of a match room for the simulation: humans in the packet's order, then bots.
std::vector<sim::PlayerData> RoomPlayers(const MatchRoomPacket& room, int32_t teamSize);

} // namespace wire
