#pragma once
#include "client/net/battle_match_data.h"
#include "client/tables/stored_player.h"

namespace client {

// Players and robots of offline battles, from what challenges and scenes say of them.
LocalPlayData ToPlayer(const StoredPlayer& stored);
LocalRobotData ToRobot(const StoredRobot& stored);

} // namespace client
