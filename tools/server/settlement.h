#pragma once
#include <map>

#include "client/net/packets/match_packets.h"
#include "tools/server/services.h"

namespace tools {

// What most of the clients say about each player: results are reported by phones, and one may lie.
std::map<int32_t, client::BattlePlayerResult> AgreeOnResults(
    const std::vector<std::pair<int32_t, client::BattleResult>>& reports);

// Gives a player what a battle has brought him, and tells it.
client::SettlePlayerPacket Settle(Services& services, const GameMode& mode, Account& account,
                                  const std::map<int32_t, client::BattlePlayerResult>& results);

} // namespace tools
