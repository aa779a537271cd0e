#pragma once
#include "client/net/packets/match_packets.h"
#include "lockstep/frame/handles.h"

namespace sim {
class Frame;
}
namespace client {

// How a player fares by a battle's frame, as his game reports it and the server checks it. The name is the screen's.
BattlePlayerResult PlayerResultOf(sim::Frame& frame, lockstep::EntityHandle player);
BattleResult BattleResultOf(sim::Frame& frame); // of all, without a room

} // namespace client
