#pragma once
#include <memory>

#include "sim/model/core.h"

// Submits environment queries and the rays of training sensors to the physics step.
namespace sim {

struct EnvPropQueryInfo;

namespace PhysicsQuerySystem {

std::unique_ptr<lockstep::SystemBase> Create();

// Sets the props of a query result. Lines to them are cast in every tick until they are removed.
void UpdateEnvPropQueryInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId, const EnvPropQueryInfo& info);
void RemoveEnvPropQueryInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId);
FixedVector3 PolarToCartesian3D(FixedNum radius, FixedNum angleDegrees); // angle from the X axis towards Z

} // namespace PhysicsQuerySystem
} // namespace sim
