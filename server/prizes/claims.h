#pragma once
#include <cstdint>
#include <map>

#include "server/accounts/tables.h"
#include "wire/match_packets.h"

namespace server {

// Players by id, with what they have done.
using Results = std::map<int32_t, wire::BattlePlayerResult>;
Results ByPlayer(const wire::BattleResult& result);
int32_t TeamsIn(const Results& results);

bool HasFought(const wire::BattlePlayerResult& player); // hit somebody, healed or found something
// Who is still alive has the place that he would have if he fell now. Who leaves a battle in which everybody comes back
// to life has the last one.
void Place(const GameMode& mode, Results& results, int32_t user, bool hasLeft);

// Whether a player gets the same for both.
bool IsSame(const Results& one, const Results& other, int32_t player);

// No battle ends with such figures, whatever somebody's game says.
bool CanBe(const wire::BattleResult& result);

} // namespace server
