#pragma once
#include <glm/vec2.hpp>

#include "client/framework/hook.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// Aim assist: finds the enemy that the player means, and returns the direction to it. Zero: no target.
namespace sim {
class Frame;
}
namespace client::AimAssist {

// The nearest enemy on the screen, for an action without a drag. isWeapon: leads a moving target. With a range above 0,
// the result's length is the distance as a fraction of the range, at most 1.
glm::vec2 GetNearestInCamera(bool isWeapon, float range);
// The enemy in a box ahead that is nearest to the box's centre line.
glm::vec2 GetNearestInCamera3(glm::vec2 forward, float width, float length, lockstep::EntityHandle& target);
glm::vec2 GetNearEnemyDirection(sim::Frame& frame); // from the followed player; zero while an enemy is on the screen

// Where the aim indicator begins, in the shooter's local space. Unset: at the shooter.
inline Hook<lockstep::FixedVector3(sim::Frame&, lockstep::EntityHandle)> GetIndicatorOffset;

// For testers: the player's shots aim at the nearest enemy even if it is hidden or off the screen.
bool AutoAim();
void SetAutoAim(bool on);

} // namespace client::AimAssist
