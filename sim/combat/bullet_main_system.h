#pragma once
#include "sim/model/core.h"

// Moves bullets and applies their hits. bullet_raycast_query_system.cpp registers their raycasts, and
// bullet_thread_system.cpp evaluates these.
namespace sim {

struct BulletRequest; // sim/combat/weapon_shots.h

namespace BulletMainSystem {

void GenerateBullet(Frame& frame, const BulletRequest& request); // for state graphs; request.BulletId must be set
// Only stores the request in the shooter's CreateBulletContainer, unless that holds one already: no system creates the
// bullet yet.
void GenerateBullet(ThreadFrameView frame, const BulletRequest& request);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace BulletMainSystem
} // namespace sim
