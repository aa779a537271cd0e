#pragma once
#include <optional>

#include "sim/model/core.h"

// Movement of a character on the ground in one tick: it collides as a sphere, is pushed out of obstacles, slides along
// walls, accelerates and brakes. The client's prediction runs the same steps between ticks and must reach the same
// bits. Speeds are per second; omitted values come from the avatar table's MoveData.
namespace sim {

struct Movable;

// Result of one overlap query around the character.
struct AvatarControllerMovement {
    bool Move = false;       // whether movement is requested
    FixedVector3 Tangent;    // direction of the requested movement
    FixedVector3 Correction; // moves the character out of obstacles
    FixedNum Penetration;    // depth of the last contact; 0: none
};

namespace AvatarControllerUtils {

// About 0.001 units. Lower penetrations and components of a movement count as 0.
constexpr FixedNum MoveThreshold = FixedNum(1) / 1000;

// Moves the character for a whole tick and returns the displacement; position receives the end point. The velocity is
// kept for the next tick: in the Movable, which also stores speed and direction, or in the caller's variable.
FixedVector3 GeneralMove(ThreadFrameView frame, EntityHandle entity, Movable& movable, FixedVector3& position,
                         FixedNum speed, FixedVector3 direction, std::optional<FixedNum> acceleration = {},
                         std::optional<FixedNum> braking = {});
FixedVector3 GeneralMoveAlt(ThreadFrameView frame, EntityHandle entity, FixedVector3& velocity, FixedVector3& position,
                            FixedNum speed, FixedVector3 direction, std::optional<FixedNum> acceleration = {},
                            std::optional<FixedNum> braking = {});

// A character's speed as reduced by its combat state; 0 when dead.
FixedNum SpeedInState(ThreadFrameView frame, EntityHandle entity, FixedNum speed);

// The parts of GeneralMove. A fast movement is split into `count` equal steps.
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
