#pragma once
#include "sim/model/core.h"

// Moves the bullets and applies their hits, which bullet_thread_system.cpp finds from the line queries that
// bullet_raycast_query_system.cpp registered.
namespace sim {

struct BulletRequest; // sim/combat/weapon_shots.h

namespace BulletMainSystem {

void GenerateBullet(Frame& frame, const BulletRequest& request); // for state graphs; it has to name the bullet's look
// Only notes the request at the shooter, unless one is noted already: slices create nothing.
void GenerateBullet(ThreadFrameView frame, const BulletRequest& request);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace BulletMainSystem
} // namespace sim
