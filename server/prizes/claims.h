#pragma once
#include <cstdint>
#include <map>

#include "server/accounts/tables.h"
#include "wire/match_packets.h"

namespace server {

// Battle results by player id.
using Results = std::map<int32_t, wire::BattlePlayerResult>;
Results ByPlayer(const wire::BattleResult& result);
int32_t TeamsIn(const Results& results);

bool HasFought(const wire::BattlePlayerResult& player); // false: the player was idle
// Sets the place of a player who leaves while still alive: as if they fell now, or the last one in a mode with
// respawns.
void Place(const GameMode& mode, Results& results, int32_t user, bool hasLeft);

// Whether both results bring the player the same reward.
bool IsSame(const Results& one, const Results& other, int32_t player);

// Whether the figures that a client reports are possible at all.
bool CanBe(const wire::BattleResult& result);

} // namespace server
