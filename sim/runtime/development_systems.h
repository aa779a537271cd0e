#pragma once
#include <memory>

#include "sim/model/core.h"
#include "sim/model/state_dev.h"

// Systems that no session runs. Developers add them to the list that SystemSetup::CreateSystems gives.
namespace lockstep {
class NavigationMesh;
}
namespace sim {

// At the two ends of a tick: places for a breakpoint.
namespace FirstSystem {
std::unique_ptr<lockstep::SystemBase> Create();
}
namespace LastSystem {
std::unique_ptr<lockstep::SystemBase> Create();
}

// For signals of the bots' add-on; it hears none.
namespace BotAddOnSystem {
std::unique_ptr<lockstep::SystemBase> Create();
}

// Shows in the profiler what it costs to take state graph 120031 and to give it back, once per entity with graphs.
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
