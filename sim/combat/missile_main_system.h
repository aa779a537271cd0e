#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"

// Moves missiles, and removes them when they blast. What the blast does is up to the missile's state graph.
namespace sim {

struct MissileRequest {
    EntityHandle Initiator;
    FixedVector3 Point;
    FixedVector2 Direction;
    sim::HarmInfo HarmInfo{}; // passed on to the missile's state graph
    FixedNum Radius;
    FixedNum Distance;          // search range for targets
    int32_t InvincibleTime = 0; // ticks before it begins to steer
    FixedNum InitialSpeed;      // distance per tick
    FixedNum Acc;               // added to the speed per tick
    FixedNum MaxSpeed;          // distance per tick
    int32_t Lifetime = 0;       // ticks
    int32_t Interval = 0;       // ticks between two changes of direction
    FixedNum Angle;             // largest change of direction, in degrees
    bool AutoFindTarget = false;
    bool WallPenetrate = false;
    int32_t ModelId = 0;
    int32_t Health = 0;
    int32_t Armor = 0;
    int32_t FindTargetDelayTick = 0; // ticks until it first searches a target
    int32_t GraphId = 0;             // 0: none
};

namespace MissileMainSystem {

void GenerateMissile(Frame& frame, const MissileRequest& request);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace MissileMainSystem
} // namespace sim
