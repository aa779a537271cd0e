#include <optional>

#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/avatar_utils.h"
#include "sim/combat/combat_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/obstacle_utils.h"
#include "sim/match/overlap_utils.h"
#include "sim/match/query_utils.h"
#include "sim/match/sd_get_near_avatar_fast.h"
#include "sim/match/squad_ex.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/entity_state.h"
#include "sim/model/frame.h"
#include "sim/model/missile.h"
#include "sim/model/turret.h"
#include "sim/runtime/transform_utils.h"

// Graph nodes that find entities near a point. The resulting list is valid until the node runs again.
namespace sim {
namespace nodes {
namespace {

using List = std::vector<EntityHandle>;

struct SdNear : SdAction {
    int32_t MaxCount = 0; // maximum length of the list, 0: no limit; only some nodes have this field
    SdOut<SdPortList> Entities;
    SdOut<SdPortInt> Count;
    SdLink Deal; // runs if any entity was found
    SD_FIELDS(SdAction, Entities, Count)

    virtual void Find(const SdContext& context, List& found) = 0;

    void Do(const SdContext& context) override {
        if (Fill(context) > 0) Deal.Execute(context);
    }
    int32_t Fill(const SdContext& context) {
        std::optional<PooledList<EntityHandle>> unwired;
        List& found = Entities ? Entities->Fill<EntityHandle>() : unwired.emplace();
        Find(context, found);
        if (MaxCount > 0 && found.size() > size_t(MaxCount)) found.resize(size_t(MaxCount));
        Count = int32_t(found.size());
        return int32_t(found.size());
    }
};

struct SdGetNearAvatarFast : SdNear {
    SdIn<SdPortV3> Position;
    SdIn<SdPortFP> InputRadius, InputAngle;
    SdIn<SdPortInt> Flag;
    bool IncludeSelf = true;
    bool IsTeammate = true;
    bool IsEnemy = true;
    bool IncludeFall = true;
    FixedNum Radius, Angle = 360;
    SD_NODE(SdGetNearAvatarFast, SdNear, Position, InputRadius, InputAngle, Flag, IncludeSelf, IsTeammate, IsEnemy,
            IncludeFall, Radius, Angle, Deal)

    void Find(const SdContext& context, List& found) override {
        ProfilerScope scope("SdGetNearAvatarFast Execute");
        FixedVector3 centre = Position.Or(context.F.Get<Pose3D>(context.Entity).Position);
        int32_t flag = Flag ? Flag.Value() : SquadUtils::Flag(context.F, context.Entity);
        sim::SdGetNearAvatarFast::GetNearAvatarFast(context.F, context.Entity, flag, centre, InputRadius.Or(Radius),
                                                    InputAngle.Or(Angle), found, IncludeSelf, IsTeammate, IsEnemy,
                                                    IncludeFall);
    }
};

struct SdGetNearTeammate : SdNear {
    SdIn<SdPortFP> InputRadius;
    bool IncludeSelf = true; // the entity itself is included in any state
    bool IncludeFall = true;
    FixedNum Radius;
    SD_NODE(SdGetNearTeammate, SdNear, InputRadius, IncludeSelf, IncludeFall, Radius, Deal)

    void Find(const SdContext& context, List& found) override {
        ProfilerScope scope("SdGetNearTeammate Execute");
        FixedVector3 centre = context.F.Get<Pose3D>(context.Entity).Position;
        FixedNum radius = InputRadius.Or(Radius);
        SquadEx::PaddingTeammate(context.F, context.Entity, found);
        std::erase_if(found, [&](EntityHandle entity) {
            if (entity == context.Entity) return !IncludeSelf;
            const CombatFsm* fsm = context.F.TryGet<CombatFsm>(entity);
            const Pose3D* pose = context.F.TryGet<Pose3D>(entity);
            return !fsm || fsm->State == CombatState::Death || (fsm->State == CombatState::Fall && !IncludeFall) ||
                   !pose || (pose->Position - centre).SqrLength() > radius * radius;
        });
    }
};

// Finds projectiles and similar objects by the team of their initiator, nearest first. At equal distance, the later one
// in the frame comes first.
template <class Component>
struct SdNearObject : SdNear {
    bool IsTeam = false;     // true: only objects of the team, false: only those of other teams
    SdIn<SdPortInt> Flag;    // 0: the entity's own team
    SdIn<SdPortV3> Position; // zero: the entity's position
    SdIn<SdPortFP> InputRadius;
    FixedNum Radius;
    SD_FIELDS(SdNear, MaxCount, IsTeam, Flag, Position, InputRadius, Radius, Deal)

