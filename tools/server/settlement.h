#pragma once
#include "tools/server/claims.h"
#include "tools/server/services.h"

namespace tools {

// Gives a player what a battle has brought him, and tells it.
client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account, const Results& results);

} // namespace tools
