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

// Who aims far sees more of where he aims.
namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2;
using sim::CombatState;

bool CameraFollow::InRangeCorrect(sim::Frame& frame, EntityHandle entity, int delayInCorrect, bool isIn,
                                  FixedVector2& offset) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    const auto* avatar = frame.TryGet<sim::Avatar>(entity);
    if (!fsm || !avatar) return false;
    const FixedVector2 facing = sim::TransformUtils::Forward(frame, entity).Normalized();
    auto scale = [&offset](FixedVector2 correct, FixedVector2 way, FixedNum length) {
        offset = {length * correct.X * way.X, length * correct.Y * way.Y};
        return true;
    };

    if (fsm->State == CombatState::Throwing) {
        const auto* prop = frame.TryGet<sim::AvatarTacticalProp>(entity);
        const auto* bag = frame.TryGet<sim::Knapsack>(entity);
        if (!prop || !bag) return false;
        const FixedNum length = prop->LastThrowingV2.Length();
        if (prop->RangeThreshold + avatar->RangeThreshold > bag->ThrowDistance * length) return false;
        return scale(prop->RangeCorrectV2, facing, length);
    }

    const auto* hands = frame.TryGet<sim::WeaponContainer>(entity);
    if (fsm->State == CombatState::Aim || fsm->State == CombatState::Attack || fsm->State == CombatState::Reload ||
        (hands && hands->AimTime != 0)) {
        const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, entity);
        if (!hands || weapon.IsNull() ||
            weapon.RangeThreshold + avatar->RangeThreshold > sim::WeaponConfig::GetRange(frame, entity))
            return false;
        const sim::WeaponData& data = sim::WeaponConfig::GetData(weapon.WeaponId);
        if (fsm->State == CombatState::Reload)
            return avatar->Act.Length() != 0 && scale(data.RangeCorrectV2, facing, 1);
        if (fsm->State == CombatState::Aim && IsSelf(entity) && AimRests()) return false; // he looks around himself
        if ((fsm->LastState == CombatState::Idle || fsm->LastState == CombatState::Aim) && !isIn) {
            const bool isSingle = data.OptType == sim::WeaponOptType::Single;
            if ((isSingle ? hands->AimTime : hands->PreheatTime) < delayInCorrect) return false;
        }
        return scale(data.RangeCorrectV2, facing, 1);
    }

    const auto* ability = frame.TryGet<sim::AbilityContainer>(entity);
    if (fsm->State != CombatState::PreSpell || !ability) return false;
    const sim::AbilityData& data = sim::AbilityConfig::GetAbilityDataById(ability->Id);
    const FixedNum length = ability->LastSpellDirection.Length();
    FixedVector2 way = ability->LastSpellDirection;
    FixedNum reach = length * ability->LastSpellRange;
    if (data.Directional) {
        way = length < sim::InputSystem::PositiveThreshold ? facing : way.Normalized();
        reach = ability->LastSpellRange;
    }
    if (data.RangeThreshold + avatar->RangeThreshold > reach) return false;
    return scale(data.RangeCorrectV2, way, length);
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
    const auto now = int64_t(Time::Now() * 1000);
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
