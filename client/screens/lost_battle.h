#pragma once
#include "common/task.h"

// What the player sees when the connection to a battle is lost.
namespace client::LostBattle {

void ResetGame();                  // ends the session and hides its overlays
bool HasNetwork();                 // false: the device is offline, and the server runs elsewhere
common::Task<> ShowReconnecting(); // called on every match step: shows or hides the message about reconnecting

} // namespace client::LostBattle
