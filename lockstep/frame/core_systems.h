#pragma once
#include <memory>

#include "lockstep/frame/frame.h"

// The framework's own systems, which games place in their list.
namespace lockstep {

std::unique_ptr<SystemBase> CreateCullingSystem3D(); // disabling it turns off culling in predicted frames
std::unique_ptr<SystemBase> CreatePhysicsSystem3D(); // after the systems that register queries
std::unique_ptr<SystemBase> CreateNavigationSystem();
std::unique_ptr<SystemBase> CreateEntityTemplateSystem(); // creates the map's entities, once
std::unique_ptr<SystemBase> CreatePlayerConnectionSystem();

} // namespace lockstep
