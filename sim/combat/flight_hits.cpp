#include "sim/combat/flight_hits.h"

#include <algorithm>

#include "sim/model/combat_fsm.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"

namespace sim {

FlightHits& FlightHits::Take() {
    static thread_local FlightHits hits;
    hits.m_hits.clear();
    return hits;
}

void FlightHits::Merge(ThreadFrameView frame, std::span<const HitRecord3D> hits, FixedVector3 start, int32_t flag,
                       bool (*isOut)(CombatState state)) {
    for (const HitRecord3D& hit : hits) {
        auto isSame = [&](const FlightHit& other) { return other.Entity == hit.Entity; };
        if (std::any_of(m_hits.begin(), m_hits.end(), isSame)) continue;
        const CombatFsm* fsm = frame->TryGet<CombatFsm>(hit.Entity);
        if (fsm && isOut(fsm->State)) continue;
        const Obstacle* obstacle = frame->TryGet<Obstacle>(hit.Entity);
        if (obstacle && obstacle->Val == flag &&
            (obstacle->type == ObstacleType::Damageable || obstacle->type == ObstacleType::Role ||
             obstacle->type == ObstacleType::Npc))
            continue;
        FlightHit merged{hit.Entity, hit.Point, start, (hit.Point - start).SqrLength()};
        // A hit is inserted before others at the same distance.
        auto place = std::find_if(m_hits.begin(), m_hits.end(),
                                  [&](const FlightHit& other) { return other.SqrDistance >= merged.SqrDistance; });
        m_hits.insert(place, merged);
    }
}

Obstruction ObstructionOf(ThreadFrameView frame, EntityHandle entity, int32_t flag, ObstacleType& type) {
    const Obstacle* obstacle = frame->TryGet<Obstacle>(entity);
    const FactorExcludeCollision* exclude = frame->TryGet<FactorExcludeCollision>(entity);
    type = obstacle ? obstacle->type : ObstacleType::Wall;
    if (type == ObstacleType::Wall) return exclude && !exclude->Enabled ? Obstruction::Wall : Obstruction::None;
    bool isExcluded = exclude && exclude->Enabled && (exclude->Flag == 0 || exclude->Flag == flag);
    return isExcluded ? Obstruction::None : Obstruction::Target;
}

} // namespace sim
