#pragma once
#include "sim/model/core.h"

// Position and facing of entities. Facing is a horizontal direction: Movable.Forward for entities that move, else that
// of the pose's rotation.
namespace sim {

struct Movable;

namespace TransformUtils {

FixedVector2 Forward(ThreadFrameView frame, EntityHandle entity); // (0, 1) by default
// Rotate to a direction and return the resulting one. Zero: the direction of the pose.
FixedVector2 Rotation(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction);
FixedVector2 Rotation(ThreadFrameView frame, EntityHandle entity, Movable& movable, FixedVector2 direction);
FixedVector3 Position(ThreadFrameView frame, EntityHandle entity); // zero without a pose
FixedVector3 SetPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);

} // namespace TransformUtils
} // namespace sim
