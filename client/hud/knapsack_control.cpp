#include "client/hud/knapsack_control.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/hud/ui_map.h"
#include "client/net/battle_newbie_data.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/button.h"
#include "engine/ui/slider.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_config.h"

namespace client {

using lockstep::EntityHandle;
using sim::PropConfig, sim::PropType;

COMPONENT(KnapsackItem, engine::Component, bgImg, markImage, icon, nameText, dragNode, OnClick)
COMPONENT(KnapsackWeaponItem, KnapsackItem)
COMPONENT(KnapsackPropItem, KnapsackItem, numText, propType)
COMPONENT(KnapsackDetail, engine::Component, weaponImage, propImage, discardImage, nameText, detailsText, discardText,
          discardBtn, blue, blueTextColor, OnClickDiscard)
COMPONENT(KnapsackDiscard, engine::Component, slider, addBtn, reduceBtn, numText, OnSliderChange, OnClickAddBtn,
          OnClickReduceBtn, OnClickDiscard, OnCancel)
COMPONENT(KnapsackControl, SimViewCallbacks, weaponItems, propItems, knapsackDetail, knapsackDiscard, weaponTran,
          propTran, OnClickCancelKnapsack)
COMPONENT(KnapsackButton, SimViewCallbacks, node, OnClick)
[[maybe_unused]] static const bool s_isKnapsackKnown =
    Panels::Add(Panels::Knapsack, &KnapsackControl::Show, &KnapsackControl::Hide);

static void ShowSprite(engine::Image& image, const SpriteAsset& sprite) {
    SetSprite(image, ResManager::Instance().LoadAssetSync(sprite));
}

// --- Items

void KnapsackItem::ShowProp(const AssetPropData& data) {
    icon->SetEnabled(true);
    ShowSprite(*icon, data.sprite);
    ShowSprite(*bgImg, data.knapsackSprite);
    if (nameText->textKey != data.nameKey) nameText->SetTextKey(data.nameKey);
}
void KnapsackItem::OnClick() {
    if (KnapsackControl::Instance) KnapsackControl::Instance->ClickAction(m_propId, Slot(), m_value, markImage);
}
void KnapsackItem::OnPointerDown(engine::Pointer& pointer) {
    m_isDrag = false;
    m_offset = pointer.In(Owner());
}
void KnapsackItem::OnDrag(engine::Pointer& pointer) {
    if (IsEmpty() || !KnapsackControl::Instance) return;
    m_isDrag = true;
    BringToFront();
    KnapsackControl::Instance->DiscardAction(true);
    dragNode->Rect->Position = pointer.In(Owner()) - m_offset;
}
void KnapsackItem::OnPointerUp(engine::Pointer& pointer) {
    if (IsEmpty() || !KnapsackControl::Instance) return;
    if (!m_isDrag) return OnClick();
    KnapsackControl::Instance->DiscardAction(true);
    const float left = m_offset.x - pointer.In(Owner()).x;
    EndDrag();
    if (IsOut(left)) Discard();
}
void KnapsackItem::EndDrag() {
    m_isDrag = false;
    m_offset = glm::vec2(0);
    if (dragNode) dragNode->Rect->Position = glm::vec2(0);
}

void KnapsackWeaponItem::UpdateItem(sim::Frame& frame, EntityHandle entity, int32_t slot) {
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, entity, slot);
    m_index = slot;
    m_propId = weapon.WeaponId;
    m_value = weapon.WeaponId ? weapon.BulletNum : 0;
    if (weapon.WeaponId) return ShowProp(PropAssetConfig::GetAssetPropData(weapon.WeaponId));
    icon->SetEnabled(false);
    nameText->SetTextKey("");
    ShowSprite(*bgImg, PropAssetConfig::Instance().GetAssetPropOtherData("knapsack_empty").sprite);
}
void KnapsackWeaponItem::BringToFront() {
    Owner().MoveToFront();
    KnapsackControl::Instance->UpdateDrag(PropType::Weapon);
}
void KnapsackWeaponItem::Discard() { LocalCommand::SendDiscardPropCommand(m_propId, m_index); }

void KnapsackPropItem::UpdateItem(sim::Frame& frame, EntityHandle entity) {
    const auto& bag = frame.Get<sim::Knapsack>(entity);
    int32_t limit = 0;
    m_propId = m_value = 0;
    if (propType == PropType::TacVolume) {
        m_propId = PropConfig::GetTacVolumeId();
        m_value = bag.TacVal;
        limit = bag.TacMaxVal;
    } else if (propType == PropType::BulletBag && bag.BulletBagVal > 0) {
        m_propId = PropConfig::GetBulletBagId();
        m_value = bag.BulletBagVal;
    } else if (propType == PropType::Tactical && bag.TacId != 0) {
        m_propId = bag.TacId;
        m_value = 1;
    }
    SetShown(&Owner(), m_propId != 0);
    if (m_propId == 0) return;
    if (propType != PropType::TacVolume) limit = PropConfig::GetPropDataById(m_propId).TopLimit;
    ShowProp(PropAssetConfig::GetAssetPropData(m_propId));
    numText->text = common::Format("{0}/{1}", m_value, limit);
}
void KnapsackPropItem::BringToFront() {
    Owner().Parent()->MoveToFront();
    KnapsackControl::Instance->UpdateDrag(propType);
}
void KnapsackPropItem::Discard() {
    if (m_value < 1) return; // none left
    if (m_value > 1) return KnapsackControl::Instance->SplitAction(m_propId, m_value);
    LocalCommand::SendDiscardPropCommand(m_propId, m_value);
    KnapsackControl::Instance->DiscardAction(true);
}

