#include "client/hud/ui_pick_prop_control.h"

#include <algorithm>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/net/battle_newbie_data.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/image_effect.h"
#include "client/widgets/marks.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/ui_node_item.h"
#include "client/widgets/ui_tip.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/button.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using lockstep::EntityHandle;
using sim::CombatState, sim::GameStatus, sim::PropType;

COMPONENT(UIPickItem, engine::Component, bgItem, qualityItem, weaponImage, propImage, numText, pickNode, xImg,
          progressImg, canvasGroup, imageEffect, OnClick)
COMPONENT(UIPickPropControl, SimViewCallbacks, pickNode, pickTipNode, nodeCanvasGroup, canvasAlpha, scrollRectEx,
          sreImgRect)
[[maybe_unused]] static const bool s_isPickPropKnown =
    Panels::Add(Panels::PickProp, &UIPickPropControl::Show, &UIPickPropControl::Hide);

// --- An item

void UIPickItem::InitData(EntityHandle player, const sim::AutoPickPropData& data, bool canPick) {
    SetShown(&Owner(), true);
    canvasGroup->alpha = canPick ? 1 : 0.3f;
    if (auto* button = Owner().Get<engine::Button>()) button->interactable = canPick;
    m_player = player;
    m_data = data;
    UpdateData(player);
}
void UIPickItem::UpdateData(EntityHandle player) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(player) || !m_data.PropData) return;
    ShowProgress(*frame);
    SetShown(pickNode, false);
    ShowProp(PropAssetConfig::GetAssetPropData(m_data.Prop.PropId));
}
void UIPickItem::ShowProgress(sim::Frame& frame) {
    const auto* picker = frame.TryGet<sim::PropNodePicker>(m_player);
    const sim::PickInfo* pick = picker ? frame.Resolve(picker->PickInfos).TryGet(m_data.InstId) : nullptr;
    const bool isPicking = pick && pick->NodeId == m_data.NodeId && pick->MaxProgress > 0;
    const float progress = isPicking ? float(pick->CurProgress) / float(pick->MaxProgress) : 0;
    if (!imageEffect) {
        progressImg->fillAmount = progress;
        return;
    }
    SetShown(imageEffect, isPicking);
    if (imageEffect->IsEnabled() != isPicking) imageEffect->SetEnabled(isPicking);
    progressImg->fillAmount = 0;
}
void UIPickItem::ShowProp(const AssetPropData& data) {
    const int32_t id = m_data.Prop.PropId, val = m_data.Prop.Value;
    const bool isNew = id != m_propId, isChanged = isNew || val != m_val;
    const PropType type = m_data.PropData->PropType;
    const bool isWeapon = type == PropType::Weapon;
    if (isNew) SetSprite(*xImg, ResManager::Instance().LoadAssetSync(data.pickSmallSprite));
    SetShown(weaponImage, isWeapon);
    SetShown(propImage, !isWeapon);
    int32_t quality = data.quality;
    const SpriteAsset* sprite = &data.sprite;
    bool hasNumber = type == PropType::TacVolume || type == PropType::BulletBag;
    std::string number;
    if (type == PropType::BloodBottleVolume) {
        const auto& bottle = PropAssetConfig::GetAssetBloodBottleVolumeData(PropAssetConfig::GetBottleVolumeLevel(val));
        sprite = &bottle.sprite;
        quality = bottle.quality;
        hasNumber = true;
        if (isChanged) number = common::Format("{0}%", val / 10);
    } else if (isWeapon) {
        hasNumber = sim::WeaponConfig::GetData(id).ConsumeBulletNum != 0;
    }
    SetShown(numText, hasNumber);
    if (isChanged) {
        numText->text = number.empty() ? std::to_string(val) : number;
        SetSprite(isWeapon ? *weaponImage : *propImage, ResManager::Instance().LoadAssetSync(*sprite));
        m_propId = id;
        m_val = val;
    }
    bgItem->SetNode(quality);
    qualityItem->SetNode(quality);
}
void UIPickItem::OnClick() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(m_player)) return;
    if (sim::KnapsackUtils::CanPickVal(*frame, m_player, m_data.Prop.PropId) < 1)
        return UITip::Instance().ShowMiddleText(MultilingualAssetConfig::GetContentByKey("I can't bring more stuff !"),
                                                1);
    if (auto* panel = UIPickPropControl::Find()) panel->PickProp(m_data.NodeId, m_data.InstId);
}

// --- The list

void UIPickPropControl::OnAwake() {
    scrollRectEx->SetItemCountFunc([this] { return GetItemCount(); });
    scrollRectEx->SetUpdateFunc([this](int32_t row, Object* rect) { UpdateScrollRectItem(row, rect); });
}
void UIPickPropControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_tempTime = 1;
    scrollRectEx->InitPool();
    Reset();
}
void UIPickPropControl::OnDisable() {
    Reset();
    SimViewCallbacks::OnDisable();
}
void UIPickPropControl::Reset() {
    PickList.clear();
    NotPickList.clear();
    ShowList(false, false);
    scrollRectEx->UpdateData(true, true);
}

