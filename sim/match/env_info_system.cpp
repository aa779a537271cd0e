#include "sim/match/env_info_system.h"

#include "lockstep/assets/map.h"
#include "lockstep/physics/physics.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/common_ex_widgets.h"
#include "sim/match/env_query_system.h"
#include "sim/match/physics_query_system.h"
#include "sim/match/squad_ex.h"
#include "sim/match/squad_utils.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/env_info.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/fov_obstacle.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/obstacle.h"
#include "sim/model/physics_query.h"
#include "sim/model/sort_util.h"
#include "sim/model/systems.h"

namespace sim {
namespace {

using namespace EnvInfoSystem;

bool HasExpired(ThreadFrameView frame, int32_t valid) { return valid + EnvLivedFrame < frame->Number(); }

// Result of a line-of-sight query. The line tests static colliders only, but after a resync to a snapshot its index may
// refer to another query's hits.
struct Sight {
    bool IsClear;               // no obstacle blocks sight
    const HitRecord3D* Nearest; // null: no hit

    Sight(ThreadFrameView frame, int32_t inst) {
        auto hits = frame->Context().Physics().Hits(inst); // nearest first
        Nearest = hits.empty() ? nullptr : &hits[0];
        IsClear = true;
        if (hits.empty()) return;
        const int fov = frame->Map()->LayerIndex("Fov");
        for (const HitRecord3D& hit : hits)
            IsClear = IsClear &&
                      (hit.StaticIndex < 0 || frame->Map()->StaticColliders[size_t(hit.StaticIndex)].LayerIndex != fov);
    }
};

// Whether a query with these filters includes the character.
bool IsListed(ThreadFrameView frame, EntityHandle perceiver, EntityHandle entity, StealthType stealth,
              PeculiarType peculiar) {
    const Avatar* avatar = frame->TryGet<Avatar>(entity);
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    if (!avatar || !fsm || fsm->State == CombatState::Death) return false;
    if (peculiar == PeculiarType::InState || peculiar == PeculiarType::Cancel)
        if (ParamUtils::GetPeculiarState(frame, entity) != (peculiar == PeculiarType::InState)) return false;
    const AvatarInvisible* invisible = frame->TryGet<AvatarInvisible>(entity);
    if (stealth == StealthType::All || !invisible || !invisible->IsInvisible) return true;
    if (AvatarEx::CalcSqrDistanceToEntity(frame, perceiver, entity) <= avatar->ViewRadius * avatar->ViewRadius)
        return true;
    return (HasFlag(stealth, StealthType::Grass) && invisible->IsGrassInvisible) ||
           (HasFlag(stealth, StealthType::Avatar) && invisible->InvisibleDuration > frame->Number());
}

// Refreshes the list of entities nearby. A slot keeps the line-of-sight result of its previous entity until the next
// test.
void QueryEnvEntityInfo(ThreadFrameView frame, int32_t queryId, EnvEntityInfo& info) {
    HitListLease hits(frame);
    for (const HitRecord3D& hit : frame->Context().Physics().Hits(info.Inst)) hits->Add(hit);
    const Pose3D* pose = frame->TryGet<Pose3D>(info.Entity);
    SortUtil::SortHitCollection3D(*hits, frame, pose ? pose->Position : FixedVector3());
    const int32_t flag = SquadUtils::Flag(frame, info.Entity);
    const StealthType stealth = CommonEx::GetEnvEntityStealthType(queryId);
    const PeculiarType peculiar = CommonEx::GetEnvEntityPeculiarType(queryId);

    uint8_t players = 0, npcs = 0, damageables = 0;
    auto append = [](auto& slots, uint8_t& count, EntityHandle entity) {
        slots[count].Inst = -1;
        slots[count++].Entity = entity;
    };
    for (const HitRecord3D& hit : *hits) {
        const bool noPlayers = players == info.Players.size(), noNpcs = npcs == info.Npcs.size(),
                   noDamageables = damageables == info.Damageables.size();
        if (noPlayers && noNpcs && noDamageables) break;
        const EntityHandle entity = hit.Entity;
        const Obstacle* obstacle = frame->TryGet<Obstacle>(entity);
        if (!obstacle || entity == info.Entity || SquadUtils::Flag(frame, entity) == flag) continue;
        const FactorExcludeCollision* exclude = frame->TryGet<FactorExcludeCollision>(entity);
        if (exclude && exclude->Enabled && (exclude->Flag == 0 || exclude->Flag == flag)) continue;
        switch (obstacle->type) {
        case ObstacleType::Damageable:
            if (!noDamageables) append(info.Damageables, damageables, entity);
            break;
        case ObstacleType::Npc: {
            if (noNpcs) break;
            NpcState state = NpcThreadUpdateSystem::GetNpcState(frame, entity, false);
            if (state != NpcState::Death && state != NpcState::Remove) append(info.Npcs, npcs, entity);
            break;
        }
        case ObstacleType::Role:
            if (!noPlayers && !SquadUtils::AreAllies(flag, SquadUtils::Flag(frame, entity)) &&
                IsListed(frame, info.Entity, entity, stealth, peculiar))
                append(info.Players, players, entity);
            break;
        default:
            break;
        }
    }
    info.PlayerCount = players;
    info.NpcCount = npcs;
    info.DamageableCount = damageables;
    info.Inst = -1;
}

// Reads the line-of-sight results of the listed entities.
void UpdateEnvEntity(ThreadFrameView frame, EnvEntityInfo& info) {
    const Pose3D* pose = frame->TryGet<Pose3D>(info.Entity);
    if (!pose) return;
    const FixedVector2 start = pose->Position.XZ();
    const FixedNum reach = WeaponEx::GetWeaponAttackRange(frame, info.Entity, WeaponHoldType::Current);
    auto read = [&](EnvEntity& seen) {
        if (seen.Inst < 0) return;
        const Pose3D* seenPose = frame->TryGet<Pose3D>(seen.Entity);
        const FixedVector2 end = seenPose ? seenPose->Position.XZ() : start;
        const FixedNum distance = Distance(start, end),
                       back = WeaponEx::GetWeaponAttackRange(frame, seen.Entity, WeaponHoldType::Current);
        const Sight sight(frame, seen.Inst);
        seen.InFov = sight.IsClear;
        seen.HasHit = sight.Nearest != nullptr;
        if (sight.Nearest) {
            const FixedVector2 point = sight.Nearest->Point.XZ();
            seen.Ray = Min(Distance(start, point), reach) / distance;
            seen.Extra = Min(Distance(end, point), back) / distance;
        } else {
            seen.Ray = distance == 0 ? 1 : Min(reach / distance, 1);
            seen.Extra = distance == 0 ? 1 : Min(back / distance, 1);
        }
        seen.Inst = -1;
    };
    for (size_t i = 0; i < info.PlayerCount; ++i) read(info.Players[i]);
    for (size_t i = 0; i < info.NpcCount; ++i) read(info.Npcs[i]);
    for (size_t i = 0; i < info.DamageableCount; ++i) read(info.Damageables[i]);
}

struct Perceiver {
    EntityHandle Entity;
    Pose3D* Pose;
    EnvInfo* Info;
};

class System : public SlicedFilterSystem<Perceiver> {
  public:
    System() : SlicedFilterSystem<Perceiver>("EnvInfoSystem") {
        HandleAdded<EnvInfo>([](Frame& frame, EntityHandle, EnvInfo& info) {
            frame.Allocate(info.EnvEntityInfoDict);
            frame.Allocate(info.EnvWidgetInfoDict);
            frame.Allocate(info.EnvPropQueryDict);
            frame.Allocate(info.EnvPropInfoDict);
            frame.Allocate(info.FovObstacleInfoDict);
        });
        HandleRemoved<EnvInfo>([](Frame& frame, EntityHandle, EnvInfo& info) {
            frame.Free(info.EnvEntityInfoDict);
            frame.Free(info.EnvWidgetInfoDict);
            frame.Free(info.EnvPropQueryDict);
            frame.Free(info.EnvPropInfoDict);
            frame.Free(info.FovObstacleInfoDict);
        });
    }

