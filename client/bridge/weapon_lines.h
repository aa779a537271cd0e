#pragma once
#include <vector>

#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// Whom the shots of a weapon would hit on their way.
namespace sim {
class Frame;
}
namespace client::WeaponLines {

std::vector<lockstep::EntityHandle> AimTargets(); // of the followed player, who aims now; the nearest first
// How far a shot gets before it meets an enemy.
lockstep::FixedNum GetNearDistanceByWeapon(sim::Frame& frame, lockstep::EntityHandle shooter,
                                           lockstep::FixedVector2 direction, lockstep::FixedNum range);

} // namespace client::WeaponLines
