#pragma once

namespace lockstep {
class CommandFactories;
}
namespace sim::CommandFactorySetup {

// Adds the game's commands (commands/all.h) behind the framework's own two. The order gives them their numbers.
void AddCommandFactoriesUser(lockstep::CommandFactories& factories);

} // namespace sim::CommandFactorySetup
