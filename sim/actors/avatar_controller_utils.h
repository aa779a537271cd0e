#pragma once
#include <optional>

#include "sim/model/core.h"

// How far a character gets on the ground in one tick: it collides as a sphere, is pushed out of what it touches, slides
// along walls and steers with acceleration and braking. The client's prediction runs the same steps between ticks and
// must reach the same bits. Speeds are per second; what isn't given comes from the avatar table's MoveData.
namespace sim {

struct Movable;

// What one look at the surroundings found.
struct AvatarControllerMovement {
    bool Move = false;       // a movement is wanted
    FixedVector3 Tangent;    // its direction
    FixedVector3 Correction; // out of what the character stands in
    FixedNum Penetration;    // depth of the last contact; 0: none
};

namespace AvatarControllerUtils {

constexpr FixedNum MoveThreshold = FixedNum::FromRaw(65);

// The whole tick. Both return the way gone; position receives the end, and the velocity is kept for the next tick: in
// the Movable, which also takes speed and direction, or in the caller's variable.
FixedVector3 GeneralMove(ThreadFrameView frame, EntityHandle entity, Movable& movable, FixedVector3& position,
                         FixedNum speed, FixedVector3 direction, std::optional<FixedNum> acceleration = {},
                         std::optional<FixedNum> braking = {});
FixedVector3 GeneralMoveAlt(ThreadFrameView frame, EntityHandle entity, FixedVector3& velocity, FixedVector3& position,
                            FixedNum speed, FixedVector3 direction, std::optional<FixedNum> acceleration = {},
                            std::optional<FixedNum> braking = {});

// What is left of a character's speed in its combat state. The dead don't move.
FixedNum SpeedInState(ThreadFrameView frame, EntityHandle entity, FixedNum speed);

// Its parts. A fast movement takes `count` equal steps.
FixedVector3 Move(ThreadFrameView frame, EntityHandle entity, FixedVector3& position, FixedVector3& velocity,
                  FixedVector3 direction, FixedNum speed, std::optional<FixedNum> acceleration,
                  std::optional<FixedNum> braking, int32_t count);
FixedVector3 ComputeRaw(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, FixedVector3 direction,
                        FixedNum speed, FixedVector3& velocity, std::optional<FixedNum> deltaTime,
                        std::optional<FixedNum> acceleration, std::optional<FixedNum> braking, int32_t count);
AvatarControllerMovement ComputeRawMovement(ThreadFrameView frame, EntityHandle entity, FixedVector3 position,
                                            FixedVector3 velocity, FixedVector3& normal, FixedNum radius,
                                            std::optional<int32_t> layerMask = {});
FixedVector3 ComputeRawSteer(ThreadFrameView frame, EntityHandle entity, FixedVector3 velocity, FixedNum maxSpeed,
                             const AvatarControllerMovement& movement, FixedNum deltaTime, int32_t count,
                             std::optional<FixedNum> acceleration, std::optional<FixedNum> braking);

} // namespace AvatarControllerUtils
} // namespace sim
