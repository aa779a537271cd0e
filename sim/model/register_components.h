#pragma once

namespace lockstep {
class ComponentRegistry;
}
namespace sim {

// Hands the game's component types to the framework, in the order of their numbers.
void RegisterComponents(lockstep::ComponentRegistry& registry);

} // namespace sim
