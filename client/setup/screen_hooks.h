#pragma once

namespace client {

// Gives lower-level modules access to the battle's session and to the screens. Called once at the start;
// StartUp::ConnectNetHost does the same for the network.
void ConnectScreens();

} // namespace client
