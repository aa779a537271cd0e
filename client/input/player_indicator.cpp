#include "client/input/player_indicator.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "engine/reflect/register.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/weapon.h"
#include "sim/tables/weapon_config.h"

namespace client {
using lockstep::EntityHandle;
using sim::CombatState;

COMPONENT(PlayerIndicator, engine::Component)

void PlayerIndicator::Show(sim::Frame& frame, engine::Object& view, EntityHandle entity) {
    const bool isWatched = !CameraFollow::IsFollowSelf() && entity == CameraFollow::Followed();
    auto* shown = view.Get<PlayerIndicator>();
    if (!isWatched) {
        if (shown) {
            SetShown(shown->m_AngleIndicatorObj, false);
            SetShown(shown->m_enemyIndicator, false);
        }
        return;
    }
    if (!shown) {
        shown = &view.Add<PlayerIndicator>();
        shown->InitAllIndicators();
    }
    shown->InitEntity(entity);
    shown->UpdateEnemyIndicator(frame);
    shown->UpdateWeapon(frame);
}

void PlayerIndicator::InitAllIndicators() {
    auto make = [this](const char* key) -> engine::Object* {
        const auto* original = ResManager::Instance().LoadAssetSync<engine::Object>(key, this);
        if (!original) return nullptr;
        engine::Object& made = engine::Instantiate(*original, &Owner());
        made.SetActive(false);
        return &made;
    };
    m_AngleIndicatorObj = make(AnglePath);
    m_AngleIndicator = m_AngleIndicatorObj ? m_AngleIndicatorObj->Get<AngleIndicator>() : nullptr;
    m_enemyIndicator = make(EnemyPath);
    ResManager::Instance().ReleaseAsset(this);
}

void PlayerIndicator::UpdateEnemyIndicator(sim::Frame& frame) {
    if (!m_enemyIndicator) return;
    const glm::vec2 direction = AimAssist::GetNearEnemyDirection(frame);
    SetShown(m_enemyIndicator, glm::length(direction) > 0);
    if (glm::length(direction) <= 0) return;
    const float yaw =
        direction.x == 0 ? (direction.y < 0 ? 180.f : 0.f) : glm::degrees(std::atan2(direction.x, direction.y));
    m_enemyIndicator->SetForward({direction.x, 0, direction.y}); // in the world, not relative to the character
    if (engine::Object* sign = m_enemyIndicator->Find("GameObject"))
        sign->Position = {0, 0, yaw >= -90 && yaw < 90 ? (90 - std::abs(yaw)) / 90 : 0};
}

void PlayerIndicator::UpdateWeaponAttackOffsetAngle(const sim::WeaponContainer& hands, const sim::WeaponData&,
                                                    lockstep::FixedNum, bool isShow, bool isCancel) {
    if (!m_AngleIndicator) return;
    const float angle = ToFloat(hands.AttackOffsetAngle + (isShow ? hands.MoveOffsetAngle : lockstep::FixedNum()));
    SetShown(m_AngleIndicatorObj, angle > 0 && !isCancel);
    if (angle > 0) m_AngleIndicator->Angle = angle;
}

void PlayerIndicator::UpdateWeapon(sim::Frame& frame) {
    const auto* hands = frame.TryGet<sim::WeaponContainer>(m_entityRef);
    const auto* fsm = frame.TryGet<sim::CombatFsm>(m_entityRef);
    if (!hands || !fsm || sim::WeaponUtils::Weapon(*hands).IsNull() || !m_AngleIndicatorObj) return;
    const bool aims = IsShooting(fsm->State) && !IsThrowing(frame, m_entityRef);
    UpdateWeaponAttackOffsetAngle(*hands, sim::WeaponConfig::GetData(sim::WeaponUtils::Weapon(*hands).WeaponId),
                                  sim::WeaponConfig::GetRange(frame, m_entityRef), true, !aims);
    if (m_AngleIndicatorObj->IsActive()) m_AngleIndicator->Cast(frame);
}

bool PlayerIndicator::IsThrowing(sim::Frame& frame, EntityHandle entity) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    return fsm && fsm->State == CombatState::Throwing;
}

} // namespace client
