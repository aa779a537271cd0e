#pragma once
#include <map>

#include "server/accounts/services.h"
#include "wire/match_packets.h"

namespace server {

using Results = std::map<int32_t, wire::BattlePlayerResult>; // of a battle, by player id

// One battle's result for one player.
struct Fight {
    const GameMode* Mode = nullptr;
    Results Players = {};
    int32_t Met = INT32_MAX; // strength of the bots in it, see BotStrength
};

// Sets the place of a player who leaves while still alive: as if they fell now, or the last one in a mode with
// respawns.
void SetRank(const GameMode& mode, Results& results, int32_t user, bool hasLeft);
// Gives the player all rewards of a battle, updates the rankings, and returns what to show.
wire::SettlePlayerPacket Settle(Services& services, const Fight& fight, Account& account);

} // namespace server
