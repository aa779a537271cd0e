#include "sim/match/overlap_utils.h"

#include "lockstep/physics/physics.h"
#include "sim/combat/combat_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/damageable.h"
#include "sim/model/entity_state.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/obstacle.h"
#include "sim/tables/static_collider_config.h"

namespace sim::OverlapUtils {
namespace {

constexpr FixedNum FullCircle = 360; // degrees

bool IsObstructing(ThreadFrameView frame, int32_t flag, EntityHandle entity, bool isPenetrate) {
    const FactorExcludeCollision* exclude = frame->TryGet<FactorExcludeCollision>(entity);
    bool isOtherTeams = exclude && exclude->Enabled && exclude->Flag != 0 && exclude->Flag != flag;
    if (isPenetrate) return isOtherTeams;
    if (IsIn(frame, entity, CombatState::Death)) return false;
    if (frame->Has<Damageable>(entity) && SquadUtils::Flag(frame, entity) != flag) return true;
    return !exclude || !exclude->Enabled || isOtherTeams;
}

// Parameters and filters of an area search.
struct Search {
    ThreadFrameView Frame;
    EntityHandle Caster;
    int32_t Flag;
    std::vector<EntityHandle>& Entities;
    FixedVector3 Start;
    bool IsPenetrate, IsPenetrateWall;
    int32_t Type;
    bool IncludeSelf, IsPartitionWall, IncludeFall;

    bool IsHidden(EntityHandle target, FixedVector3 from, bool isPenetrate) const {
        return IsBlocked(Frame, Flag, target, from, isPenetrate, Caster);
    }
    // Only walls count, and the line starts at the caster, at the height of Start.
    bool IsHiddenFromCaster(EntityHandle target) const {
        const Pose3D* pose = Frame->TryGet<Pose3D>(Caster);
        return pose && IsHidden(target, FromXZ(pose->Position.XZ(), Start.Y), true);
    }
    // Filters by kind, team and exclusion from hits.
    bool IsWanted(EntityHandle entity, bool withNpcs) const {
        const Obstacle* obstacle = Frame->TryGet<Obstacle>(entity);
        if (!obstacle || (entity == Caster && !IncludeSelf)) return false;
        if (obstacle->type != ObstacleType::Damageable && obstacle->type != ObstacleType::Role &&
            !(withNpcs && obstacle->type == ObstacleType::Npc))
            return false;
        if (Type == 1 && obstacle->Val == Flag) return false;
        if (Type == 2 && obstacle->Val != Flag) return false;
        const FactorExcludeCollision* exclude = Frame->TryGet<FactorExcludeCollision>(entity);
        if (exclude && exclude->Enabled && (exclude->Flag == 0 || exclude->Flag == Flag)) return false;
        return obstacle->type != ObstacleType::Role || !IsIn(Frame, entity, CombatState::Death);
    }
    bool IsListed(EntityHandle entity) const {
        return std::find(Entities.begin(), Entities.end(), entity) != Entities.end();
    }
    void Push(EntityHandle entity) const { CombatUtils::PushToEntities(Frame, Entities, entity, Start); }

