#pragma once
#include <memory>

#include "sim/model/core.h"
#include "sim/model/state_dev.h"

// Systems for development, not part of a session. To use one, add it to the list in SystemSetup::CreateSystems.
namespace lockstep {
class NavigationMesh;
}
namespace sim {

// Empty systems at the start and the end of a tick, as places for breakpoints.
namespace FirstSystem {
std::unique_ptr<lockstep::SystemBase> Create();
}
namespace LastSystem {
std::unique_ptr<lockstep::SystemBase> Create();
}

// Placeholder for handlers of component signals that bots need; has none yet.
namespace BotAddOnSystem {
std::unique_ptr<lockstep::SystemBase> Create();
}

// Profiles how long it takes to lease and return a copy of state graph 120031, once for each entity with graphs.
namespace TestSystem {
struct TestFilter {
    EntityHandle Entity;
    StateDevContainer* StateDev;
};
extern const NavigationMesh* s_NavMesh;
extern StateDevInst test;
std::unique_ptr<lockstep::SystemBase> Create();
} // namespace TestSystem

} // namespace sim
