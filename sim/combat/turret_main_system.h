#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"

// Turrets: destructible devices near their owner. Their state graph runs once per tick.
namespace sim {

struct TurretRequest {
    EntityHandle Initiator;
    int32_t StartTime = 0; // ticks until it becomes active
    sim::HarmInfo HarmInfo{};
    FixedNum ExploderDistance; // from its owner, beyond which it is removed
    int32_t Lifetime = 0;      // ticks
    int32_t Health = 0;
    int32_t Armor = 0;
    FixedVector3 Point;
    FixedVector2 Direction;
    int32_t GraphId = 0; // 0: none
};

namespace TurretMainSystem {

void GenerateTurret(Frame& frame, const TurretRequest& request);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace TurretMainSystem
} // namespace sim
