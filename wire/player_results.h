#pragma once
#include "lockstep/frame/handles.h"
#include "wire/match_packets.h"

namespace sim {
class Frame;
}
namespace wire {

// A player's result so far, from a frame of the battle: clients show it, and the server pays by it. Without the
// player's name, which the result screen fills in.
BattlePlayerResult PlayerResultOf(sim::Frame& frame, lockstep::EntityHandle player);
BattleResult BattleResultOf(sim::Frame& frame); // of all players; RoomId stays empty

} // namespace wire
