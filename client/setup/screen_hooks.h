#pragma once

namespace client {

// Tells network and framework where the battle's session is. (StartUp tells the network the rest.) Once, when the game
// starts.
void ConnectScreens();

} // namespace client
