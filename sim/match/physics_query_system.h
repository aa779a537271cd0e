#pragma once
#include <memory>

#include "sim/model/core.h"

// Hands the perception's questions and the training sensors' rays to the physics step.
namespace sim {

struct EnvPropQueryInfo;

namespace PhysicsQuerySystem {

std::unique_ptr<lockstep::SystemBase> Create();

// The props of an answer, to which lines are cast in every tick until they go.
void UpdateEnvPropQueryInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId, const EnvPropQueryInfo& info);
void RemoveEnvPropQueryInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId);
FixedVector3 PolarToCartesian3D(FixedNum radius, FixedNum angleDegrees); // from X towards Z

} // namespace PhysicsQuerySystem
} // namespace sim
