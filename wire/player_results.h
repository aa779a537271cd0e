#pragma once
#include "lockstep/frame/handles.h"
#include "wire/match_packets.h"

namespace sim {
class Frame;
}
namespace wire {

// How a player fares by a battle's frame, as his game reports it and the server checks it. The name is the screen's.
BattlePlayerResult PlayerResultOf(sim::Frame& frame, lockstep::EntityHandle player);
BattleResult BattleResultOf(sim::Frame& frame); // of all, without a room

} // namespace wire
