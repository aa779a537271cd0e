#pragma once
#include "tools/server/claims.h"
#include "tools/server/services.h"

namespace tools {

// Gives a player what a battle has brought him, and tells it; and how he was before, if that is wanted.
client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account, const Results& results,
                                  Account* before = nullptr);

// The same for who was paid for what somebody told, when he was so before: he gets what is true in its place. What he
// has won, bought and spent since stays so; if he hasn't got any more what he must give back, he owes it.
client::SettlePlayerPacket SettleAnew(Services& services, const GameMode& mode, Account& account, const Account& before,
                                      const Results& told, const Results& truth);

} // namespace tools
