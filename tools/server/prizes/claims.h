#pragma once
#include <cstdint>
#include <map>

#include "client/net/packets/match_packets.h"
#include "tools/server/people/tables.h"

namespace tools {

// Players by id, with what they have done.
using Results = std::map<int32_t, client::BattlePlayerResult>;
Results ByPlayer(const client::BattleResult& result);
int32_t TeamsIn(const Results& results);

bool HasFought(const client::BattlePlayerResult& player); // hit somebody, healed or found something
// Who is still alive has the place that he would have if he fell now. Who leaves a battle in which everybody comes back
// to life has the last one.
void Place(const GameMode& mode, Results& results, int32_t user, bool hasLeft);

// Whether a player gets the same for both.
bool IsSame(const Results& one, const Results& other, int32_t player);

// No battle ends with such figures, whatever somebody's game says.
bool CanBe(const client::BattleResult& result);

} // namespace tools
