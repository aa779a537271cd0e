#pragma once
#include <memory>
#include <vector>

#include "lockstep/frame/frame.h"

// The systems of a tick, in their order.
namespace sim::SystemSetup {

std::vector<std::unique_ptr<lockstep::SystemBase>> CreateSystems();

} // namespace sim::SystemSetup
