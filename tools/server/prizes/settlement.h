#pragma once
#include "tools/server/people/services.h"
#include "tools/server/prizes/claims.h"

namespace tools {

// What it brings him.
client::SettlePlayerPacket Reward(const Services& services, const Fight& fight, Account& account);

// Gives a player what a battle has brought him, and tells it.
client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account, const Results& results);

// What battles and new days bring is as in the other one; all else he has chosen himself.
void TakeWon(Services& services, Account& account, Account from);

} // namespace tools