    void Update(ThreadFrameView frame, Perceiver& p) override {
        CheckEnvEntity(frame, p);
        CheckEnvWidget(frame, p);
        {
            ProfilerScope scope("EnvInfoSystem.CheckEnvProp");
            EnvQuerySystem::CheckEnvProp(frame, p.Entity);
        }
        CheckFovObstacle(frame, p);
    }

  private:
    static void CheckEnvEntity(ThreadFrameView frame, const Perceiver& p) {
        ProfilerScope scope("EnvInfoSystem.CheckEnvEntity");
        auto records = frame->Resolve(p.Info->EnvEntityInfoDict);
        for (auto [id, record] : records) {
            if (HasExpired(frame, record.Valid))
                records.Remove(int32_t(id));
            else if (record.Valid < frame->Number() || record.Inst < 0)
                UpdateEnvEntity(frame, record);
            else
                QueryEnvEntityInfo(frame, id, record);
        }
    }
    static void CheckEnvWidget(ThreadFrameView frame, const Perceiver& p) {
        ProfilerScope scope("EnvInfoSystem.CheckEnvWidget");
        auto records = frame->Resolve(p.Info->EnvWidgetInfoDict);
        for (auto [id, record] : records)
            if (HasExpired(frame, record.Valid)) records.Remove(int32_t(id));
    }
    static void CheckFovObstacle(ThreadFrameView frame, const Perceiver& p) {
        ProfilerScope scope("EnvInfoSystem.CheckFovObstacle");
        auto records = frame->Resolve(p.Info->FovObstacleInfoDict);
        for (auto [id, record] : records) {
            if (HasExpired(frame, record.Valid)) {
                records.Remove(int32_t(id));
            } else if (record.Inst >= 0) {
                record.Count = 0;
                for (const HitRecord3D& hit : frame->Context().Physics().Hits(record.Inst)) {
                    if (record.Count == FovObstacleMaxCount) break;
                    record.Colliders[size_t(record.Count++)] = hit.StaticIndex;
                }
                record.Inst = -1;
            }
        }
    }
};

} // namespace

void EnvQuerySystem::CheckEnvProp(ThreadFrameView frame, EntityHandle entity) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    const PhysicsQuery* physics = frame->TryGet<PhysicsQuery>(entity);
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!info || !physics || !pose) return;
    const FixedVector2 start = pose->Position.XZ();
    auto records = frame->Resolve(info->EnvPropInfoDict);
    auto lines = frame->Resolve(physics->EnvPropQueryDict);
    for (auto [id, record] : records) {
        if (HasExpired(frame, record.Valid)) {
            PhysicsQuerySystem::RemoveEnvPropQueryInfo(frame, entity, id);
            records.Remove(int32_t(id));
            continue;
        }
        const EnvPropQueryInfo* line = lines.TryGet(id);
        for (size_t i = 0; line && i < line->PropInsts.size(); ++i) {
            if (line->PropInsts[i] < 0 || line->PropPoints[i] == FixedVector2::Zero()) continue;
            const Sight sight(frame, line->PropInsts[i]);
            record.Fovs[i] = sight.IsClear;
            record.Rays[i] =
                sight.Nearest
                    ? Min(Distance(start, sight.Nearest->Point.XZ()) / Distance(start, line->PropPoints[i]), 1)
                    : 1;
        }
    }
}