    // isInside: exact test of the area's shape.
    template <class Test>
    void Collect(const HitList3D& hits, Test&& isInside) const {
        for (const HitRecord3D& hit : hits) {
            EntityHandle entity = hit.Entity;
            if (hit.StaticIndex >= 0 || IsListed(entity)) continue;
            const Damageable* damageable = Frame->TryGet<Damageable>(entity);
            if (!damageable || damageable->InvincibleTime > 0 || !IsWanted(entity, true)) continue;
            if (!IncludeFall && Frame->Get<Obstacle>(entity).type == ObstacleType::Role &&
                IsIn(Frame, entity, CombatState::Fall))
                continue;
            if (!isInside(entity)) continue;
            if (!IsPartitionWall && IsHiddenFromCaster(entity)) continue;
            if (!IsPenetrateWall && IsHidden(entity, Start, IsPenetrate)) continue;
            Push(entity);
        }
    }
    void CollectEdge(FixedVector2 direction, FixedNum radius) const {
        HitListLease hits(Frame);
        Frame->Context().Physics().LineCast(*Frame, Start, Start + FromXZ(direction) * radius, *hits);
        for (const HitRecord3D& hit : *hits) {
            EntityHandle entity = hit.Entity;
            if (hit.StaticIndex >= 0 || IsListed(entity) || !IsWanted(entity, false)) continue;
            if (!IsPenetrateWall && IsHidden(entity, Start, true)) continue;
            Push(entity);
        }
    }
};

} // namespace

bool IsBlocked(ThreadFrameView frame, int32_t flag, EntityHandle target, FixedVector3 start, bool isPenetrate,
               EntityHandle caster) {
    const Pose3D* pose = frame->TryGet<Pose3D>(target);
    if (!pose) return false;
    HitListLease hits(frame);
    frame->Context().Physics().LineCast(*frame, start, FromXZ(pose->Position.XZ(), start.Y), *hits);
    for (const HitRecord3D& hit : *hits) {
        if (hit.StaticIndex >= 0) {
            if (StaticColliderConfig::IsResist(hit.StaticIndex)) return true;
            continue;
        }
        if (hit.Entity == target) return false;
        if (hit.Entity != caster && IsObstructing(frame, flag, hit.Entity, isPenetrate)) return true;
    }
    return false;
}

void CheckRect(ThreadFrameView frame, EntityHandle caster, std::vector<EntityHandle>& entities, FixedVector3 start,
               FixedVector2 direction, FixedNum length, FixedNum width, bool isPenetrate, bool isPenetrateWall,
               int32_t type, bool includeSelf, bool isPartitionWall, bool includeFall) {
    int32_t flag = SquadUtils::Flag(frame, caster);
    Search search{frame,           caster, flag,        entities,        start,      isPenetrate,
                  isPenetrateWall, type,   includeSelf, isPartitionWall, includeFall};
    if (!isPartitionWall && search.IsHidden(caster, start, true)) return;
    HitListLease hits(frame);
    frame->Context().Physics().Overlap(*frame, Shape3D::Box({width / 2, 1, length / 2}), start,
                                       FixedQuaternion::LookRotation(direction), *hits);
    hits->SortByDistanceTo(start);
    search.Collect(*hits, [](EntityHandle) { return true; });
}

void CheckSector(ThreadFrameView frame, EntityHandle caster, int32_t flag, std::vector<EntityHandle>& entities,
                 FixedVector3 start, FixedVector2 direction, FixedNum radius, FixedNum angle, bool isPenetrate,
                 bool isPenetrateWall, int32_t type, bool includeSelf, bool isPartitionWall, bool includeFall) {
    Search search{frame,           caster, flag,        entities,        start,      isPenetrate,
                  isPenetrateWall, type,   includeSelf, isPartitionWall, includeFall};
    if (!isPartitionWall && search.IsHidden(caster, start, true)) return;
    {
        ProfilerScope scope("OverlapUtils CheckSector Overlap");
        HitListLease hits(frame);
        frame->Context().Physics().Overlap(*frame, Shape3D::Sphere(radius), start, {}, *hits);
        hits->SortByDistanceTo(start);
        search.Collect(*hits, [&](EntityHandle entity) {
            if (angle >= FullCircle) return true;
            const Pose3D* pose = frame->TryGet<Pose3D>(entity);
            return !pose || FixedMath::Angle((pose->Position - start).XZ(), direction) <= angle / 2;
        });
    }
    if (angle <= FixedNum::Smallest() || angle >= FullCircle) return;
    ProfilerScope scope("OverlapUtils CheckSector Distance");
    search.CollectEdge(CombatUtils::GetDirection(angle / 2, direction), radius);
    search.CollectEdge(CombatUtils::GetDirection(-(angle / 2), direction), radius);
}

} // namespace sim::OverlapUtils
