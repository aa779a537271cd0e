#pragma once
#include <vector>

#include "lockstep/physics/physics.h"
#include "sim/model/combat_state.h"
#include "sim/model/core.h"
#include "sim/model/obstacle.h"

// What a projectile meets in one tick, nearest first: the hits of several lines as one list, each entity once.
namespace sim {

struct FlightHit {
    EntityHandle Entity; // none: a static collider
    FixedVector3 Point;
    FixedVector3 Start; // from where it counts how far the hit is
    FixedNum SqrDistance;
};

class FlightHits {
  public:
    // Emptied for each projectile; one per thread keeps the memory.
    static FlightHits& Take();
    // Own team, and characters of which IsOut says so, are flown through.
    void Merge(ThreadFrameView frame, std::span<const HitRecord3D> hits, FixedVector3 start, int32_t flag,
               bool (*isOut)(CombatState state));

    const FlightHit* begin() const { return m_hits.data(); }
    const FlightHit* end() const { return m_hits.data() + m_hits.size(); }

  private:
    std::vector<FlightHit> m_hits;
};

enum class Obstruction { None, Target, Wall };
// What a hit means to a projectile of that team. What has an exclusion lets some or all through; other things than
// obstacles stop it only when they have one that is switched off.
Obstruction ObstructionOf(ThreadFrameView frame, EntityHandle entity, int32_t flag, ObstacleType& type);

} // namespace sim
