#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class OverlapType : uint8_t { Sphere, Box };
ENUM_NAMES(OverlapType, Sphere, Box)

// A search for entities in a sphere.
struct EnvEntityQuery {
    Bool32 Raycast;      // cast a ray to each entity found
    EntityHandle Target; // the sphere is placed relative to its pose
    FixedNum Forward;    // Forward, Horizontal, Vertical: offset of the centre along Target's axes
    FixedNum Horizontal;
    FixedNum Radius;
    FixedNum Vertical;
    RECORD(EnvEntityQuery, 1153, Raycast, Target, Forward, Horizontal, Radius, Vertical)
};

// Line-of-sight queries to props.
struct EnvPropQueryInfo {
    std::array<int32_t, 8> PropInsts{};       // indices of the line casts in the physics results; -1: none
    std::array<FixedVector2, 8> PropPoints{}; // zero: unused slot
    RECORD(EnvPropQueryInfo, 1163, PropInsts, PropPoints)
};

// A fan of rays for a training sensor.
struct RaycastQueryInfo {
    FrameListRef<FixedNum> RayAngles; // in degrees
    FrameListRef<int32_t> RayInsts;   // indices in the physics results
    FixedNum RayForward;              // RayForward, RayHeight: offset of the origin
    FixedNum RayHeight;
    FixedNum RayLength;
    RECORD(RaycastQueryInfo, 1171, RayAngles, RayInsts, RayForward, RayHeight, RayLength)
};

struct OverlapQueryInfo {
    OverlapType Type{};
    int32_t Inst = 0; // index in the physics results
    FixedNum Forward; // Forward, Height: offset of the centre
    FixedNum Height;
    FixedNum Radius; // radius of the sphere, or horizontal extent of the box
    FixedNum Range;  // vertical extent of the box
    RECORD(OverlapQueryInfo, 1181, Type, Inst, Forward, Height, Radius, Range)
};

// Physics queries that an entity requests. A key identifies a query and stays the same from tick to tick.
struct PhysicsQuery {
    FrameDictionaryRef<int32_t, EnvEntityQuery> EnvEntityQueryDict; // cleared once the queries are submitted
    FrameDictionaryRef<int32_t, EnvPropQueryInfo> EnvPropQueryDict;
    FrameListRef<OverlapQueryInfo> OverlapSensorQueryList; // submitted in every tick, like RaycastSensorQueryList
    FrameListRef<RaycastQueryInfo> RaycastSensorQueryList;
    RECORD(PhysicsQuery, 1187, EnvEntityQueryDict, EnvPropQueryDict, OverlapSensorQueryList, RaycastSensorQueryList)
};

} // namespace sim
