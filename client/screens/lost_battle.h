#pragma once
#include "common/task.h"

// What the player sees of a battle whose connection is lost, and the way out of it.
namespace client::LostBattle {

void ResetGame();            // ends the session, and all that it showed
bool HasNetwork();           // false: no way leads to the server
common::Task<> ComingBack(); // whenever the way into a battle goes on: says so while the connection is made again

} // namespace client::LostBattle
