#pragma once
#include <vector>

#include "lockstep/physics/physics.h"
#include "sim/model/combat_state.h"
#include "sim/model/core.h"
#include "sim/model/obstacle.h"

// Hits of a projectile in one tick: those of several raycasts merged, nearest first, each entity once.
namespace sim {

struct FlightHit {
    EntityHandle Entity; // empty for a static collider
    FixedVector3 Point;
    FixedVector3 Start; // of the raycast; the distance is measured from here
    FixedNum SqrDistance;
};

class FlightHits {
  public:
    // The thread's list, emptied. It is reused to avoid allocations.
    static FlightHits& Take();
    // Skips the projectile's own team (flag), and characters in a state for which isOut is true.
    void Merge(ThreadFrameView frame, std::span<const HitRecord3D> hits, FixedVector3 start, int32_t flag,
               bool (*isOut)(CombatState state));

    const FlightHit* begin() const { return m_hits.data(); }
    const FlightHit* end() const { return m_hits.data() + m_hits.size(); }

  private:
    std::vector<FlightHit> m_hits;
};

enum class Obstruction { None, Target, Wall };
// What an entity is to a projectile of team `flag`. An enabled FactorExcludeCollision lets projectiles of one or all
// teams through. Walls, and entities without an Obstacle, only stop a projectile if they have a disabled
// FactorExcludeCollision.
Obstruction ObstructionOf(ThreadFrameView frame, EntityHandle entity, int32_t flag, ObstacleType& type);

} // namespace sim
