#pragma once
#include "server/accounts/services.h"
#include "server/prizes/claims.h"

namespace server {

// A battle as it counts for a player.
struct Fight {
    const GameMode* Mode = nullptr;
    Results Counted = {};
    int32_t Met = INT32_MAX; // how strong its bots were, see BotStrength
};

// Gives a player all that it has brought him, and tells it.
wire::SettlePlayerPacket Settle(Services& services, const Fight& fight, Account& account);
// The same for a copy, of which nobody else hears.
wire::SettlePlayerPacket Reward(const Services& services, const Fight& fight, Account& account);

// What battles and new days bring is as in the other one, and so is all that it has paid for.
void TakeWon(Services& services, Account& account, Account from);

} // namespace server
