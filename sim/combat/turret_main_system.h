#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"

// Turrets: destructible devices near their owner that act by their state graph, once per tick.
namespace sim {

struct TurretRequest {
    EntityHandle Initiator;
    int32_t StartTime = 0; // ticks before it acts
    sim::HarmInfo HarmInfo{};
    FixedNum ExploderDistance; // farther than this from its owner it ends
    int32_t Lifetime = 0;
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
