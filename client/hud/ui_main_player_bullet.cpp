// The weapon marker of the followed player's panel: bullets, reload progress, and a hint when few bullets are left. It
// is beside the hero, or in the aim direction while the player aims.
#include <algorithm>
#include <cmath>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/weapon_lines.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_main_player_info.h"
#include "client/input/ui_attack_control.h"
#include "client/widgets/marks.h"
#include "engine/animation/animation.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "sim/combat/input_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/weapon_config.h"

namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2;
using sim::CombatState;

static bool IsArmed(CombatState state) { return state >= CombatState::Idle && state <= CombatState::Reload; }

// Zero if the player doesn't aim.
FixedVector2 UIMainPlayerInfo::AimDirection(sim::Frame& frame, EntityHandle entity) const {
    const UIAttackControl* control = UIAttackControl::Instance.Get();
    if (!control || !control->IsDown()) return {};
    const FixedVector2 direction = ToSim(Marks::Unit(control->IndicatorDirection()));
    if (sim::InputSystem::IsGiven(direction)) return direction;
    const sim::WeaponData& weapon = sim::WeaponConfig::GetData(sim::WeaponUtils::Weapon(frame, entity).WeaponId);
    return weapon.OptType == sim::WeaponOptType::Single ? sim::TransformUtils::Forward(frame, entity) : direction;
}

void UIMainPlayerInfo::UpdateBullet(sim::Frame& frame) {
    UIAttackControl::IsShortOfBullets = false;
    const auto* hands = frame.TryGet<sim::WeaponContainer>(m_entity);
    if (!hands) return SetShown(bulletNode, false);
    const sim::WeaponInst weapon = sim::WeaponUtils::Weapon(*hands);
    if (hands->ReloadTime != 0) {
        SetShown(bulletNode, true);
        SetShown(reloadNode, true);
        SetShown(bulletValNode, false);
        SetShown(bulletTipNode, false);
        ShowReload(hands->ReloadTime, weapon.ReloadTime);
        m_bulletNum = -1;
        return;
    }
    const BulletMark mark = ChooseBulletMark(frame);
    SetShown(bulletNode, mark.ShowsNode);
    if (!mark.ShowsNode) return;
    SetShown(reloadNode, false);
    SetShown(bulletValNode, mark.ShowsValue);
    SetShown(bulletTipNode, UIAttackControl::IsShortOfBullets);
    if (!mark.ShowsValue) return ResetBullet();
    if (weapon.BulletNum != m_bulletNum) bulletValText->text = std::to_string(m_bulletNum = weapon.BulletNum);
    const float shown = mark.Replenish > 0 ? mark.Replenish : float(m_bulletNum);
    m_bulletFill = weapon.ClipSize > 0 ? shown / float(weapon.ClipSize) : 0;
    UpdateBullet();
}

UIMainPlayerInfo::BulletMark UIMainPlayerInfo::ChooseBulletMark(sim::Frame& frame) {
    constexpr int32_t ShownAfterFull = 6; // ticks that the marker still shows with a full clip
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, m_entity);
    const auto* fsm = frame.TryGet<sim::CombatFsm>(m_entity);
    const sim::WeaponData* data = sim::WeaponConfig::HasWeaponData(weapon.WeaponId);
    if (!fsm || !data || data->AttackType != sim::AttackType::Bullet ||
        !sim::WeaponUtils::CanReloadBullet(frame, m_entity))
        return {};
    if (IsArmed(fsm->State) && sim::InputSystem::IsGiven(AimDirection(frame, m_entity))) return {true, true, 0};

    const float share = fsm->InBattle ? showReloadTipRatioWithBattle : showReloadTipRatioWithOutBattle;
    const bool isOut = fsm->State == CombatState::Fall || fsm->State == CombatState::Death;
    UIAttackControl::IsShortOfBullets =
        !(fsm->InBattle && isOut) && share * float(weapon.ClipSize) >= float(weapon.BulletNum);
    const bool isFull =
        weapon.BulletNum == weapon.ClipSize && frame.Number() >= weapon.ReplenishEndTick + ShownAfterFull;
    if (isFull || (IsArmed(fsm->State) && fsm->State != CombatState::Idle))
        return {UIAttackControl::IsShortOfBullets, false, 0};
    return {true, true, ToFloat(sim::WeaponUtils::GetNextReplenishBulletValue(weapon))};
}

bool UIMainPlayerInfo::UpdateBullet() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!bulletNode->IsActive() || !frame || !m_view) return false;
    const EntityHandle entity = m_view->EntityHandle;
    const auto* fsm = frame->TryGet<sim::CombatFsm>(entity);
    if (!fsm) return false;
    const FixedVector2 aim = IsArmed(fsm->State) ? AimDirection(*frame, entity) : FixedVector2();
    if (!sim::InputSystem::IsGiven(aim)) {
        ResetBullet();
        return true;
    }
    constexpr float Same = 65 / 65536.f, Begun = 0.1f;
    const FixedNum range = sim::WeaponConfig::GetRange(*frame, entity);
    float target = bulletPosRadio * ToFloat(range);
    if (bulletUseRay) {
        const float free = ToFloat(WeaponLines::GetNearDistanceByWeapon(*frame, entity, aim, range));
        const bool isFree = std::abs(ToFloat(range) - free) < Same;
        target = isFree && std::abs(m_lastDistance) > Same ? m_lastDistance : std::min(target, free);
        if (std::abs(m_lastDistance) < Begun) m_distance = target;
    }
    m_lastDistance = target;
    m_distance += (target - m_distance) * std::clamp(engine::Time::Delta() * bulletRangeRatio, 0.f, 1.f);

    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity);
    const auto* pose = frame->TryGet<lockstep::Pose3D>(entity);
    if (!view && !pose) return false;
    const glm::vec3 at = view ? view->Owner().WorldPosition() : ToScene(pose->Position);
    const glm::vec2 direction = ToScene(aim);
    glm::vec2 point = UIViewTools::GetViewPoint(
        *bulletNode->Parent(), at + glm::vec3(direction.x * m_distance, bulletPosY, direction.y * m_distance));
    point -= CameraFollow::Moffset;
    point.x += direction.x * bulletExtraOffset.x + direction.y * bulletExtraOffset.y;
    point.y += direction.y * bulletExtraOffset.x - direction.x * bulletExtraOffset.y;
    PutBullet(point + bulletBeside);
    return true;
}

void UIMainPlayerInfo::ResetBullet() {
    m_distance = m_lastDistance = 0;
    PutBullet(bulletBasePos);
}
void UIMainPlayerInfo::PutBullet(glm::vec2 at) {
    engine::SetLocalPosition(*bulletNode, at);
    if (reloadAn) engine::SetLocalPosition(reloadAn->Owner(), at);
}
void UIMainPlayerInfo::UpdateBulletNum() {
    bulletValImg->fillAmount +=
        (m_bulletFill - bulletValImg->fillAmount) * std::clamp(engine::Time::Delta() * bulletAmountRadio, 0.f, 1.f);
}

} // namespace client
