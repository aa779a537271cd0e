#pragma once
#include "client/net/battle_match_data.h"
#include "client/tables/stored_player.h"

namespace client {

// Convert the players and robots that challenges and scenes define for offline battles.
LocalPlayData ToPlayer(const StoredPlayer& stored);
LocalRobotData ToRobot(const StoredRobot& stored);

} // namespace client
