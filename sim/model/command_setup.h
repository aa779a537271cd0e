#pragma once

namespace lockstep {
class CommandFactories;
}
namespace sim::CommandFactorySetup {

// Registers the game's commands (commands/all.h) after the two of the framework. The order determines their numbers.
void AddCommandFactoriesUser(lockstep::CommandFactories& factories);

} // namespace sim::CommandFactorySetup
