#include <optional>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "sim/combat/input_system.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/weapon_config.h"

// The camera's look-ahead: while the followed character aims far, it moves towards the aim.
namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2;
using sim::CombatState;

namespace {

struct Aiming {
    sim::Frame& Frame;
    EntityHandle Entity;
    const sim::CombatFsm& Fsm;
    const sim::Avatar& Avatar;
    FixedVector2 Facing;
};
using Offset = std::optional<FixedVector2>; // towards the aim; nullopt: no look-ahead

FixedVector2 Scaled(FixedVector2 correct, FixedVector2 direction, FixedNum length) {
    return {length * correct.X * direction.X, length * correct.Y * direction.Y};
}

Offset OfThrow(const Aiming& who) {
    const auto* prop = who.Frame.TryGet<sim::AvatarTacticalProp>(who.Entity);
    const auto* bag = who.Frame.TryGet<sim::Knapsack>(who.Entity);
    if (!prop || !bag) return {};
    const FixedNum length = prop->LastThrowingV2.Length();
    if (prop->RangeThreshold + who.Avatar.RangeThreshold > bag->ThrowDistance * length) return {};
    return Scaled(prop->RangeCorrectV2, who.Facing, length);
}

// Whether the character has only just begun to aim: a short shot must not move the camera.
bool AimsBriefly(const Aiming& who, const sim::WeaponContainer& hands, sim::WeaponOptType type, int delay) {
    if (who.Fsm.LastState != CombatState::Idle && who.Fsm.LastState != CombatState::Aim) return false;
    return (type == sim::WeaponOptType::Single ? hands.AimTime : hands.PreheatTime) < delay;
}

Offset OfShot(const Aiming& who, const sim::WeaponContainer* hands, int delay) {
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(who.Frame, who.Entity);
    if (!hands || weapon.IsNull()) return {};
    if (weapon.RangeThreshold + who.Avatar.RangeThreshold > sim::WeaponConfig::GetRange(who.Frame, who.Entity))
        return {};
    const sim::WeaponData& data = sim::WeaponConfig::GetData(weapon.WeaponId);
    if (who.Fsm.State == CombatState::Reload) {
        if (who.Avatar.Act.Length() == 0) return {};
    } else {
        const bool isAiming = who.Fsm.State == CombatState::Aim;
        // The stick is near its centre: the player only looks around.
        if (isAiming && CameraFollow::IsSelf(who.Entity) && CameraFollow::AimRests()) return {};
        if (AimsBriefly(who, *hands, data.OptType, delay)) return {};
    }
    return Scaled(data.RangeCorrectV2, who.Facing, 1);
}

Offset OfSpell(const Aiming& who) {
    const auto* ability = who.Frame.TryGet<sim::AbilityContainer>(who.Entity);
    if (!ability) return {};
    const sim::AbilityData& data = sim::AbilityConfig::GetAbilityDataById(ability->Id);
    const FixedNum length = ability->LastSpellDirection.Length();
    FixedVector2 direction = ability->LastSpellDirection;
    FixedNum reach = length * ability->LastSpellRange;
    if (data.Directional) {
        direction = length < sim::InputSystem::PositiveThreshold ? who.Facing : direction.Normalized();
        reach = ability->LastSpellRange;
    }
    if (data.RangeThreshold + who.Avatar.RangeThreshold > reach) return {};
    return Scaled(data.RangeCorrectV2, direction, length);
}

Offset Find(const Aiming& who, int delay) {
    const auto* hands = who.Frame.TryGet<sim::WeaponContainer>(who.Entity);
    switch (who.Fsm.State) {
    case CombatState::Throwing:
        return OfThrow(who);
    case CombatState::Aim:
    case CombatState::Attack:
    case CombatState::Reload:
        return OfShot(who, hands, delay);
    default:
        if (hands && hands->AimTime != 0) return OfShot(who, hands, delay);
        return who.Fsm.State == CombatState::PreSpell ? OfSpell(who) : Offset();
    }
}

} // namespace

bool CameraFollow::InRangeCorrect(sim::Frame& frame, EntityHandle entity, int delayInCorrect, bool isIn,
                                  FixedVector2& offset) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    const auto* avatar = frame.TryGet<sim::Avatar>(entity);
    if (!fsm || !avatar) return false;
    const FixedVector2 facing = sim::TransformUtils::Forward(frame, entity).Normalized();
    const Offset found = Find({frame, entity, *fsm, *avatar, facing}, isIn ? 0 : delayInCorrect);
    if (found) offset = *found;
    return found.has_value();
}

void CameraFollow::UpdateCorrect(sim::Frame& frame) {
    FixedVector2 offset;
    bool isIn = InRangeCorrect(frame, Followed(), delayInCorrect, s_inCorrect, offset);
    if (std::exchange(s_outCorrect, false)) {
        offset = {};
        RangeOffset = glm::vec3(0);
        isIn = false;
        s_outCorrectTime = 1;
    }
    if (isIn) {
        s_outCorrectTime = 0;
        s_inCorrect = true;
        m_targetRangeOffset2 = offset;
        return;
    }
    if (!s_inCorrect) return;
    const auto now = int64_t(engine::Time::Now() * 1000);
    if (s_outCorrectTime == 0) s_outCorrectTime = now;
    if (float(now - s_outCorrectTime) <= delayOutCorrect * 1000) return;
    s_outCorrectTime = 0;
    s_inCorrect = false;
    m_targetRangeOffset2 = {};
}

void CameraFollow::CarryRangeOffset() {
    m_targetRangeOffset = m_targetRangeOffset2;
    RangeOffset = m_tempTargetRangeOffset = ToScene(lockstep::FromXZ(m_targetRangeOffset));
}

} // namespace client