    void Find(const SdContext& context, List& found) override {
        FixedVector3 centre = Position.Value();
        if (centre == FixedVector3()) centre = context.F.Get<Pose3D>(context.Entity).Position;
        int32_t flag = Flag.Value();
        if (flag == 0) flag = SquadUtils::Flag(context.F, context.Entity);
        FixedNum radius = InputRadius.Or(Radius);
        for (auto [entity, object] : context.F.All<Component>()) {
            if constexpr (std::is_same_v<Component, Bullet>) {
                const BulletHit* hit = context.F.TryGet<BulletHit>(entity);
                if (!hit || hit->IsRemove) continue;
            }
            if ((SquadUtils::Flag(context.F, object->Initiator) == flag) == IsTeam &&
                Distance(context.F.Get<Pose3D>(entity).Position.XZ(), centre.XZ()) <= radius)
                CombatUtils::PushToEntities(context.F, found, entity, centre);
        }
    }
};
struct SdGetNearBullet : SdNearObject<Bullet> {
    SD_NODE(SdGetNearBullet, SdNearObject)
};
struct SdGetNearMissiles : SdNearObject<Missile> {
    SD_NODE(SdGetNearMissiles, SdNearObject)
};
struct SdGetNearTurrets : SdNearObject<Turret> {
    SD_NODE(SdGetNearTurrets, SdNearObject)
};

FixedVector3 CentreOf(const SdContext& context, const SdIn<SdPortV3>& position) {
    return position ? position.Value() : context.F.Get<Pose3D>(context.Entity).Position;
}
FixedVector2 FacingOf(const SdContext& context, const SdIn<SdPortV2>& direction) {
    FixedVector2 given = direction.Value();
    return given == FixedVector2() ? TransformUtils::Forward(context.F, context.Entity) : given;
}

struct SdGetNearNpcs : SdNear {
    SdIn<SdPortV3> Position;
    SdIn<SdPortV2> Direction;
    SdIn<SdPortFP> InputRadius, InputAngle;
    bool IsPenetrateWall = true;
    FixedNum Radius, Angle = 360;
    SD_NODE(SdGetNearNpcs, SdNear, MaxCount, Position, Direction, InputRadius, InputAngle, IsPenetrateWall, Radius,
            Angle, Deal)

    void Find(const SdContext& context, List& found) override {
        ProfilerScope scope("SdGetNearNpcs Execute");
        QueryUtils::QueryNpcs(context.F, CentreOf(context, Position), InputRadius.Or(Radius), found,
                              FacingOf(context, Direction), InputAngle.Or(Angle), IsPenetrateWall);
    }
};

// Base of nodes that filter by team: they find members of the team or of other teams. Without IsFindInvisible, members
// of other teams are included only if the team can see them.
struct SdNearSide : SdNear {
    SdIn<SdPortInt> Flag; // team flag; if not wired, that of the entity
    SdIn<SdPortV3> Position;
    SdIn<SdPortV2> Direction;
    bool IsPenetrateWall = true;
    bool IsFindInvisible = true;
    bool IncludeFall = true;
    SD_FIELDS(SdNear, MaxCount, Flag, Position, Direction, IsPenetrateWall, IsFindInvisible, IncludeFall)

    bool IsTeammate = true;
    bool IsSeenByHidden = false; // only invisible members of the team can see invisible entities
    std::string_view Scope;
    explicit SdNearSide(std::string_view scope) : Scope(scope) {}

    virtual void Query(const SdContext& context, int32_t flag, List& near) = 0; // nearest first
    // nullopt: the entity is filtered out
    virtual std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) = 0;

    void Find(const SdContext& context, List& found) override {
        ProfilerScope scope(Scope);
        Frame& frame = context.F;
        int32_t flag = Flag ? Flag.Value() : SquadUtils::Flag(frame, context.Entity);
        PooledList<EntityHandle> near, team;
        Query(context, flag, near);
        bool isSeen = !IsTeammate && !IsFindInvisible && !near.empty();
        if (isSeen) SquadFlagSystem::GetTeams(frame, flag, team);
        if (IsSeenByHidden)
            std::erase_if(team, [&](EntityHandle member) { return !AvatarThreadSystem::IsInvisible(frame, member); });
        for (EntityHandle entity : near) {
            std::optional<int32_t> its = TeamOf(context, entity);
            if (!its || (*its == flag) != IsTeammate) continue;
            if (!isSeen || !frame.Has<Avatar>(entity) || AvatarUtils::InView(frame, team, entity))
                found.push_back(entity);
        }
    }
};

struct SdNearSector : SdNearSide {
    using SdNearSide::SdNearSide;
    SdIn<SdPortFP> InputRadius, InputAngle;
    FixedNum Radius, Angle = 360;
    SD_FIELDS(SdNearSide, InputRadius, InputAngle, Radius, Angle)
};

struct SdGetNearAvatarNew : SdNearSector {
    SdGetNearAvatarNew() : SdNearSector("SdGetNearAvatarNew Execute") {}
    bool IncludeSelf = true;
    SD_NODE(SdGetNearAvatarNew, SdNearSector, IsTeammate, IncludeSelf, Deal)

    void Query(const SdContext& context, int32_t, List& near) override {
        QueryUtils::QueryAvatars(context.F, 0, CentreOf(context, Position), InputRadius.Or(Radius), near,
                                 FacingOf(context, Direction), InputAngle.Or(Angle), IsPenetrateWall, IncludeFall);
    }
    std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) override {
        if (entity == context.Entity && !IncludeSelf) return {};
        return SquadUtils::Flag(context.F, entity);
    }
};

struct SdGetNearFoes : SdNearSector {
    SdGetNearFoes() : SdNearSector("GetNearFoes Execute") { IsTeammate = false; }
    SD_NODE(SdGetNearFoes, SdNearSector, Deal)

