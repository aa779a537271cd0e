#pragma once
#include "sim/model/core.h"

// Where an entity stands and which way it faces. Facing is a direction on the ground: Movable.Forward for what moves,
// the pose's rotation for everything.
namespace sim {

struct Movable;

namespace TransformUtils {

FixedVector2 Forward(ThreadFrameView frame, EntityHandle entity); // (0, 1) when nothing says otherwise
// Turn to a direction and return the one now in force. Zero: to where the pose looks.
FixedVector2 Rotation(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction);
FixedVector2 Rotation(ThreadFrameView frame, EntityHandle entity, Movable& movable, FixedVector2 direction);
FixedVector3 Position(ThreadFrameView frame, EntityHandle entity); // zero without a pose
FixedVector3 SetPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);

} // namespace TransformUtils
} // namespace sim
