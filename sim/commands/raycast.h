#pragma once
#include "sim/commands/command.h"

namespace sim {

// Rays and shapes cost every peer time: only training agents may ask for them, and only so many.
bool MaySense(ThreadFrameView frame, EntityHandle entity);
constexpr size_t MaxSensors = 16, MaxRays = 128;

// A fan of rays.
struct RaycastInput {
    FixedNum RayForward;
    FixedNum RayHeight;
    FixedNum RayLength;
    std::vector<FixedNum> RayAngles;
    RECORD(RaycastInput, 0, RayForward, RayHeight, RayLength, RayAngles)

    int OutputSize() const { return int(RayAngles.size()) * 2; } // result values
};

// What a training agent sees. PhysicsQuerySystem answers.
struct CommandRaycast : PlayerCommand<CommandRaycast, 16> {
    std::vector<RaycastInput> RaycastInputList;
    RECORD(CommandRaycast, ClassId, RaycastInputList)

    static const CommandRaycast* Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