// --- Description of an item

void KnapsackDetail::UpdatePanel(int32_t propId, int32_t slot, int32_t value) {
    m_propId = propId;
    m_index = slot;
    m_value = value;
    SetShown(&Owner(), true);
    const AssetPropData& data = PropAssetConfig::GetAssetPropData(propId);
    const bool isWeapon = PropConfig::GetPropDataById(propId).PropType == PropType::Weapon;
    nameText->SetTextKey(data.nameKey);
    detailsText->SetTextKey(data.describeKey);
    SetShown(weaponImage, isWeapon);
    SetShown(propImage, !isWeapon);
    ShowSprite(isWeapon ? *weaponImage : *propImage, data.sprite);
    discardImage->color = blue;
    discardText->color = blueTextColor;
    discardBtn->interactable = true;
}
void KnapsackDetail::OnClickDiscard() {
    KnapsackControl* panel = KnapsackControl::Instance.Get();
    if (!panel) return;
    const bool isWeapon = PropConfig::GetPropDataById(m_propId).PropType == PropType::Weapon;
    if (!isWeapon && m_value > 1) return panel->SplitAction(m_propId, m_value);
    if (isWeapon || m_value == 1) LocalCommand::SendDiscardPropCommand(m_propId, isWeapon ? m_index : 1);
    panel->DiscardAction(true);
}

// --- Amount to discard

void KnapsackDiscard::UpdatePanel(int32_t propId, int32_t maximum) {
    m_propId = propId;
    m_maxVal = std::max(maximum, 1);
    SetShown(&Owner(), true);
    slider->minValue = 1;
    slider->maxValue = float(m_maxVal);
    Choose(m_tempVal);
}
void KnapsackDiscard::Choose(int32_t amount) {
    m_tempVal = std::clamp(amount, 1, m_maxVal);
    slider->Set(float(m_tempVal), false);
    SetShown(reduceBtn, m_tempVal > 1);
    SetShown(addBtn, m_tempVal < m_maxVal);
    numText->text = common::Format("{0}/{1}", m_tempVal, m_maxVal);
}
void KnapsackDiscard::OnSliderChange() { Choose(int32_t(slider->value)); }
void KnapsackDiscard::OnClickDiscard() {
    LocalCommand::SendDiscardPropCommand(m_propId, m_tempVal);
    if (KnapsackControl::Instance) KnapsackControl::Instance->DiscardAction(true);
}
void KnapsackDiscard::OnCancel() {
    if (KnapsackControl::Instance) KnapsackControl::Instance->DiscardAction(false);
}

// --- The panel

void KnapsackControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    Instance = this;
    m_tempTime = 1;
    DiscardAction(true);
}
void KnapsackControl::OnDisable() {
    DiscardAction(true);
    Instance = nullptr;
    SimViewCallbacks::OnDisable();
}
void KnapsackControl::OnUpdateView(sim::Frame&) {
    if (!CameraFollow::IsSelf(CameraFollow::Self())) Hide();
}
void KnapsackControl::OnLateFrame() {
    constexpr float Interval = 0.2f;
    const EntityHandle entity = CameraFollow::Self();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(entity) || (m_tempTime += engine::Time::Delta()) < Interval) return;
    m_tempTime = 0;
    if (!CameraFollow::IsFollowSelf()) return OnClickCancelKnapsack();
    for (size_t i = 0; i < weaponItems.size(); ++i) weaponItems[i]->UpdateItem(*frame, entity, int32_t(i) + 1);
    for (const auto& item : propItems) item->UpdateItem(*frame, entity);
}

void KnapsackControl::OnClickCancelKnapsack() {
    DiscardAction(true);
    if (Owner().IsActive()) SetActiveAnim(Owner(), false);
}
void KnapsackControl::ClickAction(int32_t propId, int32_t slot, int32_t value, const Ref<engine::Image>& mark) {
    const bool wasMarked = mark->Owner().IsActive();
    DiscardAction(true);
    if (propId <= 0 || wasMarked) return;
    SetShown(mark, true);
    knapsackDetail->UpdatePanel(propId, slot, value);
}
void KnapsackControl::DiscardAction(bool withDetail) {
    SetShown(knapsackDiscard, false);
    if (!withDetail) return;
    SetShown(knapsackDetail, false);
    for (const auto& item : weaponItems) SetShown(item->markImage, false);
    for (const auto& item : propItems) SetShown(item->markImage, false);
}
void KnapsackControl::SplitAction(int32_t propId, int32_t amount) { knapsackDiscard->UpdatePanel(propId, amount); }
void KnapsackControl::UpdateDrag(PropType kind) {
    const bool isWeapon = kind == PropType::Weapon;
    (isWeapon ? propTran : weaponTran)->SetSiblingIndex(2);
    (isWeapon ? weaponTran : propTran)->SetSiblingIndex(3);
}

// --- The button

void KnapsackButton::OnClick() {
    if (KnapsackControl::Instance) return KnapsackControl::Instance->OnClickCancelKnapsack();
    UIMap::Hide(); // the map and the backpack overlap
    KnapsackControl::Open();
}
void KnapsackButton::OnUpdateView(sim::Frame& frame) {
    SetShown(node, frame.GameStatus() == sim::GameStatus::Gaming && CameraFollow::IsFollowSelf() &&
                       !RoomData::IsSelfDead() && BattleNewbieData::IsShowWeapon());
}

} // namespace client