    void Query(const SdContext& context, int32_t, List& near) override {
        QueryUtils::QueryAvatars(context.F, 0, CentreOf(context, Position), InputRadius.Or(Radius), near,
                                 FacingOf(context, Direction), InputAngle.Or(Angle), IsPenetrateWall, IncludeFall);
    }
    std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) override {
        return SquadUtils::Flag(context.F, entity);
    }
};

// Type 0: damageable objects except characters; 1: characters; else both, if they aren't dead.
std::optional<int32_t> TeamOfDamageable(const SdContext& context, EntityHandle entity, int32_t type) {
    bool isAvatar = context.F.Has<Avatar>(entity), isDamageable = context.F.Has<Damageable>(entity);
    bool isWanted = type == 1   ? isAvatar
                    : type == 0 ? isDamageable && !isAvatar
                                : isDamageable && !IsIn(context.F, entity, CombatState::Death);
    if (!isWanted) return {};
    return ObstacleUtils::Val(context.F, entity);
}
std::optional<int32_t> TeamOfLivingAvatar(const SdContext& context, EntityHandle entity) {
    if (!context.F.Has<Avatar>(entity) || IsIn(context.F, entity, CombatState::Death)) return {};
    return SquadUtils::Flag(context.F, entity);
}

// Finds entities whose colliders touch a sector.
struct SdOverlapSector : SdNearSector {
    using SdNearSector::SdNearSector;
    bool IsPenetrate = true; // other entities don't block the line of sight
    bool IncludeSelf = true;
    bool IsPartitionWall = true; // ignores walls between the entity and its targets
    SD_FIELDS(SdNearSector, IsPenetrate, IsTeammate, IncludeSelf, IsPartitionWall)

    void Query(const SdContext& context, int32_t flag, List& near) override {
        OverlapUtils::CheckSector(context.F, context.Entity, flag, near, CentreOf(context, Position),
                                  FacingOf(context, Direction), InputRadius.Or(Radius), InputAngle.Or(Angle),
                                  IsPenetrate, IsPenetrateWall, 0, IncludeSelf, IsPartitionWall, IncludeFall);
    }
};

struct SdGetNearDamageable : SdOverlapSector {
    SdGetNearDamageable() : SdOverlapSector("SdGetNearDamageable Execute") {}
    int32_t Type = 0;
    SD_NODE(SdGetNearDamageable, SdOverlapSector, Type, Deal)

    std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) override {
        return TeamOfDamageable(context, entity, Type);
    }
};

// Obsolete; kept for existing graphs.
struct SdGetNearbyAvatar_Disuse : SdOverlapSector {
    SdGetNearbyAvatar_Disuse() : SdOverlapSector("SdGetNearbyAvatar Execute") {}
    SD_NODE(SdGetNearbyAvatar_Disuse, SdOverlapSector)

    std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) override {
        return TeamOfLivingAvatar(context, entity);
    }
};

// Finds entities whose colliders touch a box on the ground.
struct SdOverlapRect : SdNearSide {
    explicit SdOverlapRect(std::string_view scope) : SdNearSide(scope) { IsSeenByHidden = true; }
    SdIn<SdPortFP> InputLength, InputWidth; // finds nothing unless both are set
    bool IsPenetrate = true;
    bool IncludeSelf = true;
    bool IsPartitionWall = true;
    SD_FIELDS(SdNearSide, InputLength, InputWidth, IsPenetrate, IsTeammate, IncludeSelf, IsPartitionWall)

    void Query(const SdContext& context, int32_t, List& near) override {
        FixedNum length = InputLength.Value(), width = InputWidth.Value();
        if (length == 0 || width == 0) return;
        OverlapUtils::CheckRect(context.F, context.Entity, near, CentreOf(context, Position),
                                FacingOf(context, Direction), length, width, IsPenetrate, IsPenetrateWall, 0,
                                IncludeSelf, IsPartitionWall, IncludeFall);
    }
};

struct SdGetNearDamageableRect : SdOverlapRect {
    SdGetNearDamageableRect() : SdOverlapRect("SdGetNearDamageableRect Execute") {}
    int32_t Type = 0;
    SD_NODE(SdGetNearDamageableRect, SdOverlapRect, Type, Deal)

    std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) override {
        return TeamOfDamageable(context, entity, Type);
    }
};

struct SdGetNearbyAvatarRect : SdOverlapRect {
    SdGetNearbyAvatarRect() : SdOverlapRect("SdGetNearbyAvatarRect Execute") {}
    SD_NODE(SdGetNearbyAvatarRect, SdOverlapRect, Deal)

    std::optional<int32_t> TeamOf(const SdContext& context, EntityHandle entity) override {
        return TeamOfLivingAvatar(context, entity);
    }
};

} // namespace
} // namespace nodes

} // namespace sim
