#pragma once
#include "server/accounts/services.h"
#include "server/prizes/claims.h"

namespace server {

// One battle's result for one player.
struct Fight {
    const GameMode* Mode = nullptr;
    Results Counted = {};
    int32_t Met = INT32_MAX; // strength of the bots in it, see BotStrength
};

// Gives the player all rewards of a battle, updates the rankings, and returns what to show.
wire::SettlePlayerPacket Settle(Services& services, const Fight& fight, Account& account);
// Settle for a copy of the account: doesn't update the rankings.
wire::SettlePlayerPacket Reward(const Services& services, const Fight& fight, Account& account);

// Replaces everything that battles, new days and purchases have changed by the other account's state.
void TakeWon(Services& services, Account& account, Account from);

} // namespace server