namespace EnvInfoSystem {

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

namespace {

// Cached result of the query around the entity; null: none. With `safe`, a missing or outdated result is requested
// again.
const EnvEntityInfo* CachedEntityInfo(ThreadFrameView frame, EntityHandle entity, bool safe, StealthType stealthType,
                                      PeculiarType peculiarType, bool raycast) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return nullptr;
    int32_t queryId = CommonEx::GenEnvEntityQueryId(entity, SearchRange.ToInt(), stealthType, peculiarType);
    const EnvEntityInfo* known = frame->Resolve(info->EnvEntityInfoDict).TryGet(queryId);
    if (safe && (!known || frame->Number() >= known->Valid))
        CommonEx::AddEnvEntityQuery(frame, entity, queryId, entity, known ? bool(known->Raycast) : raycast);
    return known;
}

} // namespace

std::span<const EnvEntity> GetEnvRangeEntities(const EnvEntityInfo& info, EnvEntityType searchType) {
    switch (searchType) {
    case EnvEntityType::Enemy:
        return std::span(info.Players).first(info.PlayerCount);
    case EnvEntityType::Npc:
        return std::span(info.Npcs).first(info.NpcCount);
    case EnvEntityType::Damageable:
        return std::span(info.Damageables).first(info.DamageableCount);
    default:
        throw common::ArgumentOutOfRangeError("searchType");
    }
}

