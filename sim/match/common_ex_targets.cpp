#include "sim/match/common_ex_targets.h"

#include "sim/match/ai_log.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/env_info_system.h"
#include "sim/match/env_query_system.h"
#include "sim/model/damageable.h"
#include "sim/model/env_info.h"
#include "sim/model/frame.h"
#include "sim/model/physics_query.h"

// Environment queries about entities, and searches for targets and enemies in their results.
namespace sim::CommonEx {

using EnvInfoSystem::SearchRange;

int32_t GenEnvEntityQueryId(EntityHandle entity, int32_t range, StealthType stealthType, PeculiarType peculiarType) {
    return EnvQuerySystem::GenEnvQueryId(entity, range, int32_t(peculiarType), int32_t(stealthType));
}
StealthType GetEnvEntityStealthType(int32_t queryId) { return StealthType(uint32_t(queryId) >> 24); }
PeculiarType GetEnvEntityPeculiarType(int32_t queryId) { return PeculiarType(uint32_t(queryId) >> 16 & 255); }

bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target,
                       FixedNum radius, FixedNum vertical, FixedNum forward, FixedNum horizontal, bool raycast) {
    const PhysicsQuery* physics = frame->TryGet<PhysicsQuery>(entity);
    if (!physics) return false;
    auto queries = frame->Resolve(physics->EnvEntityQueryDict);
    if (!queries || queries.Contains(queryId)) return false;
    queries.Add(queryId, {raycast, target, forward, horizontal, radius, vertical});
    return true;
}
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, bool raycast) {
    return AddEnvEntityQuery(frame, entity, queryId, target, SearchRange, 0, 0, 0, raycast);
}

namespace {

// Cached result of self's query around target; null: none yet. A missing or outdated result is requested again.
const EnvEntityInfo* CachedEntityInfo(ThreadFrameView frame, EntityHandle self, EntityHandle target,
                                      StealthType stealthType, PeculiarType peculiarType, bool raycast) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(self);
    if (!info || !info->EnvEntityInfoDict) return nullptr;
    int32_t queryId = GenEnvEntityQueryId(target, SearchRange.ToInt(), stealthType, peculiarType);
    const EnvEntityInfo* known = frame->Resolve(info->EnvEntityInfoDict).TryGet(queryId);
    if (!known || frame->Number() >= known->Valid)
        AddEnvEntityQuery(frame, self, queryId, target, known ? bool(known->Raycast) : raycast);
    return known;
}

// isIn(entity, squared distance, smallest distance so far, isShowLog) returns whether the entity is in the searched
// area.
template <class IsIn>
EntityHandle Nearest(ThreadFrameView frame, const EnvEntityInfo& known, EntityHandle target, SearchType searchType,
                     int32_t eliminateMark, bool isShowLog, IsIn&& isIn) {
    EntityHandle nearest;
    FixedNum best = FixedNum::Max();
    auto offer = [&](EntityHandle entity, bool isLogged = false) {
        FixedNum distance = AvatarEx::CalcSqrDistanceToEntity(frame, target, entity);
        if (!isIn(entity, distance, best, isLogged) || distance >= best) return;
        best = distance;
        nearest = entity;
    };
    if (HasFlag(searchType, SearchType::Player))
        for (const EnvEntity& player : EnvInfoSystem::GetEnvRangeEntities(known, EnvEntityType::Enemy))
            if (player.InFov) offer(player.Entity, isShowLog);
    if (HasFlag(searchType, SearchType::Npc) && known.NpcCount > 0) offer(known.Npcs[0].Entity);
    if (HasFlag(searchType, SearchType::Damageable) && known.DamageableCount > 0) {
        EntityHandle first = known.Damageables[0].Entity;
        const DamageableMark* mark = eliminateMark != 0 ? frame->TryGet<DamageableMark>(first) : nullptr;
        if (!mark || mark->Mark != eliminateMark) offer(first);
    }
    return nearest;
}

} // namespace

EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchRange, StealthType stealthType, PeculiarType peculiarType,
                              int32_t eliminateMark, bool isShowLog) {
    const EnvEntityInfo* known = CachedEntityInfo(frame, self, target, stealthType, peculiarType, true);
    if (!known) return {};
    return Nearest(frame, *known, target, searchType, eliminateMark, isShowLog,
                   [&](EntityHandle entity, FixedNum distance, FixedNum best, bool isLogged) {
                       if (isLogged)
                           LogAI(true,
                                 "[Entity_{0}]GOAP: [{1}]GetNearestTarget Player->{2}, Distance->{3}, Nearest->{4}",
                                 self.Index, target.Index, entity.Index, FixedMath::Sqrt(distance), best);
                       return distance <= searchRange * searchRange;
                   });
}

EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchLength, FixedNum searchWidth, StealthType stealthType,
                              PeculiarType peculiarType, int32_t eliminateMark, bool isShowLog) {
    const EnvEntityInfo* known = CachedEntityInfo(frame, self, target, stealthType, peculiarType, true);
    if (!known) return {};
    return Nearest(frame, *known, target, searchType, eliminateMark, isShowLog,
                   [&](EntityHandle entity, FixedNum distance, FixedNum best, bool isLogged) {
                       bool isIn =
                           AvatarEx::CheckInRectRange(frame, target, entity, {searchLength, 0, searchWidth}, isLogged);
                       if (isLogged)
                           LogAI(true,
                                 "[Entity_{0}]GOAP: [{1}]GetNearestTargetInRect Player->{2}, InRect->{3}, "
                                 "Distance->{4}, Nearest->{5}",
                                 self.Index, target.Index, entity.Index, isIn, FixedMath::Sqrt(distance), best);
                       return isIn;
                   });
}

int32_t GetNearEnemiesCount(ThreadFrameView frame, EntityHandle self, EntityHandle target, StealthType stealthType,
                            PeculiarType peculiarType) {
    const EnvEntityInfo* known = CachedEntityInfo(frame, self, target, stealthType, peculiarType, false);
    return known ? known->PlayerCount : 0;
}

int32_t GetNearEnemiesCountInRect(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedVector3 size,
                                  StealthType stealthType, PeculiarType peculiarType) {
    const EnvEntityInfo* known = CachedEntityInfo(frame, self, target, stealthType, peculiarType, false);
    if (!known) return 0;
    int32_t count = 0;
    for (const EnvEntity& player : EnvInfoSystem::GetEnvRangeEntities(*known, EnvEntityType::Enemy))
        count += player.InFov && AvatarEx::CheckInRectRange(frame, target, player.Entity, size, false);
    return count;
}

EntityHandle GetNearestEnemyWithMostFruits(ThreadFrameView frame, EntityHandle entity, FixedNum range,
                                           StealthType stealthType, PeculiarType peculiarType) {
    const EnvEntityInfo* known = CachedEntityInfo(frame, entity, entity, stealthType, peculiarType, false);
    if (!known) return {};
    EntityHandle richest;
    int32_t best = 0;
    for (const EnvEntity& player : EnvInfoSystem::GetEnvRangeEntities(*known, EnvEntityType::Enemy)) {
        if (AvatarEx::CalcSqrDistanceToEntity(frame, entity, player.Entity) > range * range) continue;
        int32_t value = CalcFruitValue(frame, player.Entity);
        if (value <= best) continue;
        best = value;
        richest = player.Entity;
    }
    return richest;
}

FixedNum CalcSqrDistanceToPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    return pose ? (pose->Position - position).SqrLength() : FixedNum::Max();
}

} // namespace sim::CommonEx
