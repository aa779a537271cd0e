#pragma once

namespace lockstep {
class ComponentRegistry;
}
namespace sim {

// Registers the game's component types with the framework, in the order of their ids.
void RegisterComponents(lockstep::ComponentRegistry& registry);

} // namespace sim
