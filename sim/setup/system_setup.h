#pragma once
#include <memory>
#include <vector>

#include "lockstep/frame/frame.h"

// Creates the systems of a tick, in order of execution.
namespace sim::SystemSetup {

std::vector<std::unique_ptr<lockstep::SystemBase>> CreateSystems();

} // namespace sim::SystemSetup
