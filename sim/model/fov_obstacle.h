#pragma once
#include "sim/model/record.h"

namespace sim {

// A box that blocks sight, used by the client's field of view.
struct QFovObstacle {
    FixedVector3 BoxExtents; // half extents
    FixedVector3 Position;
    FixedQuaternion Rotation;
    RECORD(QFovObstacle, 953, BoxExtents, Position, Rotation)
};

} // namespace sim
