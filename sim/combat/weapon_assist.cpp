#include "sim/actors/avatar_utils.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/entity_state.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/weapon_config.h"

// Aim assistance: chooses the target that an aiming character's shots are directed at. Also computes their spread.
namespace sim::WeaponUtils {
namespace {

// The rectangle in front of the character in which targets are searched, in local space.
class Zone {
  public:
    Zone(Frame& frame, EntityHandle entity, const std::vector<FixedVector2>& corners, FixedVector2 dir)
        : m_frame(frame),
          m_corners(corners),
          m_origin(frame.Get<Pose3D>(entity).Position),
          m_toLocal(FixedQuaternion::Euler(FixedQuaternion::LookRotation(dir).EulerAngles()).Conjugate()) {
        // Upper bound of the distance to any corner.
        for (FixedVector2 corner : corners) m_reach = Max(m_reach, Abs(corner.X) + Abs(corner.Y) + 1);
    }
    // Distance of a target in the zone; none if it is outside.
    std::optional<FixedNum> Find(EntityHandle target) const {
        const Pose3D* pose = m_frame.TryGet<Pose3D>(target);
        if (!pose) return {};
        FixedVector3 offset = pose->Position - m_origin;
        if (Abs(offset.X) > m_reach || Abs(offset.Z) > m_reach) return {};
        FixedVector2 local = (m_toLocal * offset).XZ();
        if (!InteractionConfig::CheckIn(m_corners, local)) return {};
        return local.Length();
    }

  private:
    Frame& m_frame;
    const std::vector<FixedVector2>& m_corners;
    FixedVector3 m_origin;
    FixedQuaternion m_toLocal;
    FixedNum m_reach;
};

bool IsDeadOrRemoved(Frame& frame, EntityHandle npc) {
    auto state = NpcThreadUpdateSystem::GetNpcState(frame, npc, false);
    return state == NpcState::Death || state == NpcState::Remove;
}

bool IsValidTarget(Frame& frame, EntityHandle target, const Zone& zone, const std::vector<EntityHandle>& teams) {
    if (!frame.Exists(target)) return false;
    if (frame.Has<CombatFsm>(target) &&
        (IsIn(frame, target, CombatState::Death) || !AvatarUtils::InView(frame, teams, target)))
        return false;
    if (frame.Has<Npc>(target) && IsDeadOrRemoved(frame, target)) return false;
    return zone.Find(target).has_value();
}

} // namespace

void UpdateAssist(Frame& frame, EntityHandle entity, FixedVector2 dir) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    CombatState state = frame.Get<CombatFsm>(entity).State;
    if (!IsShooting(state) || Weapon(container).AssistWidth <= 0) {
        container.AssistTarget = {};
        return;
    }
    if (dir == FixedVector2()) dir = TransformUtils::Forward(frame, entity);
    PooledList<EntityHandle> teams;
    SquadFlagSystem::GetTeams(frame, entity, teams, true);
    PooledList<FixedVector2> corners;
    UpdateAssistZone(frame, entity, corners);
    container.AssistTarget = GetAssistTarget(frame, entity, corners, teams, dir);
}

void UpdateAssistZone(ThreadFrameView frame, EntityHandle entity, std::vector<FixedVector2>& points) {
    FixedNum width = WeaponConfig::AssistWidth1 + Weapon(frame, entity).AssistWidth / 2;
    FixedNum length = WeaponConfig::GetRange(frame, entity) + WeaponConfig::AssistWidth1;
    points.push_back({-width, 0});
    points.push_back({width, 0});
    points.push_back({width, length});
    points.push_back({-width, length});
}

EntityHandle GetAssistTarget(Frame& frame, EntityHandle entity, const std::vector<FixedVector2>& points,
                             const std::vector<EntityHandle>& teams, FixedVector2 dir) {
    Zone zone(frame, entity, points, dir);
    EntityHandle current = frame.Get<WeaponContainer>(entity).AssistTarget;
    if (IsValidTarget(frame, current, zone, teams)) return current;

    EntityHandle nearest;
    FixedNum least = FixedNum::Max();
    int32_t flag = SquadUtils::Flag(frame, entity);
    for (auto [other, avatar] : frame.All<Avatar>()) {
        if (other == entity || SquadUtils::AreAllies(flag, SquadUtils::Flag(frame, other)) ||
            IsIn(frame, other, CombatState::Death))
            continue;
        std::optional<FixedNum> distance = zone.Find(other);
        if (!distance || *distance >= least || !AvatarUtils::InView(frame, teams, other)) continue;
        nearest = other;
        least = *distance;
    }
    if (nearest) return nearest;
    for (auto [other, npc] : frame.All<Npc>()) {
        std::optional<FixedNum> distance = zone.Find(other);
        if (!distance || *distance >= least || IsDeadOrRemoved(frame, other)) continue;
        nearest = other;
        least = *distance;
    }
    return nearest;
}

bool InAssistZone(Frame& frame, EntityHandle entity, EntityHandle target, const std::vector<FixedVector2>& points,
                  const std::vector<EntityHandle>& teams, FixedVector2 dir) {
    return IsValidTarget(frame, target, Zone(frame, entity, points, dir), teams);
}

FixedNum GetOffsetAngle(ThreadFrameView frame, EntityHandle entity, bool isAttack) {
    const WeaponContainer* container = frame->TryGet<WeaponContainer>(entity);
    if (!container) return 0;
    return isAttack ? container->AttackOffsetAngle + container->MoveOffsetAngle : container->MoveOffsetAngle;
}

FixedNum GetMaxOffsetAngle(ThreadFrameView frame, EntityHandle entity, bool isAttack) {
    const WeaponContainer* container = frame->TryGet<WeaponContainer>(entity);
    if (!container) return 0;
    return isAttack ? Weapon(*container).MaxAttackOffsetAngle + container->MoveOffsetAngle : container->MoveOffsetAngle;
}

} // namespace sim::WeaponUtils