bool UIPickPropControl::CanShow(sim::Frame& frame, EntityHandle player) const {
    const bool isOwn = CameraFollow::IsSelf(player) && CameraFollow::IsFollowSelf(); // not while watching a teammate
    const RoomData* data = isOwn ? RoomData::GetData(player) : nullptr;
    if (!data || data->State == CombatState::Throwing || data->State == CombatState::Fall ||
        data->State == CombatState::Death)
        return false;
    const auto* movable = frame.TryGet<sim::Movable>(player);
    if (movable && movable->MoveSpeed > 0) return false;
    const GameStatus status = frame.GameStatus();
    if (status == GameStatus::Matching || status == GameStatus::Waiting || status == GameStatus::End) return false;
    return status != GameStatus::BanInteracting ||
           frame.Number() - frame.Global()->GameBanInteractTick >= sim::BirthConfig::BanWaitTime1;
}
void UIPickPropControl::OnLateFrame() {
    const EntityHandle player = CameraFollow::Self();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !CanShow(*frame, player)) return ShowList(false, false);
    m_tempTime += engine::Time::Delta();
    if (m_tempTime < 0.2f) return;
    m_tempTime = 0;
    UpdateProps(*frame, player);
    if (TotalCount() < 1) return ShowList(false, false);
    const CombatState state = RoomData::GetData(player)->State;
    Layout(IsFighting(state));
    ShowList(BattleNewbieData::IsShowShowPick(), BattleNewbieData::IsShowShowPickTip());
}
void UIPickPropControl::OnUpdateView(sim::Frame&) {
    if (!CameraFollow::IsSelf(CameraFollow::Self())) ShowList(false, false);
}
void UIPickPropControl::Layout(bool isBusy) {
    constexpr float Width = 88, Height = 78;
    const bool isOneRow = TotalCount() <= 4;
    Marks::FadeTo(nodeCanvasGroup, isBusy ? canvasAlpha : 1);
    engine::Rect& list = *scrollRectEx->Owner().Rect;
    // Not larger than its content, so that the thumb reaches the stick beside the list.
    list.SizeDelta = {Width * float(std::min(4, TotalCount())), isOneRow ? Height : 2 * Height};
    list.Position.y = isOneRow ? Height / 2 : 0;
    sreImgRect->Rect->SizeDelta.x = list.SizeDelta.x;
}
void UIPickPropControl::ShowList(bool isShown, bool hasTip) {
    SetShown(pickTipNode, hasTip);
    if (pickNode->IsActive() == isShown) return;
    pickNode->SetActive(isShown);
    if (isShown) scrollRectEx->SetOffset(0);
}

void UIPickPropControl::UpdateProps(sim::Frame& frame, EntityHandle player) {
    if (!BattleState::IsLoaded || BattleState::IsSelfEnd) return;
    if (sim::FrameExtensions::InBanInteracting(frame)) {
        PickList.clear();
        NotPickList.clear();
    } else {
        sim::PropUtils::CheckPickProp(frame, player, PickList, &NotPickList);
    }
    if (TotalCount() == 0) return;
    scrollRectEx->vertical = GetItemCount() > 2;
    if (!scrollRectEx->vertical) scrollRectEx->SetOffset(0);
    scrollRectEx->UpdateData(false, true);
}
void UIPickPropControl::UpdateScrollRectItem(int32_t row, Object* rect) {
    SetShown(rect, true);
    for (int32_t slot = 0; slot < 4; ++slot) {
        Object* place = rect->Find(common::Format("Item{0}", slot));
        const size_t index = size_t(row * 4 + slot);
        const bool canPick = index < PickList.size();
        if (index >= size_t(TotalCount())) {
            SetShown(place, false);
            continue;
        }
        place->Get<UIPickItem>()->InitData(CameraFollow::Self(),
                                           canPick ? PickList[index] : NotPickList[index - PickList.size()], canPick);
    }
}

void UIPickPropControl::PickProp(int32_t nodeId, int32_t instId) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle player = CameraFollow::Self();
    if (!frame || !frame->Exists(player) || nodeId == 0 || instId == 0) return;
    const auto* link = frame->TryGet<sim::InputLink>(player);
    const auto* agent = frame->TryGet<sim::AIAgent>(player);
    if (link && agent && agent->AIType == sim::AvatarAIType::Training)
        LocalInput::SetPickProp(link->Player.Index(), true);
    else
        LocalCommand::SendQuickPickCommand(nodeId, instId);
}

} // namespace client
