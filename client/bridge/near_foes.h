#pragma once
#include <glm/vec2.hpp>

#include "client/framework/hook.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// The enemy whom the player means when he doesn't aim exactly. All ways lead from him; zero: there is nobody.
namespace sim {
class Frame;
}
namespace client::NearFoes {

glm::vec2 GetNearestInCamera(bool isWeapon, float range); // where a tap aims
// Whom a box ahead meets, the nearest to its middle line.
glm::vec2 GetNearestInCamera3(glm::vec2 forward, float width, float length, lockstep::EntityHandle& target);
glm::vec2 GetNearEnemyDirection(sim::Frame& frame); // of the followed player; zero while one is on the screen

// Where the shape under the aim begins, within the shooter's space; none: at the shooter.
inline Hook<lockstep::FixedVector3(sim::Frame&, lockstep::EntityHandle)> GetIndicatorOffset;

// For testers: shots of the own player find enemies wherever they are.
bool AutoAim();
void SetAutoAim(bool on);

} // namespace client::NearFoes
