#include "client/hud/ui_weapon_item.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/framework/time_utils.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/image_effect.h"
#include "client/widgets/ui_node_item.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/button.h"
#include "engine/ui/group.h"
#include "lockstep/math/conversions.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/weapon_config.h"

namespace client {

using sim::CombatState;

COMPONENT(UIWeaponItem, engine::Component, nodeCanvasGroup, node, iconImg, bulletFillImg, nameText, markImg, bulletNode,
          scaleRect, upgradeBtnNode, upgradePrice, numText, totalNumText, switchAn, tempColor, redBulletRadio,
          redBulletNum, notMarkAlpha, bulletAmountRadio, OnClick, OnClickUpgradeBtn)

void UIWeaponItem::OnAwake() { m_button = Owner().Get<engine::Button>(); }

void UIWeaponItem::UpdateItem(sim::Frame& frame, lockstep::EntityHandle entity, int index, int inHand) {
    if (!Owner().IsActiveInScene()) return;
    m_entity = entity;
    m_index = index;
    m_weapon = sim::WeaponUtils::Weapon(frame, entity, index);
    m_isEmpty = m_weapon.IsNull();
    if (m_isEmpty)
        ShowEmpty();
    else
        ShowWeapon(frame, inHand);
    const bool canUse = !m_isEmpty && CameraFollow::IsFollowSelf();
    if (m_button) m_button->interactable = canUse;
    const bool canUpgrade = canUse && sim::WeaponUtils::CheckCanUpgradeWeapon2(frame, entity, 0, index, 0);
    SetShown(upgradeBtnNode, canUpgrade);
    if (!canUpgrade || !upgradePrice) return;
    // A warning if the upgrade takes the last clips, as none is left for a reload. Red would say that they aren't
    // enough.
    const int32_t price = sim::WeaponConfig::UpgradeWeaponCost1;
    const bool isLast = frame.Get<sim::Knapsack>(entity).BulletBagVal <= price;
    upgradePrice->text = common::Format("<color={0}>{1}", isLast ? "#ffa62e" : "#ffffff", price);
}

void UIWeaponItem::SetMark(bool isInHand, float alpha) {
    SetShown(markImg, isInHand);
    nodeCanvasGroup->alpha = alpha;
    scaleRect->Scale = glm::vec3(isInHand ? 1 : 0.8f);
}
void UIWeaponItem::ShowEmpty() {
    constexpr int32_t EmptyNode = 4;
    node->SetNode(EmptyNode);
    SetShown(iconImg, false);
    SetShown(nameText, false); // still has the previous weapon's name
    SetShown(bulletNode, false);
    SetMark(false, 1);
}
void UIWeaponItem::ShowWeapon(sim::Frame& frame, int inHand) {
    const bool isInHand = sim::WeaponUtils::WeaponIsCurrent(m_weapon, inHand);
    SetMark(isInHand, isInHand ? 1 : notMarkAlpha);
    if (m_weapon.WeaponId != m_shownId) {
        m_shownId = m_weapon.WeaponId;
        const AssetPropData& data = PropAssetConfig::GetAssetPropData(m_shownId);
        SetSprite(*iconImg, ResManager::Instance().LoadAssetSync(data.equipmentIconSprite));
        nameText->SetTextKey(data.nameKey);
    }
    node->SetNode(sim::WeaponConfig::GetData(m_weapon.WeaponId).KLevel - 1);
    SetShown(iconImg, true);
    SetShown(nameText, true);
    ShowBullets(frame);
}

void UIWeaponItem::ShowBullets(sim::Frame& frame) {
    const bool usesBullets = m_weapon.ConsumeBulletNum >= 1;
    SetShown(bulletNode, usesBullets);
    if (!usesBullets) {
        if (m_isRed) iconImg->color = {};
        m_isRed = false;
        m_bulletNum = m_maxBulletNum = -1; // forces an update for the next weapon
        m_bulletTargetFillAmount = 0;
        return;
    }
    if (m_weapon.BulletNum != m_bulletNum || m_weapon.ClipSize != m_maxBulletNum) {
        m_bulletNum = m_weapon.BulletNum;
        m_maxBulletNum = m_weapon.ClipSize;
        const bool isRed = float(m_bulletNum) <= redBulletRadio * float(m_maxBulletNum) || m_bulletNum <= redBulletNum;
        numText->text = common::Format("<color={0}>{1}", isRed ? "#f33c0b" : "#ffffff", m_bulletNum);
        totalNumText->text = std::to_string(m_maxBulletNum);
        if (isRed != m_isRed) iconImg->color = isRed ? tempColor : engine::Color();
        m_isRed = isRed;
    }
    if (m_maxBulletNum <= 0) return;
    // While the clip refills, the bar shows its content after the next refill step.
    const auto* fsm = frame.TryGet<sim::CombatFsm>(m_entity);
    const bool isAtRest =
        fsm && !IsShooting(fsm->State) && fsm->State != CombatState::Reload && m_bulletNum != m_maxBulletNum;
    const float bullets =
        isAtRest ? lockstep::ToFloat(sim::WeaponUtils::GetNextReplenishBulletValue(m_weapon)) : float(m_bulletNum);
    m_bulletTargetFillAmount = bullets / float(m_maxBulletNum);
}
void UIWeaponItem::OnLateFrame() {
    if (!bulletNode->IsActive()) return;
    const float part = std::clamp(engine::Time::Delta() * bulletAmountRadio, 0.f, 1.f);
    bulletFillImg->fillAmount += (m_bulletTargetFillAmount - bulletFillImg->fillAmount) * part;
}

void UIWeaponItem::PlaySwitchAn() {
    if (switchAn && !switchAn->IsEnabled()) switchAn->SetEnabled(true);
}

sim::Frame* UIWeaponItem::ActiveFrame() const {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    return !m_isEmpty && frame && frame->Exists(m_entity) && CameraFollow::IsFollowSelf() ? frame : nullptr;
}
void UIWeaponItem::OnClick() {
    if (ActiveFrame()) OwnHero::SwitchToSlot(m_index);
}
// Only in the idle state: taps while the character aims, shoots or reloads are ignored.
void UIWeaponItem::OnClickUpgradeBtn() {
    sim::Frame* frame = ActiveFrame();
    const auto* fsm = frame ? frame->TryGet<sim::CombatFsm>(m_entity) : nullptr;
    UIEquipmentControl* panel = UIEquipmentControl::Instance.Get();
    if (!fsm || fsm->State != CombatState::Idle || !panel) return;
    const int64_t now = TimeUtils::PassedTime();
    if (float(now - panel->lastUpgradeTime) < panel->upgradeTime * 1000) return;
    panel->lastUpgradeTime = now;
    LocalCommand::SendGameEventCommand(common::Format("UpgradeWeapon_{0}", m_index));
}

} // namespace client
