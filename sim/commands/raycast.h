#pragma once
#include "sim/commands/command.h"

namespace sim {

// Sensor queries cost time on every peer, so only training agents may use them, and only a limited number.
bool MaySense(ThreadFrameView frame, EntityHandle entity);
constexpr size_t MaxSensors = 16, MaxRays = 128;

// A ray sensor: rays of the same length at several angles.
struct RaycastInput {
    FixedNum RayForward;
    FixedNum RayHeight;
    FixedNum RayLength;
    std::vector<FixedNum> RayAngles;
    RECORD(RaycastInput, 0, RayForward, RayHeight, RayLength, RayAngles)

    int OutputSize() const { return int(RayAngles.size()) * 2; } // number of result values
};

// Ray sensors of a training agent. Handled by PhysicsQuerySystem.
struct CommandRaycast : PlayerCommand<CommandRaycast, 16> {
    std::vector<RaycastInput> RaycastInputList;
    RECORD(CommandRaycast, ClassId, RaycastInputList)

    static const CommandRaycast* Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
