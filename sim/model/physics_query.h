#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class OverlapType : uint8_t { Sphere, Box };
ENUM_NAMES(OverlapType, Sphere, Box)

// What an entity asks the physics step. Keys name a question: the same one has the same key in every tick.
struct EnvEntityQuery {
    Bool32 Raycast;      // cast a ray to everyone found
    EntityHandle Target; // whose pose places the sphere
    FixedNum Forward;    // offsets of the centre along Target's axes
    FixedNum Horizontal;
    FixedNum Radius;
    FixedNum Vertical;
    RECORD(EnvEntityQuery, 1153, Raycast, Target, Forward, Horizontal, Radius, Vertical)
};

// Whether props can be seen.
struct EnvPropQueryInfo {
    std::array<int32_t, 8> PropInsts{};       // line cast in the physics results; -1: none
    std::array<FixedVector2, 8> PropPoints{}; // zero: the slot is empty
    RECORD(EnvPropQueryInfo, 1163, PropInsts, PropPoints)
};

// A fan of rays of a training sensor.
struct RaycastQueryInfo {
    FrameListRef<FixedNum> RayAngles; // degrees
    FrameListRef<int32_t> RayInsts;   // in the physics results
    FixedNum RayForward;              // offsets of the origin
    FixedNum RayHeight;
    FixedNum RayLength;
    RECORD(RaycastQueryInfo, 1171, RayAngles, RayInsts, RayForward, RayHeight, RayLength)
};

struct OverlapQueryInfo {
    OverlapType Type{};
    int32_t Inst = 0; // in the physics results
    FixedNum Forward; // offsets of the centre
    FixedNum Height;
    FixedNum Radius; // of the sphere; a box's extent on the ground
    FixedNum Range;  // a box's extent upwards
    RECORD(OverlapQueryInfo, 1181, Type, Inst, Forward, Height, Radius, Range)
};

struct PhysicsQuery {
    FrameDictionaryRef<int32_t, EnvEntityQuery> EnvEntityQueryDict; // emptied when injected
    FrameDictionaryRef<int32_t, EnvPropQueryInfo> EnvPropQueryDict;
    FrameListRef<OverlapQueryInfo> OverlapSensorQueryList; // injected every tick, as the rays
    FrameListRef<RaycastQueryInfo> RaycastSensorQueryList;
    RECORD(PhysicsQuery, 1187, EnvEntityQueryDict, EnvPropQueryDict, OverlapSensorQueryList, RaycastSensorQueryList)
};

} // namespace sim
