#pragma once
#include <vector>

#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// Finds the entities that a weapon's shots would hit.
namespace sim {
class Frame;
}
namespace client::WeaponLines {

// The entities in the followed player's line of fire, the nearest first. Empty while the player doesn't attack.
std::vector<lockstep::EntityHandle> AimTargets();
// The distance that a shot flies before it hits an enemy; at most the range.
lockstep::FixedNum GetNearDistanceByWeapon(sim::Frame& frame, lockstep::EntityHandle shooter,
                                           lockstep::FixedVector2 direction, lockstep::FixedNum range);

} // namespace client::WeaponLines