bool GetEnvRangeEntities(ThreadFrameView frame, EntityHandle entity, EnvEntityType searchType, FixedNum range,
                         std::vector<EnvEntity>& list, bool safe, StealthType stealthType, PeculiarType peculiarType,
                         bool raycast) {
    if (!frame->Has<EnvInfo>(entity)) return false;
    if (searchType == EnvEntityType::Teammate) {
        GetEnvTeammates(frame, entity, range, list);
        return !list.empty();
    }
    const EnvEntityInfo* known = CachedEntityInfo(frame, entity, safe, stealthType, peculiarType, raycast);
    if (!known) return false;
    for (const EnvEntity& seen : GetEnvRangeEntities(*known, searchType))
        if (seen.Entity && AvatarEx::CalcSqrDistanceToEntity(frame, known->Entity, seen.Entity) <= range * range)
            list.push_back(seen);
    return frame->Number() < known->Valid;
}

EnvEntity GetEnvRangeEntity(ThreadFrameView frame, EntityHandle entity, EntityHandle target, EnvEntityType searchType,
                            bool safe, StealthType stealthType, PeculiarType peculiarType, bool raycast) {
    if (!frame->Has<EnvInfo>(entity)) return {};
    if (searchType == EnvEntityType::Teammate) return GetEnvTeammate(frame, entity, target);
    EnvEntity found;
    if (const EnvEntityInfo* known = CachedEntityInfo(frame, entity, safe, stealthType, peculiarType, raycast))
        for (const EnvEntity& seen : GetEnvRangeEntities(*known, searchType))
            if (seen.Entity == target) found = seen;
    return found;
}

void GetEnvTeammates(ThreadFrameView frame, EntityHandle entity, FixedNum range, std::vector<EnvEntity>& list) {
    for (EntityHandle member : SquadEx::SafeGetTeammates(frame, SquadUtils::Flag(frame, entity)))
        if (member && member != entity && AvatarEx::CalcSqrDistanceToEntity(frame, entity, member) <= range * range)
            list.push_back({-1, false, false, member, 1, 1});
}
EnvEntity GetEnvTeammate(ThreadFrameView frame, EntityHandle entity, EntityHandle target) {
    if (!target || target == entity) return {};
    for (EntityHandle member : SquadEx::SafeGetTeammates(frame, SquadUtils::Flag(frame, entity)))
        if (member == target) return {-1, false, true, target, 1, 1};
    return {};
}

std::span<const EnvEntity> GetEnvRangeWidgets(const EnvWidgetInfo& info, EnvWidgetType) { return info.Entities; }
bool GetEnvRangeWidgets(ThreadFrameView frame, EntityHandle entity, EnvWidgetType widgetType, int32_t range,
                        std::vector<EnvEntity>& list, bool safe) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    int32_t queryId = CommonEx::GenEnvWidgetQueryId(entity, range, widgetType);
    const EnvWidgetInfo* known = frame->Resolve(info->EnvWidgetInfoDict).TryGet(queryId);
    if (!known) {
        if (safe) CommonEx::AddEnvWidgetQuery(frame, entity, queryId, entity);
        return false;
    }
    for (const EnvEntity& widget : GetEnvRangeWidgets(*known, widgetType)) {
        if (widget.Extra == 0 && !widget.Entity) continue;
        // Teleporters aren't entities, so their handle is null.
        if (!frame->Exists(widget.Entity) && (widgetType != EnvWidgetType::Teleport || widget.Entity)) continue;
        if (CommonEx::CalcSqrDistanceToEnvWidget(frame, known->Entity, widget, widgetType) > range * range) continue;
        list.push_back(widget);
    }
    return frame->Number() < known->Valid;
}

std::span<const int32_t> GetFovObstacles(const FovObstacleInfo& info) {
    return std::span(info.Colliders).first(size_t(info.Count));
}
bool GetFovObstacles(ThreadFrameView frame, EntityHandle entity, FixedNum range, std::vector<QFovObstacle>& list,
                     bool safe) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    int32_t queryId = EnvQuerySystem::GenEnvQueryId(entity, range.CeilToInt(), 0, 0);
    const FovObstacleInfo* known = frame->Resolve(info->FovObstacleInfoDict).TryGet(queryId);
    bool isFresh = known && frame->Number() < known->Valid;
    if (known) {
        for (int32_t index : GetFovObstacles(*known)) {
            const std::vector<StaticCollider3D>& colliders = frame->Map()->StaticColliders;
            if (uint32_t(index) >= colliders.size()) continue;
            const StaticCollider3D& collider = colliders[size_t(index)];
            list.push_back({collider.HalfExtents, collider.Position, collider.Orientation});
        }
    }
    if (safe && !isFresh) EnvQuerySystem::AddFovObstacleQuery(frame, entity, queryId);
    return isFresh;
}

} // namespace EnvInfoSystem
} // namespace sim
