#include "sim/match/query_utils.h"

#include <algorithm>

#include "sim/combat/combat_utils.h"
#include "sim/match/overlap_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/npc.h"
#include "sim/model/sort_util.h"
#include "sim/model/squad_flag.h"

namespace sim::QueryUtils {
namespace {

// The sector of the circle that a query covers.
class Sector {
  public:
    Sector(ThreadFrameView frame, FixedVector3 point, FixedNum radius, FixedVector2 direction, FixedNum angle)
        : m_direction(direction), m_angle(Max(0, angle % FixedNum(360))) {
        m_isCircle = m_angle < FixedNum::Smallest() || direction.Length() < FixedNum::Smallest();
        if (!m_isCircle) CheckRay(frame, point, radius, m_angle, direction, m_touched);
    }
    bool Contains(EntityHandle entity, FixedVector2 offset) const {
        if (m_isCircle || FixedMath::Angle(m_direction, offset) <= m_angle / 2) return true;
        return std::find(m_touched.begin(), m_touched.end(), entity) != m_touched.end();
    }

  private:
    FixedVector2 m_direction;
    FixedNum m_angle;
    bool m_isCircle;
    PooledList<EntityHandle> m_touched;
};

bool IsExcluded(ThreadFrameView frame, EntityHandle entity, int32_t flag) {
    const FactorExcludeCollision* exclude = frame->TryGet<FactorExcludeCollision>(entity);
    return exclude && exclude->Enabled && (exclude->Flag == 0 || exclude->Flag == flag);
}

} // namespace

void QueryAvatars(ThreadFrameView frame, int32_t flag, FixedVector3 point, FixedNum radius,
                  std::vector<EntityHandle>& entities, FixedVector2 direction, FixedNum angle, bool isPenetrateWall,
                  bool includeFall) {
    Sector sector(frame, point, radius, direction, angle);
    for (auto [entity, avatar] : frame->All<Avatar>()) {
        const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
        if (fsm && (fsm->State == CombatState::Death || (fsm->State == CombatState::Fall && !includeFall))) continue;
        if (IsExcluded(frame, entity, flag)) continue;
        const SquadFlag* squad = frame->TryGet<SquadFlag>(entity);
        if (flag != 0 && (!squad || squad->Flag != flag)) continue;
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        if (!pose) continue;
        FixedVector2 offset = (pose->Position - point).XZ();
        // The sector test comes first because a line cast costs more.
        if (offset.Length() > radius || !sector.Contains(entity, offset)) continue;
        if (!isPenetrateWall && OverlapUtils::IsBlocked(frame, flag, entity, point, true)) continue;
        CombatUtils::PushToEntities(frame, entities, entity, point);
    }
}

void QueryNpcs(ThreadFrameView frame, FixedVector3 point, FixedNum radius, std::vector<EntityHandle>& entities,
               FixedVector2 direction, FixedNum angle, bool isPenetrateWall) {
    Sector sector(frame, point, radius, direction, angle);
    for (auto [entity, npc] : frame->All<Npc>()) {
        if (IsExcluded(frame, entity, 0)) continue;
        const Damageable* damageable = frame->TryGet<Damageable>(entity);
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        if (!damageable || damageable->Health <= 0 || !pose) continue;
        FixedVector2 offset = (pose->Position - point).XZ();
        if (offset.Length() > radius || !sector.Contains(entity, offset)) continue;
        if (!isPenetrateWall && OverlapUtils::IsBlocked(frame, 0, entity, point, true)) continue;
        CombatUtils::PushToEntities(frame, entities, entity, point);
    }
}

void CheckRay(ThreadFrameView frame, FixedVector3 point, FixedNum radius, FixedNum angle, FixedVector2 direction,
              std::vector<EntityHandle>& entities) {
    for (FixedNum edge : {angle / 2, -angle / 2}) {
        FixedVector2 ray = CombatUtils::GetDirection(edge, direction);
        HitListLease hits(frame);
        frame->Context().Physics().LineCast(*frame, point, point + FromXZ(ray) * radius, *hits);
        SortUtil::SortHitCollection3D(*hits, frame, point);
        for (const HitRecord3D& hit : *hits)
            if (hit.Entity && std::find(entities.begin(), entities.end(), hit.Entity) == entities.end())
                entities.push_back(hit.Entity);
    }
}

} // namespace sim::QueryUtils
